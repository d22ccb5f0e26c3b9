#include "app/batch/QMBatchProcessor.h"

#include "app/batch/SelectionActions.h"
#include "framework/effects/QMBatchActionManager.h"
#include "framework/formats/QMSoundFormat.h"
#include "platform/base/PropertyList.h"
#include "tests/app/batch/Files.h"

#include <QImage>

using platform::readPropertyList;

/// Users keep these documents for years, and open them in other editions.
TEST_F(FilesTest, BatchesAreKeptAsEarlierEditionsDidIt) {
    QMBatchActionManager::sharedInstance().registerAction<QMSetSelectionAction>();
    const auto action = std::make_shared<QMSetSelectionAction>();
    action->set(7.5F, QMSetSelectionAction::End);
    QImage cover(3, 2, QImage::Format_RGB32);
    cover.fill(Qt::red);
    QMBatchProcessor processor;
    processor.actions = {action};
    processor.format = QMSoundFormatManager::sharedInstance().formatForName("AIFF");
    for (const char *key : {"QMFileFilter", "QMNewName", "QMLocation", "QMTitle"})
        processor.setValue(key, QString("/") + key);
    for (const char *key :
         {"QMDeleteOrig", "QMChangeName", "QMFilterFiles", "QMRecursive", "QMHierarchy", "QMRemoveArtwork"})
        processor.setValue(key, true);
    processor.setValue("QMArtwork", cover);
    // Anybody could write the path of a film into a document.
    processor.setValue("QMQuickTimeMovie", "/home/holiday.mp4");

    const auto archive = processor.archive();
    ASSERT_TRUE(archive);
    QVariantMap own;
    for (const QVariant &object : readPropertyList(*archive)->toMap()["$objects"].toList())
        if (object.toMap().contains("QMActionsArray"))
            own = object.toMap();
    EXPECT_EQ(own["QMDeleteOrig"], true);
    for (const char *key : {"QMMetadata", "QMFileFilter", "QMNewName", "QMLocation", "QMFormatName",
                            "QMChangeName", "QMFilterFiles", "QMRecursive", "QMHierarchy", "QMRemoveArtwork"})
        EXPECT_TRUE(own.contains(key)) << key;

    const auto read = QMBatchProcessor::read(*archive);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->format, processor.format);
    EXPECT_EQ(read->actions.at(0)->name(), "Select 7.5 seconds from end");
    EXPECT_EQ(read->location, "/QMLocation");
    EXPECT_TRUE(read->hierarchy && read->deleteOriginal);
    EXPECT_EQ(read->metadata["QMTitle"], "/QMTitle");
    EXPECT_FALSE(read->metadata.contains("QMQuickTimeMovie"));
    EXPECT_EQ(read->metadata["QMArtwork"].value<QImage>().size(), cover.size());

    processor.setValue("QMTitle", "");
    EXPECT_FALSE(processor.metadata.contains("QMTitle"))
        << "an empty text would wipe the title of every file";
}

TEST_F(FilesTest, BatchesHoldNothingElse) {
    struct Stranger : platform::Archivable {
        QStringList archivedClasses() const override { return {"NSTask", "NSObject"}; }
        void encode(platform::ArchiveEncoder &) const override {}
    };
    struct Hostile : QMBatchProcessor {
        void encode(platform::ArchiveEncoder &encoder) const override {
            encoder.setObject("QMActionsArray", actions);
        }
        QVariant actions;
    };
    const auto readWith = [](const QVariant &actions) {
        const auto batch = std::make_shared<Hostile>();
        batch->actions = actions;
        return QMBatchProcessor::read(*platform::writeArchive(platform::archivedValue(batch))).has_value();
    };
    EXPECT_TRUE(readWith(QVariantList()));
    EXPECT_FALSE(readWith(QVariantList{"text"}));
    EXPECT_FALSE(readWith(QVariantList{platform::archivedValue(std::make_shared<Stranger>())}));
    EXPECT_FALSE(QMBatchProcessor::read("bplist00"));
}
