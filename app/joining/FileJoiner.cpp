#include "app/joining/FileJoiner.h"

#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/SoundEncoding.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerSource.h"
#include "framework/services/QMTaskSplitter.h"
#include "platform/base/Errors.h"
#include "platform/system/UserDefaults.h"

#include <QFileInfo>
#include <algorithm>

using platform::Result;
using Tracks = QMSoundFormatReader::Tracks;

JoinedQuality JoinedQuality::chosen() {
    const platform::UserDefaults &defaults = platform::UserDefaults::standard();
    JoinedQuality quality;
    if (const QVariant rate = defaults.value("QMJoinFilesRate"); rate.isValid())
        quality.rate = rate.toDouble();
    if (const QVariant bytes = defaults.value("QMJoinFilesBytes"); bytes.isValid())
        quality.bits = 8 * (bytes.toInt() + 1);
    if (const QVariant channels = defaults.value("QMJoinFilesChannels"); channels.isValid())
        quality.channels = channels.toInt() + 1;
    return quality;
}

namespace {

class Joining {
    Q_DECLARE_TR_FUNCTIONS(Joining)
public:
    explicit Joining(const JoinedQuality &wanted) : _wanted(wanted) {}

    Result<> add(const QString &path, QMProcessing &steps) {
        const QFileInfo file(path);
        steps.setTaskName(tr("Read file '%1'").arg(file.fileName()));
        QVariantMap metadata;
        const Result<Tracks> tracks = read(path, metadata, steps);
        steps.startNextTask();
        if (steps.cancelled())
            return platform::Error::cancelled();
        if (!tracks) {
            _leftOut += file.fileName() + ": " + tracks.error().text;
            return {};
        }
        if (!_data)
            begin(*tracks, metadata);
        const Result<QMSoundData> sound = soundOf(*tracks, steps);
        if (!sound)
            return sound.error();
        addMarkers(metadata, tracks->front()->sound()->quality().rate(), file.completeBaseName());
        _data = _data->joined(*sound);
        return {};
    }

    JoinedFiles result() const {
        return {_data.value_or(QMSoundData(QMSoundQuality::defaultQuality())), _bits, _markers, _leftOut};
    }

private:
    static Result<Tracks> read(const QString &path, QVariantMap &metadata, QMProcessing &task) {
        const auto format = QMSoundFormatManager::sharedInstance().formatForFile(path);
        if (!format)
            return platform::errorWithText(tr("This is no sound file."));
        Result<Tracks> tracks = format->reader()->readSoundFromFile(path, metadata, task);
        if (tracks && tracks->empty())
            return platform::errorWithText(tr("There is no sound in it."));
        return tracks;
    }

    /// Sets the quality of the result. Values that the user hasn't chosen are those of the first file.
    void begin(const Tracks &tracks, const QVariantMap &metadata) {
        const QMSoundQuality first = tracks.front()->sound()->quality();
        const int ownBits = bitDepthOf(metadata, first);
        const int channels = tracks.size() > 1 ? 2 : first.channels();
        _bits = _wanted.bits.value_or(ownBits);
        QMSoundQuality quality({{"bits", std::max(_bits, 8 * first.bytes())},
                                {"channels", _wanted.channels.value_or(channels)}});
        const double rate = _wanted.rate.value_or(first.rate());
        quality.setRate(QMSoundQuality::isRate(rate) ? rate : first.rate());
        _data.emplace(quality);
    }

    /// Returns the mix of the tracks in the quality of the result.
    Result<QMSoundData> soundOf(const Tracks &tracks, QMProcessing &task) const {
        const QMTrack &first = *tracks.front();
        const bool isPlain = tracks.size() == 1 && !first.isShaped() && first.effects().empty();
        const auto sound =
            isPlain ? first.sound()->convertToQuality(_data->quality(), &task)
                    : QMSound::soundFromSource(QMMixerSource::mixTracks(tracks), _data->quality(), &task);
        if (!sound)
            return sound.error();
        return (*sound)->data();
    }

    void addMarkers(const QVariantMap &metadata, double rate, const QString &name) {
        const int64_t start = _data->length();
        const double ratio = _data->quality().rate() / rate;
        bool hasFirst = false;
        for (QMMarker marker : markersIn(metadata)) {
            marker.position = start + int64_t(double(marker.position) * ratio);
            marker.length = scaledPosition(marker.length, ratio);
            hasFirst = hasFirst || marker.position == start;
            _markers.push_back(marker);
        }
        if (!hasFirst)
            _markers.push_back({.name = name, .position = start});
    }

    const JoinedQuality _wanted;
    std::optional<QMSoundData> _data;
    int _bits = 16;
    QMMarkerList::Markers _markers;
    QStringList _leftOut;
};

} // namespace

Result<JoinedFiles> joinFiles(const QStringList &paths, const JoinedQuality &wanted, QMProcessing &task) {
    Joining joining(wanted);
    QMTaskSplitter steps(task, 2 * int(paths.size()));
    for (const QString &path : paths) {
        if (Result<> added = joining.add(path, steps); !added)
            return added.error();
        steps.startNextTask();
    }
    return joining.result();
}
