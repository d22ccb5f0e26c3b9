#include "tests/support/AudioServer.h"

#include <QFile>
#include <gtest/gtest.h>
#include <signal.h>

AudioServer::AudioServer(Speed speed) : _usualFolder(qgetenv("XDG_RUNTIME_DIR")) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    if (speed == Fast)
        environment.insert("AUDIO_SERVER_FAST", "1");
    _process.setProcessEnvironment(environment);
    _process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    // The server runs until its input is closed, which also happens if this process crashes.
    _process.start(AUDIO_SERVER, {"sh", "-c", "echo $XDG_RUNTIME_DIR; cat"});
    if (!_process.waitForReadyRead(60'000))
        ADD_FAILURE() << "no sound server: " << _process.errorString().toStdString();
    qputenv("XDG_RUNTIME_DIR", _process.readLine().trimmed());
}

AudioServer::~AudioServer() {
    qputenv("XDG_RUNTIME_DIR", _usualFolder);
    _process.closeWriteChannel();
    _process.waitForFinished();
}

QByteArray AudioServer::run(const QString &command) const {
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start("sh", {"-c", command});
    EXPECT_TRUE(process.waitForFinished()) << command.toStdString();
    return process.readAllStandardOutput();
}

void AudioServer::plugIn(const QString &output, const QString &channels, const QString &properties) const {
    run("pw-cli create-node adapter '{ factory.name = support.null-audio-sink, media.class = Audio/Sink, "
        "object.linger = true, node.name = " +
        output + ", audio.position = [ " + channels + " ], " + properties + " }'");
}

void AudioServer::unplug(const QString &device) const { run("pw-cli destroy " + device); }

void AudioServer::makeDefault(const QString &output) const {
    run("pw-metadata 0 default.configured.audio.sink '{\"name\":\"" + output + "\"}' Spa:String:JSON");
}

void AudioServer::signal(const QString &program, int signal) const {
    QFile file(qEnvironmentVariable("XDG_RUNTIME_DIR") + '/' + program + ".pid");
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ(kill(file.readAll().trimmed().toInt(), signal), 0);
}
