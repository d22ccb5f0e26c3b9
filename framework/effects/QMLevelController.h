#pragma once

#include "framework/effects/QMEffectController.h"

class QMLevelSettings;

/// The dialog of an effect with a level, in decibels or percent (QMLevelSettings). Its form has a field
/// "level" for "floatValue", whose highest value in Designer is in decibels, and a list for "unit".
class QMLevelController : public QMEffectController {
public:
    QMLevelController(const QString &form, const QString &settingsName, const QVariantMap &defaultSettings);

private:
    QMLevelController(const QString &form, const QString &settingsName, const QVariantMap &defaultSettings,
                      QMLevelSettings *settings);
};
