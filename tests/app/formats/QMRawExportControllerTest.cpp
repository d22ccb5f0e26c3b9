/*
 * Exports integers and floats as bare samples in both byte orders and compares the bytes of the
 * file, then checks that a cancelled export changes nothing.
 */
#include "app/formats/QMRawExportController.h"

#include "app/document/QMSoundDocument.h"
#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(QMRawExportController, WritesSamplesInEitherByteOrder) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.raw");
    const auto task = std::make_shared<QMTaskController>();
    const auto content = [&] {
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        return file.readAll().toHex();
    };
    const auto exported = [&](const QMSoundData &data, QMRawExportController::Endianness endianness) {
        EXPECT_TRUE(QMRawExportController::write(data, path, endianness, *task));
        return content();
    };
    // The bytes of 0x1234 differ, so a wrong order shows: 34 12 against 12 34. The -2 does the
    // same with its fffe.
    const QMSoundData integers = dataOf<int16_t>({1, -2, 0x1234, 4}, 2), floats = dataOf<float>({0.5, -1});
    EXPECT_EQ(exported(integers, QMRawExportController::LittleEndian), "0100feff34120400");
    EXPECT_EQ(exported(integers, QMRawExportController::BigEndian), "0001fffe12340004");
    EXPECT_EQ(exported(floats, QMRawExportController::LittleEndian), "0000003f000080bf");
    EXPECT_EQ(exported(floats, QMRawExportController::BigEndian), "3f000000bf800000");

    task->startTaskWithName("Export");
    // Cancelled before the first sample is written.
    task->cancel();
    EXPECT_FALSE(QMRawExportController::write(integers, path, QMRawExportController::LittleEndian, *task));
    // These are still the floats of the export before, so the cancelled one has neither emptied
    // nor replaced the file.
    EXPECT_EQ(content(), "3f000000bf800000");
    task->stopTask();
}
