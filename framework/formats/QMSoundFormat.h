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

/// A format of sound files: its names, its abilities, its reader and its writer. Formats are registered with
/// the QMSoundFormatManager. Thread-safe.
///
/// Metadata is the information of a file about its sound, under keys that all formats share (key::Title,
/// key::Artist, …), together with the settings of the format itself.
class QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMSoundFormat)
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    virtual ~QMSoundFormat() = default;

    virtual QString formatName() const = 0; ///< used in files and settings
    virtual QString localizedFormatName() const = 0;
    virtual QString defaultExtension() const = 0;
    /// Returns the endings in lower case. A file with an unknown ending belongs to the format that lists the
    /// first four letters of the file.
    virtual QStringList validExtensions() const { return {defaultExtension()}; }
    /// Returns the extensions of other kinds that files of this kind may have, too, such as "oga" of FLAC in
    /// Ogg. A file keeps its name with one of them, but new files don't get it.
    virtual QStringList keptExtensions() const { return {}; }
    /// Returns whether a file of this kind may go on having that extension, in any case.
    bool keepsExtension(const QString &extension) const;
    /// Returns the types of such files for old programs of the Mac.
    virtual std::vector<uint32_t> fileTypes() const { return {}; }
    /// Returns true if a file with these first bytes certainly has this format, whatever its name is. The
    /// data has `bytesToRecognise` bytes, or is the whole file, without an ID3 tag at its beginning.
    virtual bool recognises(QByteArrayView) const { return false; }
    /// Returns the same for a file whose extension is one of validExtensions(). That decides between formats
    /// whose files may begin alike.
    virtual bool recognisesNamed(QByteArrayView beginning) const { return recognises(beginning); }
    static constexpr qint64 bytesToRecognise = 8192;

    struct Properties {
        bool canRead = true;
        bool canWrite = true;
        bool canMultiChannel = true; ///< more than two channels
        bool canRealTime = true;     ///< the writer is fast enough for a recording
        bool hasSettings = false;
        bool canEditMetadata = false; ///< without encoding the samples again
        int maximalChannels = 0;      ///< 0 if there is no limit
    };
    virtual Properties properties() const { return {}; }

    /// Returns whether a file can keep the picture of the film from which the sound with this metadata comes.
    virtual bool keepsFilm(const QVariantMap & /*metadata*/) const { return false; }

    /// Return a new reader or writer, or null if properties() says that the format has none.
    virtual std::unique_ptr<QMSoundFormatReader> reader() const;
    virtual std::unique_ptr<QMSoundFormatWriter> writer() const;

    /// Lets the user choose the settings for saving sound of that quality, and stores them in the metadata.
    /// Returns false if the user cancels. Main thread only.
    virtual bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const;
    bool settingsForMetadata(QVariantMap &metadata) const {
        return settingsForMetadata(metadata, QMSoundQuality::defaultQuality());
    }

    /// Returns the keys of the metadata that describe how this format encodes sound, such as key::BitRate.
    /// Other formats ignore them.
    virtual QStringList encodingKeys() const { return {}; }
    /// Returns the keys of the metadata that this format writes in addition to the common ones (OtherTags.h).
    virtual QStringList otherTags() const { return {}; }
    /// Converts metadata that comes from another format, or from none if other is null: removes the other
    /// format's encoding settings, and moves its tags to the keys of this format.
    QVariantMap metadataFrom(const std::shared_ptr<const QMSoundFormat> &other, QVariantMap metadata) const;

    /// Returns how a sound of that quality is encoded with the settings in this metadata.
    virtual SoundEncoding encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const;

    /// Returns the metadata of a file without reading its samples, complete enough for setMetadata. Returns
    /// no value if the whole file has to be read for that, and an empty map if the file contains no metadata.
    virtual std::optional<QVariantMap> metadataForFile(const QString &path) const;
    /// Copies a file to the destination with changed metadata. Both paths may be the same.
    platform::Result<> setMetadata(const QVariantMap &metadata, const QString &path,
                                   const QString &destination, QMProcessing &task) const;

    /// The key of the metadata which says that the file has several sounds, or more than two channels, and
    /// was reduced to stereo.
    static constexpr char MoreThanStereo[] = "QMMoreThanStereo";

    /// Returns sentences for the user about everything that a file of this format would lose. If tracks is
    /// empty, the sound stays as it is.
    virtual QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const;
    /// Returns whether a file contains only the mix of these tracks.
    bool mixes(const Tracks &tracks) const;

    virtual QIcon icon() const;

    /// Returns the name of a sample format with this four-character code.
    static QString stringForFormat(uint32_t code);

protected:
    /// For formats that can edit metadata: writes a copy with changed metadata, as a new file.
    virtual platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path,
                                                const QString &copy, QMProcessing &task) const;
    /// For formats that use a library or a tool for that: fails unless the copy contains the same sound and
    /// picture as the original, which it will replace.
    virtual platform::Result<> checkCopy(const QString &path, const QString &copy, QMProcessing &task) const;

    // Each returns a reason for unfaithfulReasons, or an empty list if nothing is lost.
    static QStringList tracksMixed(const Tracks &tracks);
    static QStringList movieLost(const QVariantMap &metadata);
    static QStringList clipsLost(const Tracks &tracks);
    static QStringList envelopesLost(const Tracks &tracks);
    static QStringList effectsLost(const Tracks &tracks);
    static QStringList volumesLost(const Tracks &tracks); ///< for files that store tracks side by side
    static QStringList markersLost(const QVariantMap &metadata, size_t kept = 0);
    static QStringList artworkLost(const QVariantMap &metadata);
};
