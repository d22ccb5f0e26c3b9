#pragma once

#include "app/burning/DiscLayout.h"
#include "app/burning/DiscRecorder.h"
#include "app/document/QMSoundDocument.h"
#include "framework/dialogs/QMSettingsDialog.h"

/// Asks for the settings of an audio CD, and for the drive.
class QMBurningController : public QMSettingsDialog {
    Q_OBJECT
public:
    explicit QMBurningController(const QMSoundDocument &document);

    /// Returns the user's latest settings, with texts from the document.
    static QVariantMap settingsFor(const QMSoundDocument &document);
    const DiscRecorder *recorder() const; ///< null if there is no drive

protected:
    bool validateDialog() override;

private:
    void showRecorders(const std::vector<DiscRecorder> &recorders, const QString &ifNone);

    const SoundContents _contents;
    std::vector<DiscRecorder> _recorders;
};
