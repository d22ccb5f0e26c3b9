#pragma once

#include "framework/formats/QMSoundFormat.h"

class QMEffectUnit;

/// The editor's own documents. They keep everything that a document has, track by track.
///
/// A file is a chunk 'velm'. It contains a chunk 'trck' for each track, and the document's metadata in
/// 'mdat'. Sizes have 64 bits. Numbers are big-endian, and samples little-endian. A track contains:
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
    /// In a track's metadata: the archive from which its effects were read. As long as the effects haven't
    /// changed, the same bytes are written again.
    static constexpr char KeptEffects[] = "QMKeptEffects";
    /// In the metadata of a track or a document: chunks that other editions have written.
    static constexpr char KeptChunks[] = "QMKeptChunks";

    QString formatName() const override { return "Velmora"; }
    QString localizedFormatName() const override { return tr("Velmora"); }
    QString defaultExtension() const override { return "velm"; }
    std::vector<uint32_t> fileTypes() const override { return {Type}; }
    bool recognises(QByteArrayView beginning) const override { return beginning.startsWith("velm"); }
    Properties properties() const override { return {.hasSettings = true}; }
    QStringList otherTags() const override { return {"QM"}; } // all tags
    using QMSoundFormat::settingsForMetadata;
    bool settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const override;
    std::unique_ptr<QMSoundFormatReader> reader() const override;
    std::unique_ptr<QMSoundFormatWriter> writer() const override;

    /// Returns the effects of an archive. If one can't be read, its place is taken by a unit that keeps its
    /// data.
    static std::vector<std::shared_ptr<QMEffectUnit>> effectsFromArchive(const QByteArray &archive);
};
