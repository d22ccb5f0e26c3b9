#pragma once

#include "framework/effects/QMEffectController.h"

class QLineEdit;
class QMSoundTouchSettings;
class QMTimePitchEffect;

/// The dialog of "Change Pitch and Speed". With a track, it also shows how long the selection gets.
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
    int64_t length() const; ///< frames of what is to be changed
    double tempo() const;
    QString resLength() const; ///< how long that gets, as the field has it
    bool setResLength();

    QMSoundTouchSettings *const _touch;
    QLineEdit *const _length; ///< the field
    const std::shared_ptr<QMTimePitchEffect> _effect;
};
