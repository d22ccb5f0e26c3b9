#include "app/units/PresetFiles.h"

#include "app/shell/RecentFiles.h"
#include "app/units/QMAUWrapper.h"
#include "framework/dialogs/QMSettingsController.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/PropertyList.h"
#include "platform/desktop/FileDialogs.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>

using platform::Result;

namespace {
struct FileTexts {
    Q_DECLARE_TR_FUNCTIONS(PresetFiles)
};
} // namespace

/// Returns the preset in a file, or an empty map if the file has no preset of this unit.
static QVariantMap presetIn(const QString &path, const QMAudioUnitsHolder &unit) {
    const Result<QByteArray> bytes = platform::readFile(path);
    const auto read = bytes ? platform::readPropertyList(*bytes) : bytes.error();
    QVariantMap params = read.value_or(QVariant()).toMap();
    const QString name = params.take("name").toString();
    if (name.isEmpty() || params["uri"] != unit.uri)
        return {};
    return {{"name", name}, {"value", QVariantMap{{"params", params}}}};
}

/// Adds a preset and selects it. If there is one with the same name, asks whether to replace it, and
/// otherwise selects the old one.
static void add(QMSettingsController &presets, const QVariantMap &preset) {
    const QString name = preset["name"].toString();
    QVariantList list = presets.settings();
    const auto same =
        std::ranges::find(list, name, [](const QVariant &other) { return other.toMap()["name"]; });
    if (same != list.end()) {
        const QPointer watched = &presets;
        const QVariantMap old = same->toMap();
        const bool replaces = QMErrorPresenter::doContinue(
            FileTexts::tr(
                "The preset '%1' already exists. Do you wish to replace it by the one you selected?")
                .arg(name),
            {});
        if (!watched)
            return;
        if (!replaces)
            return presets.setCurrent(old);
        list.erase(same);
    }
    presets.setSettings(list << QVariant(preset));
    presets.setCurrent(preset);
}

static QFileDialog *filePanel(QWidget *window, const QString &title) {
    auto *panel = new platform::FilePanel(window, title, recentFolder());
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setOption(QFileDialog::HideNameFilterDetails);
    panel->setNameFilter(FileTexts::tr("Presets of Effect Units") + " (*.aupreset)");
    return panel;
}

void importPresets(QWidget *window, QMSettingsController &presets, const QMAUWrapper &unit) {
    QFileDialog *panel = filePanel(window, FileTexts::tr("Import Presets"));
    panel->setFileMode(QFileDialog::ExistingFiles);
    QObject::connect(
        panel, &QFileDialog::filesSelected, &presets,
        [watched = QPointer(&presets), window, holder = unit.holder()](const QStringList &paths) {
            for (const QString &path : paths)
                if (const QVariantMap preset = presetIn(path, holder); preset.isEmpty())
                    QMErrorPresenter::showMessage(
                        FileTexts::tr("This does not seem to be a preset file of an effect unit"),
                        QFileInfo(path).fileName(), watched ? window : nullptr);
                else if (watched)
                    add(*watched, preset);
        });
    panel->open();
}

static Result<> writePreset(const QString &path, QVariantMap params) {
    params["name"] = QFileInfo(path).completeBaseName();
    const Result<QByteArray> bytes = platform::writePropertyList(params, platform::PropertyListForm::Xml);
    return bytes ? platform::writeFile(path, *bytes) : bytes.error();
}

void exportPreset(QWidget *window, const QMAUWrapper &unit) {
    QFileDialog *panel = filePanel(window, FileTexts::tr("Export Preset"));
    panel->setAcceptMode(QFileDialog::AcceptSave);
    panel->setDefaultSuffix("aupreset");
    QObject::connect(panel, &QFileDialog::fileSelected, window,
                     [window, params = unit.settings()["params"].toMap()](const QString &path) {
                         if (const Result<> written = writePreset(path, params); !written)
                             QMErrorPresenter::presentError(written.error(), window);
                     });
    panel->open();
}
