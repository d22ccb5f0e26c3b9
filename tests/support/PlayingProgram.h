#pragma once

#include <QProcess>
#include <gtest/gtest.h>

/// Another program that plays on the sound server while this object exists.
class PlayingProgram {
public:
    /// Starts the program under that name. It plays the samples on all channels, and then repeats the last
    /// one. Additional arguments are passed to pacat.
    PlayingProgram(const QString &name, const std::vector<float> &samples, const QStringList &more = {}) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("PULSE_PROP_OVERRIDE",
                           QString("application.process.binary=%1 application.name='The %1'").arg(name));
        _process.setProcessEnvironment(environment);
        _process.start("pacat",
                       QStringList{"--raw", "--format=float32le", "--rate=48000", "--channels=1"} + more);
        EXPECT_TRUE(_process.waitForStarted());
        std::vector<float> all(samples);
        all.resize(size_t(48000 * Seconds), samples.back());
        _process.write(reinterpret_cast<const char *>(all.data()), qint64(all.size() * sizeof(float)));
    }
    ~PlayingProgram() {
        _process.kill();
        _process.waitForFinished();
    }

private:
    static constexpr int Seconds = 60;

    QProcess _process;
};
