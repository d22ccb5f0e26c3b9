#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <utility>

class QWidget;

namespace platform {

/// Which buttons the user wants in a bar, and in which order.
struct Arrangement {
    QStringList items; ///< identifiers, until the user arranges them
    /// What there is to choose from, each with its title. Without any, the user can't arrange the bar.
    QList<std::pair<QString, QString>> choice = {};
    QString key = {}; ///< of the user defaults, where that is kept

    QStringList current() const;

    /// Asks in a sheet on the window. Bars follow the key.
    void ask(QWidget *window, const QString &title) const;
};

} // namespace platform
