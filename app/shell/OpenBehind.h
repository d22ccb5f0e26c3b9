#pragma once

class QWidget;

/// While there is one, documents open their windows behind all others, and leave the keys where they are: the
/// user does something else just now. The main thread's.
class OpenBehind {
public:
    OpenBehind();
    ~OpenBehind();
    OpenBehind(const OpenBehind &) = delete;
    OpenBehind &operator=(const OpenBehind &) = delete;

    static bool isWanted();
    static void show(QWidget &window);
};
