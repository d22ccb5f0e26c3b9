#pragma once

#include "framework/dialogs/QMGenericModalController.h"

#include <QVariantList>

class QListWidgetItem;

namespace platform {
class OrderedList;
}

/// A dialog in which the user names, orders, duplicates and removes presets.
class QMEditPresetsController : public QMGenericModalController {
    Q_OBJECT
public:
    explicit QMEditPresetsController(const QString &form = "EditPresets");

    QVariantList settings() const; ///< returns the presets
    void setSettings(const QVariantList &presets);

    /// For editors that show more of a preset than its name. Returns an empty map unless exactly one preset
    /// is selected.
    QVariantMap selectedPreset() const;
    void setSelectedValue(const QVariantMap &value);
    void select(const QString &name);

Q_SIGNALS:
    void selectionChanged();

protected:
    bool validateDialog() override;

private:
    void add(const QVariantMap &preset);
    void rename();
    void duplicate();
    void remove();

    platform::OrderedList *_list;
};
