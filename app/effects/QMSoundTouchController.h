#pragma once

#include "framework/effects/QMEffectController.h"

class QLineEdit;
class QMSoundTouchSettings;
class QMTimePitchEffect;

/// The dialog of "Change Pitch and Speed". With a track, it also shows the resulting length of the selection.
class QMSoundTouchController : public QMEffectController {
    Q_OBJECT
public:
    QMSoundTouchController();

    void setTrack(const std::shared_ptr<QMTrack> &track) override;

protected:
    std::shared_ptr<QMEffectSource> preview() override;
    void updateSettings() override;
    bool validateDialog() override;

private:
    explicit QMSoundTouchController(QMSoundTouchSettings *settings);
    int64_t length() const; ///< the length of the selection, in frames
    double tempo() const;
    QString resLength() const; ///< the resulting length, as text for the field
    bool setResLength();

    QMSoundTouchSettings *const _touch;
    QLineEdit *const _length; ///< the field for the resulting length
    const std::shared_ptr<QMTimePitchEffect> _effect;
};
