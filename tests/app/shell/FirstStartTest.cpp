#include "app/shell/FirstStart.h"

#include "tests/support/ComesTrue.h"

#include <QThread>
#include <gtest/gtest.h>
#include <memory>

TEST(FirstStart, GetsTheFilesOfLaterOnes) {
    auto first = std::make_unique<FirstStart>();
    ASSERT_TRUE(first->isThis());
    EXPECT_FALSE(FirstStart().isThis());
    QStringList files;
    QObject::connect(first.get(), &FirstStart::came, [&](const QStringList &paths) { files = paths; });

    // A thread takes the part of the second process, which waits while the main thread answers.
    bool taken = false;
    const std::unique_ptr<QThread> later(
        QThread::create([&] { taken = FirstStart::handOver({"/a.wav", "/two words.wav"}); }));
    later->start();
    EXPECT_TRUE(comesTrue([&] { return later->isFinished(); }));
    EXPECT_TRUE(taken);
    EXPECT_EQ(files, QStringList({"/a.wav", "/two words.wav"}));

    first.reset();
    EXPECT_FALSE(FirstStart::handOver({"/a.wav"}));
    EXPECT_TRUE(FirstStart().isThis());
}
