#include "framework/effects/ApplyToTrack.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>

platform::Result<> applyToTrack(QMAudioSource &source, QMTrack &track, const QMSoundSelection &range,
                                QMProcessing &task) {
    const std::shared_ptr<QMSound> sound = track.sound();
    const QMSoundSelection own = range.forChannels(sound->quality().channels());
    const QMSoundSelection extended = track.extendSelection(own, track.smartEditLength());
    source.readFrom(QMSoundReader::readSound(sound, extended));
    source.setSelection(extended);
    const auto rendered = QMSound::soundFromSource(source.shared_from_this(),
                                                   sound->quality().qualityForSelection(extended), &task);
    if (!rendered)
        return rendered.error();

    // An effect may have made the sound longer or shorter, with what came along to fade over.
    const QMSoundData data = (*rendered)->data();
    const double ratio = extended.isEmpty() ? 1 : double(data.length()) / double(extended.length());
    const auto scaled = [&](int64_t position) { return scaledPosition(position - extended.start(), ratio); };
    const QMTrackPiece piece{data, scaled(own.start()), data.length() - scaled(own.end()),
                             extended.start() == own.start(), extended.end() == own.end()};
    const QString name = source.effectName();
    try {
        track.replace(own, piece, name.isEmpty() ? QCoreApplication::translate("Effects", "Effect") : name);
    } catch (const QMStorageError &error) { // by the fades, or the channels that stay
        return platform::errorWithText(error.what());
    }
    return {};
}
