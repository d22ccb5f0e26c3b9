#include "app/batch/OutputNames.h"

#include "app/batch/QMBatchProcessor.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "platform/system/Files.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

static constexpr int MostNameBytes = 240; ///< leaves room for "-2"

QString NameSource::expanded(const QString &pattern) const {
    static const QHash<QString, QString> keys = {{"%title", key::Title},   {"%track", key::Track},
                                                 {"%artist", key::Artist}, {"%album", key::Album},
                                                 {"%year", key::Year},     {"%comments", key::Comment}};
    static const QRegularExpression token("%(name|title|track|artist|album|year|comments)|\\\\([1-9])");
    QString result;
    qsizetype end = 0;
    for (const QRegularExpressionMatch &match : token.globalMatch(pattern)) {
        result += QStringView(pattern).mid(end, match.capturedStart() - end);
        end = match.capturedEnd();
        const int group = match.captured(2).toInt();
        if (group > 0)
            result += group < groups.size() ? groups[group] : match.captured();
        else if (match.captured() == "%name")
            result += baseName;
        else
            result += metadata[keys[match.captured()]].toString();
    }
    return result += QStringView(pattern).mid(end);
}

/// Returns whether the name is useless, because all tokens of the pattern were empty.
static bool isUselessName(const QString &name, const QString &pattern) {
    const auto isText = [](QChar letter) { return letter.isLetterOrNumber(); };
    return name.trimmed().isEmpty() || // the file would be hidden
           (std::ranges::none_of(name, isText) && name == NameSource().expanded(pattern).replace('/', '-'));
}

QString outputName(const QMBatchProcessor &processor, const NameSource &source, const QMSoundFormat &format) {
    const QString usual = format.defaultExtension();
    const bool isCopy = processor.actions.empty() && format.properties().canEditMetadata;
    const bool staysAsItIs = !processor.format && (isCopy || format.keepsExtension(source.extension));
    const bool isSame = staysAsItIs || source.extension.contains(usual, Qt::CaseInsensitive); // such as "WAV"
    const QString extension = isSame ? source.extension : usual;
    const bool isNew = processor.doChangeName && !processor.newName.isEmpty();
    QString name = isNew ? source.expanded(processor.newName) : source.baseName;
    name.replace('/', '-').remove(QChar::Null);
    if (isUselessName(name, processor.newName))
        name = source.baseName;
    if (isNew && QFileInfo(name).suffix().contains(usual, Qt::CaseInsensitive) &&
        QFile::encodeName(name).size() <= MostNameBytes)
        return name;
    return platform::beginningOfName(name, MostNameBytes - extension.size() - 1) + '.' + extension;
}

QVariantMap outputMetadata(const QMBatchProcessor &processor, const NameSource &source,
                           const QVariantMap &metadata) {
    QVariantMap result = metadata;
    for (auto tag = processor.metadata.begin(); tag != processor.metadata.end(); ++tag) {
        const bool isText = tag->typeId() == QMetaType::QString;
        const QVariant value = isText ? source.expanded(tag->toString()) : *tag;
        if (isText && (*tag == "%nil" || value.toString().isEmpty()))
            result.remove(tag.key());
        else
            result[tag.key()] = value;
    }
    if (processor.removeArtwork)
        for (const char *key : {key::Artwork, key::Film})
            result.remove(key);
    return result;
}
