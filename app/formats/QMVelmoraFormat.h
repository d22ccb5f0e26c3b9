#pragma once

#include "framework/formats/QMSoundFormat.h"

class QMEffectUnit;

/// The editor's own documents: all that a document holds, track by track.
///
/// A file is a chunk 'velm' with a chunk 'trck' for each track, and the document's metadata in 'mdat'. Sizes
/// have 64 bits, numbers are big-endian, samples little-endian. A track holds
///     'form'  rate (float), channels and bytes a sample (16 bits each)
///     'offs'  its offset in frames
///     'endn'  1: samples are little-endian, as in files without it
///     'effs', 'vols', 'envs', 'mdat'  as keyed archives: effects, volumes, all envelopes, metadata
///     'gapc'  1: the frames of the gaps are left out
///     'data'  interleaved frames: signed integers, or floats of 4 bytes
class QMVelmoraFormat : public QMSoundFormat {
    Q_DECLARE_TR_FUNCTIONS(QMVelmoraFormat)
public:
    static constexpr uint32_t Type = platform::fourChars("VELM");
    /// In a track's metadata: the archive that its effects came from. They are saved with the same bytes as
    /// long as they are the same.
    static constexpr char KeptEffects[] = "QMKeptEffects";
    /// In the metadata of a track or a document: chunks that other editions wrote.
    static constexpr char KeptChunks[] = "QMKeptChunks";

    QString formatName() const override { return "Velmora"; }
    QString localizedFormatName() const override { return tr("Velmora"); }
    QString defaultExtension() const override { return "velm"; }
    std::vector<uint32_t> fileTypes() const override { return {Type}; }
    bool recognises(QByteArrayView beginning) const override { return beginning.startsWith("velm"); }
    Properties properties() const override { return {.hasSettings = true}; }
    QStringList otherTags() const override { return {"QM"}; } // all
    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

    /// One that can't be read is a unit that keeps it.
    static std::vector<std::shared_ptr<QMEffectUnit>> effectsFromArchive(const QByteArray &archive);
};
