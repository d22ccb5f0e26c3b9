#pragma once

#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "tests/support/Samples.h"
#include "tests/support/SmartEdits.h"

#include <QCoreApplication>
#include <gtest/gtest.h>
#include <random>

/// Performs a command of the menus and waits for the work that it starts. Returns false if the command is
/// disabled.
inline bool perform(QMSoundDocument &document, const QString &command, int tag = 0) {
    const auto state = platform::perform({.command = command, .tag = tag}, &document);
    do
        QCoreApplication::processEvents();
    while (platform::waitForBackground());
    document.undoManager()->breakGroup();
    return state == platform::CommandState::Enabled;
}

/// Holds up all edits of a document for as long as the object lives.
class OtherWork {
public:
    explicit OtherWork(const std::shared_ptr<QMSoundDocument> &document) {
        const platform::Completion begun;
        platform::async([=, end = _end] {
            EXPECT_TRUE(document->accessController()->access(10));
            begun.finish();
            end.wait();
            document->accessController()->releaseAccess();
        });
        begun.wait();
    }
    ~OtherWork() { _end.finish(); }

private:
    const platform::Completion _end;
};

inline QMSoundData noise(int64_t frames, int channels, unsigned seed) {
    std::mt19937 random(seed);
    std::vector<int16_t> samples(size_t(frames * channels));
    for (int16_t &sample : samples)
        sample = int16_t(int(random() % 20'000) - 10'000);
    return dataOf(samples, channels);
}

inline void closeAll() {
    for (const auto &document : std::vector(Documents::shared().all()))
        document->close();
}
