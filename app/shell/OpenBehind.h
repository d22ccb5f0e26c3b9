#pragma once

class QWidget;

/// While an object of this class exists, documents open their windows behind all others and without taking
/// the keyboard focus, because the user is busy elsewhere. Use it on the main thread.
class OpenBehind {
public:
    OpenBehind();
    ~OpenBehind();
    OpenBehind(const OpenBehind &) = delete;
    OpenBehind &operator=(const OpenBehind &) = delete;

    static bool isWanted();
    static void show(QWidget &window);
};
