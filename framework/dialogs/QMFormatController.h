#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

#include <QVariantMap>
#include <memory>

/// Settings that a format keeps among the metadata. The form names them in short, and in any case: "bitrate"
/// is "QMBitrate" there.
class QMFormatSettings : public platform::DictionarySettings {
public:
    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;
};

/// The dialog of a format's settings, which is a form and needs no class of its own:
///
///     return QMFormatController("OpusSettings").runModalForPrefs(metadata);
///
/// Settings of a class of their own can hold values that follow from others, such as which fields are
/// enabled.
class QMFormatController : public QMGenericModalController {
public:
    explicit QMFormatController(const QString &form, std::unique_ptr<QMFormatSettings> settings =
                                                         std::make_unique<QMFormatSettings>());

    /// Waits until the user has chosen. No: the user cancelled, and they stay as they are.
    bool runModalForPrefs(QVariantMap &prefs);

private:
    const std::unique_ptr<QMFormatSettings> _settings;
};
