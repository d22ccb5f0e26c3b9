#include "framework/formats/QMStreamDecoder.h"

#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <algorithm>

using platform::Result;

/// Whoever still isn't sure then never will be.
static constexpr qsizetype LongestBeginning = 256 * 1024;

static QString tr(const char *text) { return QCoreApplication::translate("QMStreamDecoderManager", text); }

QMStreamDecoderManager &QMStreamDecoderManager::sharedInstance() {
    static QMStreamDecoderManager instance;
    return instance;
}

bool QMStreamDecoderManager::Beginning::hasExtension(const QString &extension) const {
    return QFileInfo(url.path()).suffix().compare(extension, Qt::CaseInsensitive) == 0;
}

Result<std::unique_ptr<QMStreamDecoder>>
QMStreamDecoderManager::decoderForStream(const Beginning &beginning) const {
    if (beginning.type.startsWith("audio/aac")) // or aacp, its common form
        return platform::errorWithText(tr("Cannot play AAC"));
    bool needsMore = false;
    for (const Kind &kind : _kinds) {
        const Answer answer = kind.canDecode(beginning);
        if (answer == Yes)
            return kind.make();
        needsMore |= answer == NeedsMore;
    }
    if (needsMore && !beginning.isWhole && beginning.bytes.size() < LongestBeginning)
        return nullptr;
    const QString type =
        beginning.type.isEmpty() ? QString() : " (" + QString::fromLatin1(beginning.type) + ')';
    return platform::errorWithText(tr("No decoder found") + type);
}
