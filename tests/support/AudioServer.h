#pragma once

#include <QProcess>

/// A sound server of a test's own, as tests/audio-server describes it. This process finds it, and no other,
/// until the object goes.
class AudioServer {
public:
    enum Speed { RealTime, Fast };
    explicit AudioServer(Speed speed = RealTime);
    ~AudioServer();

    /// Runs a shell command that finds the server too, and returns what it prints.
    QByteArray run(const QString &command) const;

    void plugIn(const QString &output, const QString &channels = "FL FR",
                const QString &properties = {}) const;
    void unplug(const QString &device) const;
    void makeDefault(const QString &output) const;

    /// Sends a signal to one of its programs. One that ends is started again.
    void signal(const QString &program, int signal) const;

private:
    QProcess _process;
    const QByteArray _usualFolder;
};
