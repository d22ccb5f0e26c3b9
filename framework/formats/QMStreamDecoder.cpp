#include "framework/formats/QMStreamDecoder.h"

#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <algorithm>

using platform::Result;

/// If no decoder is sure after that many bytes, none will be.
static constexpr qsizetype LongestBeginning = 256 * 1024;

static QString tr(const char *text) { return QCoreApplication::translate("QMStreamDecoderManager", text); }

/// Also returns true for aacp, its most common form.
static bool isAac(const QByteArray &type) { return type.startsWith("audio/aac"); }

QMStreamDecoderManager &QMStreamDecoderManager::sharedInstance() {
    static QMStreamDecoderManager instance;
    return instance;
}

bool QMStreamDecoderManager::Beginning::hasExtension(const QString &extension) const {
    return QFileInfo(url.path()).suffix().compare(extension, Qt::CaseInsensitive) == 0;
}

Result<std::unique_ptr<QMStreamDecoder>>
QMStreamDecoderManager::decoderForStream(const Beginning &beginning) const {
    if (isAac(beginning.type) && !beginning.hasExtension("mp3")) // the name is more reliable than the type
        return unknownStream(beginning.type);
    bool needsMore = false;
    const Kind *perhaps = nullptr;
    for (const Kind &kind : _kinds) {
        const Answer answer = kind.canDecode(beginning);
        if (answer == Yes)
            return kind.make();
        needsMore |= answer == NeedsMore;
        if (answer == Perhaps && !perhaps)
            perhaps = &kind;
    }
    if (needsMore && !beginning.isWhole && beginning.bytes.size() < LongestBeginning)
        return nullptr;
    if (perhaps)
        return perhaps->make();
    return unknownStream(beginning.type);
}

platform::Error QMStreamDecoderManager::unknownStream(const QByteArray &type) {
    if (isAac(type))
        return platform::errorWithText(tr("AAC streams are not supported."));
    return platform::errorWithText(tr("The format of this stream is unknown.") +
                                   (type.isEmpty() ? QString() : " (" + QString::fromLatin1(type) + ')'));
}
