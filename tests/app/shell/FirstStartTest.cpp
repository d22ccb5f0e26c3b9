#include "app/shell/FirstStart.h"

#include "tests/support/ComesTrue.h"

#include <QThread>
#include <gtest/gtest.h>
#include <memory>

TEST(FirstStart, GetsTheFilesOfLaterOnes) {
    auto first = std::make_unique<FirstStart>();
    ASSERT_TRUE(first->isThis());
    FirstStart second;
    EXPECT_FALSE(second.isThis());
    QStringList files;
    QObject::connect(first.get(), &FirstStart::came, [&](const QStringList &paths) { files = paths; });

    // A thread takes the part of the second process, which waits while the main thread answers.
    bool taken = false;
    const std::unique_ptr<QThread> later(
        QThread::create([&] { taken = second.handOver({"/a.wav", "/two words.wav"}); }));
    later->start();
    EXPECT_TRUE(comesTrue([&] { return later->isFinished(); }));
    EXPECT_TRUE(taken);
    EXPECT_EQ(files, QStringList({"/a.wav", "/two words.wav"}));

    first.reset();
    EXPECT_FALSE(second.handOver({"/a.wav"}));
    EXPECT_TRUE(second.isThis()) << "later ones would find none";
}
