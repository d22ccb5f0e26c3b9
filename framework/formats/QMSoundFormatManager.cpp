#include "framework/formats/QMSoundFormatManager.h"

#include "framework/base/CFile.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/QMSoundFormat.h"
#include "platform/system/FileTypes.h"
#include "platform/system/UserDefaults.h"

#include <QFileInfo>
#include <algorithm>
#include <cerrno>

using Format = QMSoundFormatManager::Format;
using Formats = QMSoundFormatManager::Formats;

static bool canRead(const Format &format) { return format->properties().canRead; }

static bool canWrite(const Format &format) { return format->properties().canWrite; }

/// Returns the first format for which the condition is true.
template <class Condition> static Format find(const Formats &formats, const Condition &condition) {
    const auto found = std::ranges::find_if(formats, condition);
    return found == formats.end() ? nullptr : *found;
}

static bool isListedBefore(const Format &a, const Format &b) {
    const bool aIsNative = a->formatName() == "Velmora", bIsNative = b->formatName() == "Velmora";
    if (aIsNative || bIsNative)
        return aIsNative && !bIsNative;
    return a->localizedFormatName().compare(b->localizedFormatName(), Qt::CaseInsensitive) < 0;
}

static Formats listed(Formats formats, bool (*condition)(const Format &)) {
    std::erase_if(formats, [condition](const Format &format) { return !condition(format); });
    std::ranges::stable_sort(formats, isListedBefore);
    return formats;
}

QMSoundFormatManager &QMSoundFormatManager::sharedInstance() {
    static QMSoundFormatManager instance;
    return instance;
}

void QMSoundFormatManager::addFormat(const Format &format) {
    const std::lock_guard lock(_mutex);
    _formats.push_back(format);
}

void QMSoundFormatManager::removeFormat(const Format &format) {
    const std::lock_guard lock(_mutex);
    std::erase(_formats, format);
}

Formats QMSoundFormatManager::allFormats() const {
    const std::lock_guard lock(_mutex);
    return _formats;
}

Formats QMSoundFormatManager::allReadableFormats() const { return listed(allFormats(), canRead); }

Formats QMSoundFormatManager::allWritableFormats() const { return listed(allFormats(), canWrite); }

QStringList QMSoundFormatManager::allReadableExtensions() const {
    QStringList extensions;
    for (const Format &format : allReadableFormats())
        extensions += format->validExtensions() + format->keptExtensions();
    extensions.removeDuplicates();
    return extensions;
}

Format QMSoundFormatManager::formatForName(const QString &name) const {
    return find(allFormats(), [&](const Format &format) { return format->formatName() == name; });
}

Format QMSoundFormatManager::formatForExtension(const QString &extension) const {
    return find(allFormats(),
                [&](const Format &format) { return format->validExtensions().contains(extension); });
}

QString QMSoundFormatManager::withoutExtension(const QString &name) const {
    const QString extension = QFileInfo(name).suffix();
    const bool isOfFormat = find(allFormats(), [&](const Format &format) {
                                return format->keepsExtension(extension);
                            }) != nullptr;
    return isOfFormat ? name.chopped(extension.size() + 1) : name;
}

Format QMSoundFormatManager::formatForFile(const QString &path) const {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (const int error = file.LastError(); error == ESPIPE || error == EISDIR)
        return nullptr;
    Formats formats = allFormats();
    std::erase_if(formats, std::not_fn(canRead));
    Cid3Header().ParseFromStream(file); // skips an ID3 tag, which any kind of file may have
    const QByteArray beginning = file.ReadBytes(QMSoundFormat::bytesToRecognise);
    const QString extension = QFileInfo(path).suffix().toLower();
    if (Format named = find(formats, [&](const Format &format) {
            return format->validExtensions().contains(extension) && format->recognisesNamed(beginning);
        }))
        return named;
    if (Format sure = find(formats, [&](const Format &format) { return format->recognises(beginning); }))
        return sure;

    const uint32_t type = platform::fileType(path).type;
    const auto isOfType = [type](const Format &format) {
        const std::vector<uint32_t> types = format->fileTypes();
        return type != 0 && std::ranges::find(types, type) != types.end();
    };
    if (Format known = find(formats, [&](const Format &format) {
            return isOfType(format) || format->validExtensions().contains(extension);
        }))
        return known;

    std::ranges::reverse(formats); // formats of codecs were added later, and are more specific
    const QString letters = QString::fromLatin1(beginning.left(4)).toLower();
    return find(formats, [&](const Format &format) { return format->validExtensions().contains(letters); });
}

Format QMSoundFormatManager::defaultFormat() const {
    const QString name = platform::UserDefaults::standard().value("QMDefaultFormat").toString();
    return find(allWritableFormats(), [&](const Format &format) { return format->formatName() == name; });
}
