#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <utility>

class QWidget;

namespace platform {

/// The buttons that the user wants in a bar, in their order.
struct Arrangement {
    QStringList items; ///< the identifiers of the default arrangement
    /// All items to choose from, each with its title. If empty, the user can't arrange the bar.
    QList<std::pair<QString, QString>> choice = {};
    QString key = {}; ///< the key of the user defaults that stores the arrangement

    QStringList current() const;

    /// Lets the user arrange the bar in a sheet on the window. Bars follow the key by themselves.
    void ask(QWidget *window, const QString &title) const;
};

} // namespace platform
