#include "platform/system/UserDefaults.h"

#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tests/platform/system/OtherProgram.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Judge.h"

#include <QDateTime>
#include <QDir>
#include <thread>

using namespace platform;

namespace {

const char Domain[] = "com.Quillmarsh.VelmoraPro3";

QString pathOfFile() { return settingsFolder() + "/" + Domain + ".plist"; }

QVariantMap inFile() {
    return readPropertyList(readFile(pathOfFile()).value_or("")).value_or(QVariant()).toMap();
}

/// Returns settings without those of earlier tests.
UserDefaults cleared() {
    UserDefaults defaults(Domain);
    EXPECT_TRUE(defaults.clear());
    return defaults;
}

const OtherProgram setsAndEnds("set and end", [] { UserDefaults::standard().setValue("other", 1); });

const OtherProgram setsAndGoesOn("set and go on", [] {
    UserDefaults::standard().setValue("other", 2);
    QCoreApplication::exec();
});

/// Prints each value that has reached the file.
const OtherProgram setsWithoutEnd("set without end", [] {
    UserDefaults defaults(Domain);
    for (int round = 1;; ++round) {
        defaults.setValue("other", round);
        if (defaults.synchronize()) {
            printf("%d\n", round);
            fflush(stdout);
        }
    }
});

struct Listener {
    void hear(const Notice &notice) { heard += notice.name; }
    QStringList heard;
};

TEST(UserDefaults, WhatWasSetComesBeforeTheDefaults) {
    UserDefaults defaults("com.example.Layers");
    defaults.registerDefaults({{"unit", "bars"}, {"rate", 44100}});
    defaults.registerDefaults({{"unit", "Takte"}});
    EXPECT_EQ(defaults.string("unit"), "Takte");
    EXPECT_EQ(defaults.integer("rate"), 44100);

    defaults.setValue("rate", 0);
    EXPECT_EQ(defaults.integer("rate", 7), 0);
    EXPECT_EQ(defaults.defaultValue("rate"), 44100);
    defaults.setValue("rate", {});
    EXPECT_EQ(defaults.integer("rate", 7), 44100);

    EXPECT_FALSE(defaults.value("absent").isValid());
    EXPECT_EQ(defaults.integer("absent", 7), 7);
    EXPECT_TRUE(defaults.boolean("absent", true));
}

TEST(UserDefaults, TakesWhatOtherProgramsStoreLoosely) {
    UserDefaults defaults("com.example.Loose");
    struct Case {
        QVariant stored;
        bool boolean;
        qint64 integer;
        double number;
        QString string;
    };
    const Case cases[] = {
        {"YES", true, -1, -1, "YES"},
        {"no", false, -1, -1, "no"},
        {"44100.5", true, 44100, 44100.5, "44100.5"},
        {"0", false, 0, 0, "0"},
        {true, true, 1, 1, "1"},
        {-2.75, true, -2, -2.75, "-2.75"},
        {1e300, true, -1, 1e300, "1e+300"},
        {QVariantList{1}, true, -1, -1, "none"},
    };
    for (const Case &expected : cases) {
        SCOPED_TRACE(expected.stored.toString().toStdString());
        defaults.setValue("key", expected.stored);
        EXPECT_EQ(defaults.boolean("key", true), expected.boolean);
        EXPECT_EQ(defaults.integer("key", -1), expected.integer);
        EXPECT_EQ(defaults.number("key", -1), expected.number);
        EXPECT_EQ(defaults.string("key", "none"), expected.string);
    }
}

TEST(UserDefaults, OtherProgramsFindTheTypes) {
    UserDefaults defaults = cleared();
    defaults.setValue("QMInputMap:\nusb/1 – ü\x01", QVariantMap{{"list", QVariantList{1, 0.5f, false}}});
    defaults.setValue("date", QDateTime::fromSecsSinceEpoch(1'000'000'000));
    defaults.setValue("data", QByteArray("\0\xff", 2));
    defaults.setValue("number", 1.0);
    ASSERT_TRUE(defaults.synchronize());

    const QString program = "import plistlib, sys; print(plistlib.load(open(sys.argv[1], 'rb')))";
    EXPECT_EQ(outputOf("python3", {"-c", program, pathOfFile()}).trimmed().toStdString(),
              "{'QMInputMap:\\nusb/1 – ü\\x01': {'list': [1, 0.5, False]}, 'data': b'\\x00\\xff', "
              "'date': datetime.datetime(2001, 9, 9, 1, 46, 40), 'number': 1.0}");
}

TEST(UserDefaults, ADamagedFileIsKeptAndWhatIsKnownIsWrittenAnew) {
    UserDefaults defaults = cleared();
    defaults.setValue("known", 1);
    ASSERT_TRUE(defaults.synchronize());
    ASSERT_TRUE(writeFile(pathOfFile(), "damaged"));
    for (int i = 0; i < 2; i++) // hears of the damage, then that the file has another name
        ASSERT_TRUE(defaults.synchronize());

    defaults.setValue("new", 2);
    ASSERT_TRUE(defaults.synchronize());

    EXPECT_EQ(inFile().value("known"), 1);
    EXPECT_EQ(inFile().value("new"), 2);
    const QStringList kept = QDir(settingsFolder()).entryList({"*damaged*"});
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(*readFile(settingsFolder() + "/" + kept.first()), "damaged");
}

TEST(UserDefaults, WhatCannotBeWrittenIsToldAndKept) {
    UserDefaults defaults = cleared();
    ASSERT_TRUE(QDir(settingsFolder()).mkpath(pathOfFile()));
    defaults.setValue("key", 1);
    EXPECT_FALSE(defaults.synchronize());
    EXPECT_EQ(defaults.integer("key"), 1);

    ASSERT_TRUE(QDir().rmdir(pathOfFile()));
    EXPECT_TRUE(defaults.synchronize());
    EXPECT_EQ(inFile().value("key"), 1);
}

TEST(UserDefaults, CanBeCleared) {
    UserDefaults defaults = cleared();
    defaults.registerDefaults({{"key", 1}});
    defaults.setValue("key", 2);
    ASSERT_TRUE(defaults.synchronize());
    defaults.setValue("key", 3);

    ASSERT_TRUE(defaults.clear());
    EXPECT_EQ(defaults.integer("key"), 1);
    EXPECT_EQ(inFile(), QVariantMap());
}

TEST(UserDefaults, ObserversHearOfEveryChangeWhereverItComesFrom) {
    UserDefaults defaults = cleared();
    const auto listener = std::make_shared<Listener>();
    for (const char *key : {"mine", "other"})
        defaults.observe(listener, key, &Listener::hear);

    defaults.setValue("mine", 1);
    defaults.setValue("unheard", 1);
    defaults.registerDefaults({{"mine", 5}}); // doesn't change the value, which is 1
    EXPECT_EQ(listener->heard, QStringList("mine"));

    std::thread([&] { defaults.setValue("mine", 2); }).join();
    EXPECT_TRUE(comesTrue([&] { return listener->heard == QStringList({"mine", "mine"}); }));

    QProcess other;
    setsAndEnds.start(other);
    EXPECT_TRUE(comesTrue([&] { return listener->heard == QStringList({"mine", "mine", "other"}); }));
    EXPECT_EQ(defaults.integer("other"), 1);
    EXPECT_TRUE(comesTrue([&] { return other.state() == QProcess::NotRunning; }));
}

TEST(UserDefaults, WhatWasSetIsSoonSafeFromACrash) {
    QProcess other;
    setsAndGoesOn.start(other);
    EXPECT_TRUE(comesTrue([] { return inFile().value("other") == 2; }));
    other.kill();
    ASSERT_TRUE(other.waitForFinished());
}

TEST(UserDefaults, ProgramsThatWriteAtOnceKeepEachOthersKeysEvenWhenOneIsKilled) {
    UserDefaults defaults = cleared();
    for (int round = 1; round <= 15; ++round) {
        QProcess other;
        setsWithoutEnd.start(other);
        ASSERT_TRUE(other.waitForReadyRead());
        for (int time = 0; time < round; ++time) {
            defaults.setValue("mine", QString("%1/%2").arg(round).arg(time));
            ASSERT_TRUE(defaults.synchronize());
        }
        other.kill();
        ASSERT_TRUE(other.waitForFinished());

        const int written = other.readAll().trimmed().split('\n').last().toInt();
        EXPECT_GE(inFile().value("other").toInt(), written);
        EXPECT_EQ(inFile().value("mine"), QString("%1/%2").arg(round).arg(round - 1));
    }
}

} // namespace
