#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

#include <QVariantMap>
#include <memory>

/// The settings that a format stores in the metadata. Forms use short names for them, in any case: "bitrate"
/// is key::BitRate in the metadata.
class QMFormatSettings : public platform::DictionarySettings {
public:
    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;
};

/// The dialog for the settings of a format. It needs only a form, and no class of its own:
///
///     return QMFormatController("OpusSettings").runModalForPrefs(metadata);
///
/// Settings that depend on each other, such as one that enables a field, need a subclass of QMFormatSettings.
class QMFormatController : public QMGenericModalController {
public:
    explicit QMFormatController(const QString &form, std::unique_ptr<QMFormatSettings> settings =
                                                         std::make_unique<QMFormatSettings>());

    /// Shows the dialog and waits for it. Returns false, without changing prefs, if the user cancels.
    bool runModalForPrefs(QVariantMap &prefs);

private:
    const std::unique_ptr<QMFormatSettings> _settings;
};
