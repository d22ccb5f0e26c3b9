#include "app/window/DraggedTrack.h"

#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"

#include <QCoreApplication>
#include <QMimeData>

static const QString format = "application/x-velmora-track";

/// Returns a name for the track that is only valid while this editor runs.
static QByteArray nameOf(const QMTrack &track) {
    return QStringLiteral("%1 %2")
        .arg(QCoreApplication::applicationPid())
        .arg(quintptr(&track), 0, 16)
        .toLatin1();
}

QMimeData *mimeForTrack(const QMTrack &track) {
    auto *data = new QMimeData;
    data->setData(format, nameOf(track));
    return data;
}

std::shared_ptr<QMTrack> trackFromMime(const QMimeData &data) {
    if (!data.hasFormat(format))
        return nullptr;
    for (const auto &document : Documents::shared().all())
        if (const auto sound = std::dynamic_pointer_cast<QMSoundDocument>(document))
            for (const auto &track : sound->tracks())
                if (nameOf(*track) == data.data(format))
                    return track;
    return nullptr;
}
