#pragma once

#include <QVariantMap>
#include <functional>
#include <memory>

class QMSettingsDialog;
class QMSoundGenerator;

/// A kind of sound that the user can have made.
struct QMGenerator {
    QString className; ///< under which favourites know it. Silence has none
    QString title;     ///< in the menu
    QString name;      ///< of the task, and of what was done
    QVariantMap defaults;
    std::function<QMSettingsDialog *(const QMGenerator &generator)> makeController;
    /// Silence needs none: it costs nothing, however long.
    std::function<std::shared_ptr<QMSoundGenerator>(const QVariantMap &settings, int64_t length)> make = {};

    static const QMGenerator *withName(const QString &className); ///< null: there is none
};
