#pragma once

#include "framework/formats/QMSoundFormat.h"

/// A kind of sound file that a codec knows.
struct CFormatDescriptor {
    QString name;                ///< in files and settings
    QString localName;           ///< for the user
    QStringList extensions;      ///< in lower case; new files get the first
    std::vector<uint32_t> types; ///< by which old programs of the Mac know such files; likewise
    bool canWrite = true;
    bool keepsMarkers = false;
    bool keepsArtwork = false;
    bool keepsMovies = false;     ///< the picture of the film from which a sound comes
    bool canEditMetadata = false; ///< its format has a copyWithMetadata()
    bool isLossless = false;
    double lowestRate = 0, highestRate = 0; ///< 0: any can be
    int maximalChannels = 2;                ///< all tracks are mixed where more are needed
    bool keepsSpeakers =
        false; ///< it can tell whose channels they are, where these aren't the usual speakers

    /// What the user can choose: keys of the metadata, with the values that they have at first. The choice is
    /// made in that form, and remembered under that key of the user defaults.
    QVariantMap settings = {};
    QString settingsForm = {};
    QString settingsKey = {};

    QStringList otherTags = {}; ///< as QMSoundFormat has them

    QStringList keptExtensions = {}; ///< as QMSoundFormat has them

    /// The settings for a sound of that quality: those among its metadata, else what the user chose last.
    QVariantMap settingsFor(const QVariantMap &metadata, const QMSoundQuality &quality) const;
    /// Whether a file can hold the channels of several tracks side by side.
    bool hasPlaces(uint32_t speakers, int channels) const;
    /// Whether tracks lie side by side in the file, as they did in the one that they come from.
    bool keepsApart(const QMSoundFormat::Tracks &tracks) const;
};

/// The base of formats that a library or a tool reads and writes. All tracks are mixed into one or two
/// channels, unless they come from a file with more. It answers what the descriptor says, and leaves the
/// reader and the writer to others.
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
    /// Lets the user choose among the settings, in their form. No: the user cancelled.
    virtual bool editSettings(QVariantMap &settings) const;

private:
    const CFormatDescriptor _descriptor;
};
