/*
 * Connects the document format with its reader, its writer and the dialog for its settings, and
 * restores effects from archives. The reader calls effectsFromArchive() to set up a track, and the
 * writer calls it again to find out whether the effects have changed since.
 */
#include "app/formats/QMVelmoraFormat.h"

#include "app/formats/QMVelmoraReader.h"
#include "app/formats/QMVelmoraWriter.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/sources/QMEffectUnitManager.h"

std::unique_ptr<QMSoundFormatReader> QMVelmoraFormat::reader() const {
    return std::make_unique<QMVelmoraReader>();
}

std::unique_ptr<QMSoundFormatWriter> QMVelmoraFormat::writer() const {
    return std::make_unique<QMVelmoraWriter>();
}

bool QMVelmoraFormat::settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &) const {
    // Unless `compatible` is chosen, the writer leaves out the frames of gaps.
    QMSettingsDialog dialog("VelmoraProSettings", "QMVelmoraProDefaultSettings", {{"compatible", false}});
    dialog.doSetSettings(metadata["QMVelmoraProSettings"].toMap());
    if (!dialog.runModal())
        return false;
    metadata["QMVelmoraProSettings"] = dialog.settings();
    return true;
}

std::vector<std::shared_ptr<QMEffectUnit>> QMVelmoraFormat::effectsFromArchive(const QByteArray &archive) {
    if (archive.isEmpty())
        return {};
    const QMEffectUnitManager &manager = QMEffectUnitManager::sharedInstance();
    const auto read = platform::readArchive(archive, manager.decoders());
    // One unit then holds the whole archive, in place of all its effects.
    if (!read)
        return {manager.unit(tr("Unknown Effects"), {}, {{"archive", archive}})};
    std::vector<std::shared_ptr<QMEffectUnit>> effects;
    for (const QVariant &value : read->toList())
        if (const auto effect = platform::archivedObject<QMEffectUnit>(value))
            effects.push_back(effect);
    return effects;
}
