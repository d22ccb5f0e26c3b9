#pragma once

#include "app/burning/DiscLayout.h"
#include "app/burning/DiscRecorder.h"
#include "app/document/QMSoundDocument.h"
#include "framework/dialogs/QMSettingsDialog.h"

/// Asks how a sound becomes an audio CD, and in which drive.
class QMBurningController : public QMSettingsDialog {
    Q_OBJECT
public:
    explicit QMBurningController(const QMSoundDocument &document);

    /// As the user had them last, with the texts of the document.
    static QVariantMap settingsFor(const QMSoundDocument &document);
    const DiscRecorder *recorder() const; ///< null: there is none

protected:
    bool validateDialog() override;

private:
    void showRecorders(const std::vector<DiscRecorder> &recorders, const QString &ifNone);

    const SoundContents _contents;
    std::vector<DiscRecorder> _recorders;
};
