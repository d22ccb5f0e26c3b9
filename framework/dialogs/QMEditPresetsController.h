#pragma once

#include "framework/dialogs/QMGenericModalController.h"

#include <QVariantList>

class QListWidgetItem;

namespace platform {
class OrderedList;
}

/// Where the user names, orders, duplicates and removes presets.
class QMEditPresetsController : public QMGenericModalController {
    Q_OBJECT
public:
    explicit QMEditPresetsController(const QString &form = "EditPresets");

    QVariantList settings() const; ///< the presets
    void setSettings(const QVariantList &presets);

protected:
    bool validateDialog() override;

private:
    void add(const QVariantMap &preset);
    void rename();
    void duplicate();
    void remove();

    platform::OrderedList *_list;
};
