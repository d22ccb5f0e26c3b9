#pragma once

#include <QProcess>

/// A sound server for a single test, as described in tests/audio-server. While this object exists, this
/// process uses no other server.
class AudioServer {
public:
    enum Speed { RealTime, Fast };
    explicit AudioServer(Speed speed = RealTime);
    ~AudioServer();

    /// Runs a shell command that also uses the server, and returns its output.
    QByteArray run(const QString &command) const;

    void plugIn(const QString &output, const QString &channels = "FL FR",
                const QString &properties = {}) const;
    void unplug(const QString &device) const;
    void makeDefault(const QString &output) const;

    /// Sends a signal to one of the server's programs. A program that ends is started again.
    void signal(const QString &program, int signal) const;

private:
    QProcess _process;
    const QByteArray _usualFolder;
};
