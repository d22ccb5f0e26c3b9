#pragma once

#include "framework/formats/SoundEncoding.h"
#include "framework/model/QMSoundQuality.h"
#include "platform/base/Result.h"

#include <QByteArrayView>
#include <QCoreApplication>
#include <QIcon>
#include <QStringList>
#include <QVariantMap>
#include <memory>
#include <optional>
#include <vector>

class QMProcessing;
class QMSoundFormatReader;
class QMSoundFormatWriter;
class QMTrack;

/// A kind of sound file: what it is called, what it can hold, and who reads and writes it. Formats are
/// registered with the QMSoundFormatManager, and any thread may ask them.
///
/// Metadata is what a file says about its sound, under keys that all formats share ("QMTitle", "QMArtist",
/// …), together with the settings that the format itself keeps in it.
class QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMSoundFormat)
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    virtual ~QMSoundFormat() = default;

    virtual QString formatName() const = 0; ///< in files and settings
    virtual QString localizedFormatName() const = 0;
    virtual QString defaultExtension() const = 0;
    /// In lower case. A file with an unknown one belongs to the format that lists the four letters with which
    /// it begins.
    virtual QStringList validExtensions() const { return {defaultExtension()}; }
    /// Returns the extensions of other kinds that files of this kind may have, too, such as "oga" of FLAC in
    /// Ogg. A file keeps its name with one of them, but new files don't get it.
    virtual QStringList keptExtensions() const { return {}; }
    /// Returns whether a file of this kind may go on having that extension, in any case.
    bool keepsExtension(const QString &extension) const;
    /// The types by which old programs of the Mac know such files.
    virtual std::vector<uint32_t> fileTypes() const { return {}; }
    /// Whether a file with these first bytes is surely of this kind, whatever it is called. There are
    /// `bytesToRecognise` of them, or the whole file. An ID3 tag before them is left out.
    virtual bool recognises(QByteArrayView) const { return false; }
    static constexpr qint64 bytesToRecognise = 8192;

    struct Properties {
        bool canRead = true;
        bool canWrite = true;
        bool canMultiChannel = true; ///< more than two
        bool canRealTime = true;     ///< the writer keeps up with a recording
        bool hasSettings = false;
        bool canEditMetadata = false; ///< without writing the samples again
        bool keepsMovies = false;     ///< puts the sound of a film under its picture
        int maximalChannels = 0;      ///< 0: any number
    };
    virtual Properties properties() const { return {}; }

    /// New ones; none where properties() says so.
    virtual std::unique_ptr<QMSoundFormatReader> reader() const;
    virtual std::unique_ptr<QMSoundFormatWriter> writer() const;

    /// Lets the user choose how to save sound of that quality, and puts the choice into the metadata. No: the
    /// user cancelled. The main thread's.
    virtual bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const;
    bool settingsForMetadata(QVariantMap &metadata) const {
        return settingsForMetadata(metadata, QMSoundQuality::defaultQuality());
    }

    /// The keys of the metadata that tell how this format encodes sound, such as "QMBitrate". They mean
    /// nothing to other formats.
    virtual QStringList encodingKeys() const { return {}; }
    /// Where metadata has what this format writes beyond the keys that all share (OtherTags.h).
    virtual QStringList otherTags() const { return {}; }
    /// Metadata that came with another format (null: with none), without what tells only that one how to
    /// encode, and with its tags where this format looks for them.
    QVariantMap metadataFrom(const std::shared_ptr<const QMSoundFormat> &other, QVariantMap metadata) const;

    /// Returns how a sound of that quality is written with the settings in this metadata.
    virtual SoundEncoding encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const;

    /// What a file says, without reading its samples. Given to setMetadata it loses nothing. Nothing: it
    /// can't be told so quickly, and the file has to be read as a whole. Empty: it says nothing.
    virtual std::optional<QVariantMap> metadataForFile(const QString &path) const;
    /// Replaces the destination by a copy of the file that differs in its metadata alone. Both may be the
    /// same.
    platform::Result<> setMetadata(const QVariantMap &metadata, const QString &path,
                                   const QString &destination, QMProcessing &task) const;

    /// In metadata: the file has more than one sound, or more than two channels, which became one in stereo.
    static constexpr char MoreThanStereo[] = "QMMoreThanStereo";

    /// What a file of this kind would lose, as sentences for the user. Nothing: it keeps everything. Without
    /// tracks, its sound stays as it is.
    virtual QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const;
    /// Whether a file holds nothing but the mix of these tracks.
    bool mixes(const Tracks &tracks) const;

    virtual QIcon icon() const;

    /// The name of a kind of samples that has this four-character code.
    static QString stringForFormat(uint32_t code);

protected:
    /// For formats that can edit metadata: writes that copy, as a new file.
    virtual platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path,
                                                const QString &copy, QMProcessing &task) const;
    /// For formats that leave this to a library or a tool: fails unless the copy has all of the sound, and of
    /// the picture, as they were. Otherwise the old file would go.
    virtual platform::Result<> checkCopy(const QString &path, const QString &copy, QMProcessing &task) const;

    // Each is a reason for unfaithfulReasons, or nothing when there is nothing to lose.
    static QStringList tracksMixed(const Tracks &tracks);
    static QStringList movieLost(const QVariantMap &metadata);
    static QStringList clipsLost(const Tracks &tracks);
    static QStringList envelopesLost(const Tracks &tracks);
    static QStringList effectsLost(const Tracks &tracks);
    static QStringList volumesLost(const Tracks &tracks); ///< for files in which tracks lie side by side
    static QStringList metadataLost(const QVariantMap &metadata); ///< for formats that keep no tags
    static QStringList markersLost(const QVariantMap &metadata);
    static QStringList artworkLost(const QVariantMap &metadata);
};
