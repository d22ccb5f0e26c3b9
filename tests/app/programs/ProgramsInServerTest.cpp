#include "app/programs/QMSystemRecorderSourceFactory.h"
#include "app/programs/RecordedProgram.h"
#include "app/programs/VirtualOutput.h"
#include "framework/inputs/QMRecorderSource.h"
#include "tests/support/AudioServer.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/PlayingProgram.h"
#include "tests/support/Puller.h"

#include <gmock/gmock.h>

using namespace platform;
using namespace testing;

namespace {

/// Returns the `level` that a source reports for a steady sound.
float levelOf(float sample) { return 25 * std::sqrt(sample); }

/// Runs a private sound server in real time, which reads the settings of this test's user.
class ProgramsInServer : public Test {
protected:
    ProgramsInServer() :
        _usual(Devices::replaceShared(_devices.get())), _settings(qgetenv("XDG_CONFIG_HOME")) {
        qputenv("XDG_CONFIG_HOME", qgetenv("XDG_RUNTIME_DIR") + "/..");
    }
    ~ProgramsInServer() override {
        RecordedProgram().choose();
        if (VirtualOutput::isInstalled())
            EXPECT_TRUE(VirtualOutput::uninstall());
        qputenv("XDG_CONFIG_HOME", _settings);
        Devices::replaceShared(_usual);
    }

    std::shared_ptr<QMRecorderSource> makeSource() const {
        const auto source = _factory->sourceForDescription({{{"source", "Other Programs"}}, _factory});
        source->setInterRate(48000);
        return source;
    }
    static bool hears(const QMRecorderSource &source, float sample) {
        return comesTrue([&] { return std::abs(source.level(0) - levelOf(sample)) < 0.01; });
    }

    const AudioServer server;

private:
    const std::unique_ptr<Devices> _devices = Devices::ofServer();
    Devices *const _usual;
    const QByteArray _settings;
    const std::shared_ptr<QMSoundSourceFactory> _factory = std::make_shared<QMSystemRecorderSourceFactory>();
};

TEST_F(ProgramsInServer, AreHeardAloneWheneverTheyPlay) {
    RecordedProgram{"one", "The one"}.choose();
    const auto source = makeSource();
    Puller puller(source);
    const PlayingProgram other("two", {0.25f});
    EXPECT_TRUE(comesTrue([&] { return Devices::shared().programs().size() == 1; }));
    EXPECT_EQ(source->problem()->text, "“The one” is not playing. Silence is recorded until it does.");
    EXPECT_TRUE(hears(*source, 0));
    for (int start = 0; start < 2; start++) {
        std::optional<PlayingProgram> program(std::in_place, "one", std::vector{0.125f});
        EXPECT_TRUE(hears(*source, 0.125));
        EXPECT_FALSE(source->problem());
        program.reset();
        EXPECT_TRUE(hears(*source, 0));
        EXPECT_TRUE(comesTrue([&] { return source->problem().has_value(); }));
    }
    RecordedProgram{"two", "The two"}.choose();
    EXPECT_TRUE(hears(*source, 0.25));
    // Compares with the time of the source, since the server may be busy.
    const int64_t end = source->frameAt(Devices::shared().now()).value_or(0);
    puller.finish();
    const std::vector<float> &recorded = puller.channels[0];
    const auto last = std::find(recorded.rbegin(), recorded.rend(), 0.125f).base();
    EXPECT_EQ(*std::max_element(recorded.begin(), last), 0.125f) << "the other one wasn't meant yet";
    EXPECT_NEAR(double(puller.length()), double(end), 24000);
}

TEST_F(ProgramsInServer, PlayOnTheVirtualOutput) {
    const QString output = Devices::shared().defaultOutput();
    const auto installed = VirtualOutput::install();
    ASSERT_TRUE(installed) << installed.error().text.toStdString();
    EXPECT_TRUE(VirtualOutput::isThere());
    for (const QMDeviceDescription &device : deviceList(QMChannelMap::Output))
        EXPECT_NE(device.text("id"), VirtualOutput::Id);

    RecordedProgram{VirtualOutput::Id}.choose();
    const auto source = makeSource();
    EXPECT_TRUE(source->setRunningState(true));
    const PlayingProgram elsewhere("elsewhere", {0.25f});
    std::optional<PlayingProgram> program(std::in_place, "one", std::vector{0.125f},
                                          QStringList("--device=" + VirtualOutput::Id));
    EXPECT_TRUE(hears(*source, 0.125));
    RecordedProgram().choose();
    EXPECT_TRUE(hears(*source, 0.375)) << "it is heard once";
    program.reset();

    // From its next start on, the server makes the output itself, and the process that made it before ends.
    const auto processes = [&] {
        return server
            .run(R"sh(
            for process in $(pgrep -f VelmoraVD_UID); do
                grep -qz "^XDG_RUNTIME_DIR=$XDG_RUNTIME_DIR$" /proc/$process/environ && ps -o comm= $process
            done | grep -v sh)sh")
            .trimmed();
    };
    EXPECT_EQ(processes(), "pw-loopback");
    server.run(R"sh(
        cd $XDG_RUNTIME_DIR
        old=$(cat pipewire.pid)
        kill -KILL $old
        while [ "$(cat pipewire.pid)" = $old ]; do sleep 0.05; done
        until pw-cli ls Node | grep -q VelmoraVD_UID; do sleep 0.05; done 2> /dev/null)sh");
    EXPECT_TRUE(comesTrue([&] { return processes().isEmpty(); }));
    EXPECT_TRUE(comesTrue([&] { return Devices::shared().defaultOutput() == output; }));

    const auto removed = VirtualOutput::uninstall();
    EXPECT_TRUE(removed) << removed.error().text.toStdString();
    EXPECT_FALSE(VirtualOutput::isInstalled());
    EXPECT_FALSE(server.run("pw-cli ls Node").contains(VirtualOutput::Id.data()));
}

} // namespace
