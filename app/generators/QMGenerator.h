#pragma once

#include <QVariantMap>
#include <functional>
#include <memory>

class QMSettingsDialog;
class QMSoundGenerator;

/// A kind of sound that can be generated.
struct QMGenerator {
    QString className; ///< its name in favourites; empty for silence
    QString title;     ///< of the menu entry
    QString name;      ///< of the task and of the undo step
    QVariantMap defaults;
    std::function<QMSettingsDialog *(const QMGenerator &generator)> makeController;
    /// Creates the generator. Not set for silence, which needs no samples, however long it is.
    std::function<std::shared_ptr<QMSoundGenerator>(const QVariantMap &settings, int64_t length)> make = {};

    static const QMGenerator *withName(const QString &className); ///< null for unknown names
};
