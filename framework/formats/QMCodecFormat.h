#pragma once

#include "framework/formats/QMSoundFormat.h"

/// Describes a format of sound files that a codec supports.
struct CFormatDescriptor {
    QString name;           ///< used in files and settings
    QString localName;      ///< for the user
    QStringList extensions; ///< in lower case; new files get the first one
    /// The types of such files for old programs of the Mac; new files get the first one.
    std::vector<uint32_t> types;
    bool canWrite = true;
    bool keepsMarkers = false;
    bool keepsArtwork = false;
    bool canEditMetadata = false; ///< the format implements copyWithMetadata()
    bool isLossless = false;
    double lowestRate = 0, highestRate = 0; ///< 0 if there is no limit
    int maximalChannels = 2;                ///< if more are needed, all tracks are mixed
    bool keepsSpeakers =
        false; ///< can store which speakers the channels are for, if they aren't the usual ones

    /// The settings of the format: keys of the metadata with their defaults, the form in which the user
    /// changes them, and the key of the user defaults that stores the last choice.
    QVariantMap settings = {};
    QString settingsForm = {};
    QString settingsKey = {};

    QStringList otherTags = {}; ///< see QMSoundFormat::otherTags()

    QStringList keptExtensions = {}; ///< as QMSoundFormat has them

    /// Returns the settings for a sound of that quality: those in its metadata, or else the user's last
    /// choice.
    QVariantMap settingsFor(const QVariantMap &metadata, const QMSoundQuality &quality) const;
    /// Returns whether a file can store the channels of several tracks side by side.
    bool hasPlaces(uint32_t speakers, int channels) const;
    /// Returns whether the tracks stay separate in the file, as in the file from which they come.
    bool keepsApart(const QMSoundFormat::Tracks &tracks) const;
};

/// The base of formats that a library or a tool reads and writes. It answers from a descriptor, and
/// subclasses add the reader and the writer. All tracks are mixed into one or two channels, unless they come
/// from a file with more.
class QMCodecFormat : public QMSoundFormat {
public:
    explicit QMCodecFormat(const CFormatDescriptor &descriptor) : _descriptor(descriptor) {}

    QString formatName() const override { return _descriptor.name; }
    QString localizedFormatName() const override { return _descriptor.localName; }
    QString defaultExtension() const override { return _descriptor.extensions.front(); }
    QStringList validExtensions() const override { return _descriptor.extensions; }
    QStringList keptExtensions() const override { return _descriptor.keptExtensions; }
    std::vector<uint32_t> fileTypes() const override { return _descriptor.types; }
    Properties properties() const override;

    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList encodingKeys() const override;
    QStringList otherTags() const override { return _descriptor.otherTags; }
    SoundEncoding encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const override;
    QStringList unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const override;

protected:
    const CFormatDescriptor &descriptor() const { return _descriptor; }
    /// Shows the form of the settings. Returns false if the user cancels.
    virtual bool editSettings(QVariantMap &settings) const;

private:
    const CFormatDescriptor _descriptor;
};
