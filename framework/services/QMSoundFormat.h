#pragma once

#include "framework/model/QMSoundQuality.h"
#include "platform/base/Result.h"

#include <QIcon>
#include <QStringList>
#include <QVariantMap>
#include <memory>
#include <vector>

class QMProcessing;
class QMSoundFormatReader;
class QMSoundFormatWriter;
class QMTrack;

/// A kind of sound file: what it is called, what it can hold, and who reads and writes it. Formats are
/// registered with the QMSoundFormatManager.
///
/// Metadata is what a file says about its sound, under keys that all formats share ("QMTitle", "QMArtist",
/// …), together with the settings that the format itself keeps in it.
class QMSoundFormat {
public:
    virtual ~QMSoundFormat() = default;

    virtual QString formatName() const = 0; ///< in files and settings
    virtual QString localizedFormatName() const = 0;
    virtual QString defaultExtension() const = 0;
    virtual QStringList validExtensions() const { return {defaultExtension()}; }

    struct Properties {
        bool canRead = true;
        bool canWrite = true;
        bool canMultiChannel = true; ///< more than two
        bool canRealTime = true;     ///< the writer keeps up with a recording
        bool hasSettings = false;
        bool canEditMetadata = false; ///< without writing the samples again
        int maximalChannels = 0;      ///< 0: any number
    };
    virtual Properties properties() const { return {}; }

    /// New ones; none where properties() says so.
    virtual std::unique_ptr<QMSoundFormatReader> reader() const;
    virtual std::unique_ptr<QMSoundFormatWriter> writer() const;

    /// Lets the user choose how to save, and puts the choice into the metadata. No: the user cancelled.
    virtual bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const;
    virtual platform::Result<QVariantMap> metadataForFile(const QString &path) const;
    /// Writes a copy of the file that differs in its metadata alone.
    virtual platform::Result<> setMetadata(const QVariantMap &metadata, const QString &path,
                                           const QString &destination, QMProcessing *task) const;

    /// What a file of this kind would lose, as sentences for the user. Nothing: it keeps everything.
    virtual QStringList unfaithfulReasons(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                          const QVariantMap &metadata) const;

    virtual QIcon icon() const;
};
