#include "app/preferences/QMPreferenceController.h"

#include "app/preferences/QMAdvancedPrefsPanel.h"
#include "app/preferences/QMColorPrefsPanel.h"
#include "app/preferences/QMGeneralPrefsPanel.h"
#include "app/preferences/QMSoundPrefsPanel.h"
#include "app/preferences/QMTempFilesPrefsPanel.h"
#include "app/preferences/QMUnitsPrefsPanel.h"
#include "platform/desktop/Appearance.h"
#include "platform/system/UserDefaults.h"

#include <QKeyEvent>
#include <algorithm>

using platform::UserDefaults;

static constexpr const char *SelectedKey = "QMSelectedPrefsPane";

QMPreferenceController &QMPreferenceController::sharedInstance() {
    // Never deleted, because its icons can't outlive the application.
    static auto *controller = new QMPreferenceController;
    return *controller;
}

QMPreferenceController::QMPreferenceController() {
    addPanel<QMGeneralPrefsPanel>("QMAGeneralPrefsPanel", tr("General"), "general");
    addPanel<QMSoundPrefsPanel>("QMBSoundPrefsPanel", tr("Sound"), "sound");
    addPanel<QMColorPrefsPanel>("QMColorPrefsPanel", tr("Colors"), "colors");
    addPanel<QMTempFilesPrefsPanel>("QMTempFilesPrefPane", tr("Temp Files"), "temp-files");
    addPanel<QMUnitsPrefsPanel>("QMUnitsPrefsPanel", tr("Units"), "units");
    addPanel<QMAdvancedPrefsPanel>("QMZAdvancedPrefsPanel", tr("Advanced"), "advanced");
}

const platform::CommandTable &QMPreferenceController::commands() const {
    static const platform::CommandTable table =
        platform::CommandTable()
            .add("showWindow:", &QMPreferenceController::showWindow)
            .add("sortByAlphabet:", &QMPreferenceController::sortByAlphabet)
            .add("sortByCategory:", &QMPreferenceController::sortByCategory);
    return table;
}

bool QMPreferenceController::validate(platform::CommandItem &item) {
    return item.command == "showWindow:" || _window;
}

void QMPreferenceController::add(const QString &identifier, const QString &label, const QString &iconName,
                                 const Make &make) {
    const auto panel = std::make_shared<QPointer<QMBasicPrefsPanel>>();
    VLPreferencePane pane{.identifier = identifier,
                          .label = label,
                          .icon = platform::tintedIcon(":/icons/" + iconName + ".svg"),
                          .make = [=] { return *panel = make(); },
                          .category = tr("General"),
                          .title = tr("Preferences – %1").arg(label)};
    pane.didSelect = [=] {
        UserDefaults::standard().setValue(SelectedKey, identifier);
        (*panel)->didSelect();
    };
    pane.didUnselect = [=] { (*panel)->didUnselect(); };
    const auto place = std::ranges::find_if(_panes, [&](const VLPreferencePane &other) {
        return identifier.compare(other.identifier, Qt::CaseInsensitive) < 0;
    });
    _panes.insert(place, pane);
}

namespace {

/// Closes with Escape, unless a list or a field uses that key.
class Window : public VLPreferenceWindowController {
public:
    using VLPreferenceWindowController::VLPreferenceWindowController;

protected:
    void keyPressEvent(QKeyEvent *event) override {
        if (event->key() == Qt::Key_Escape)
            close();
        else
            VLPreferenceWindowController::keyPressEvent(event);
    }
};

} // namespace

static constexpr int Width = 620; ///< the width for which the panels are designed

/// Creates the window. It doesn't keep the program running after the last document has been closed.
void QMPreferenceController::makeWindow() {
    auto *window = new Window("QMPreferencePanel");
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->setAttribute(Qt::WA_QuitOnClose, false);
    window->resize(Width, 1);
    for (const VLPreferencePane &pane : _panes)
        window->addPane(pane);
    window->selectPane(UserDefaults::standard().string(SelectedKey));
    _window = window;
}

void QMPreferenceController::showWindow() {
    if (!_window || !_window->isVisible()) // a window that was closed just now will be deleted soon
        makeWindow();
    _window->show();
    _window->raise();
    _window->activateWindow();
}

void QMPreferenceController::sortByAlphabet() { _window->showAll(VLPreferenceWindowController::ByAlphabet); }

void QMPreferenceController::sortByCategory() { _window->showAll(VLPreferenceWindowController::ByCategory); }
