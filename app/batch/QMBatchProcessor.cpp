#include "app/batch/QMBatchProcessor.h"

#include "framework/effects/QMBatchActionManager.h"
#include "framework/formats/ArchivedImage.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Errors.h"

#include <QFileInfo>
#include <QImage>
#include <QRegularExpression>

using platform::Result;

static constexpr auto OwnFormat = "QMDummy"; ///< means in archives that no format was chosen
static constexpr auto ClassName = "QMBatchProcessor";

static const QHash<QString, QString QMBatchProcessor::*> texts = {
    {"QMFileFilter", &QMBatchProcessor::fileFilter},
    {"QMNewName", &QMBatchProcessor::newName},
    {"QMLocation", &QMBatchProcessor::location}};
static const QHash<QString, bool QMBatchProcessor::*> switches = {
    {"QMFilterFiles", &QMBatchProcessor::doFilterFiles},
    {"QMChangeName", &QMBatchProcessor::doChangeName},
    {"QMRecursive", &QMBatchProcessor::recursive},
    {"QMHierarchy", &QMBatchProcessor::hierarchy},
    {"QMDeleteOrig", &QMBatchProcessor::deleteOriginal},
    {"QMRemoveArtwork", &QMBatchProcessor::removeArtwork}};

QVariant QMBatchProcessor::value(const QString &key) const {
    if (const auto text = texts.value(key))
        return this->*text;
    if (const auto on = switches.value(key))
        return this->*on;
    return metadata.value(key);
}

void QMBatchProcessor::setValue(const QString &key, const QVariant &value) {
    const bool isEmpty =
        value.typeId() == QMetaType::QImage ? value.value<QImage>().isNull() : value.toString().isEmpty();
    if (const auto text = texts.value(key))
        this->*text = value.toString();
    else if (const auto on = switches.value(key))
        this->*on = value.toBool();
    else if (isEmpty)
        metadata.remove(key);
    else
        metadata[key] = value;
}

void QMBatchProcessor::setFormat(const std::shared_ptr<const QMSoundFormat> &newFormat) {
    if (format && format != newFormat)
        for (const QString &key : format->encodingKeys())
            metadata.remove(key);
    format = newFormat;
}

QString QMBatchProcessor::problem() const {
    const QRegularExpression filter(fileFilter);
    if (doFilterFiles && !filter.isValid())
        return tr("The expression for names makes no sense: %1.").arg(filter.errorString());
    if (!location.isEmpty() && !QFileInfo(location).isDir())
        return tr("The folder “%1” is missing. Connect its disk, or choose another folder.").arg(location);
    return {};
}

// Archives

void QMBatchProcessor::encode(platform::ArchiveEncoder &encoder) const {
    QVariantList archived;
    for (const auto &action : actions)
        archived += platform::archivedValue(action);
    encoder.setObject("QMActionsArray", archived);
    encoder.setObject("QMMetadata", metadata);
    for (auto text = texts.begin(); text != texts.end(); ++text)
        if (const QString &value = this->**text; !value.isEmpty())
            encoder.setObject(text.key(), value);
    encoder.setObject("QMFormatName", format ? format->formatName() : OwnFormat);
    for (auto on = switches.begin(); on != switches.end(); ++on)
        encoder.setBool(on.key(), this->**on);
}

QMBatchProcessor::QMBatchProcessor(const platform::ArchiveDecoder &decoder) :
    metadata(decoder.value("QMMetadata").toMap()) {
    metadata.remove(key::Film); // only valid in a film, which contains the picture
    for (const QVariant &value : decoder.value("QMActionsArray").toList())
        actions.push_back(platform::archivedObject<QMBatchAction>(value));
    for (auto text = texts.begin(); text != texts.end(); ++text)
        this->**text = decoder.value(text.key()).toString();
    for (auto on = switches.begin(); on != switches.end(); ++on)
        this->**on = decoder.value(on.key()).toBool();
    const QString name = decoder.value("QMFormatName").toString();
    if (name.isEmpty() || name == OwnFormat)
        return;
    const auto known = QMSoundFormatManager::sharedInstance().formatForName(name);
    if (known && known->properties().canWrite)
        format = known;
    else
        QMErrorPresenter::showMessage(
            tr("The format '%1' does not appear to be supported by this copy of Velmora Pro.").arg(name));
}

Result<QByteArray> QMBatchProcessor::archive() const {
    return platform::writeArchive(platform::archivedValue(std::make_shared<QMBatchProcessor>(*this)),
                                  archivedImage);
}

Result<QMBatchProcessor> QMBatchProcessor::read(const QByteArray &archive) {
    platform::ArchiveDecoders decoders = QMBatchActionManager::sharedInstance().decoders();
    decoders.insert(imageDecoders());
    decoders.insert(ClassName, platform::decodeObject<QMBatchProcessor>);
    const auto read = platform::readArchive(archive, decoders);
    const auto processor = read ? platform::archivedObject<QMBatchProcessor>(*read) : nullptr;
    if (!processor || std::ranges::count(processor->actions, nullptr))
        return platform::errorWithText(tr("This batch file is damaged."));
    return *processor;
}
