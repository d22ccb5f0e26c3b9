#pragma once

#include "framework/dialogs/VLPreferenceWindowController.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QPointer>

class QMBasicPrefsPanel;

/// The window with the preferences. It has the panels of this folder, and those that features add while they
/// are loaded. It opens with the panel that was visible last.
class QMPreferenceController : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMPreferenceController)
public:
    static QMPreferenceController &sharedInstance();

    /// Adds a panel. The window sorts them by their identifiers. The icon is one of those in resources/icons.
    template <class Panel>
    void addPanel(const QString &identifier, const QString &label, const QString &iconName) {
        add(identifier, label, iconName, [] { return new Panel; });
    }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    QMPreferenceController();

    using Make = std::function<QMBasicPrefsPanel *()>;
    void add(const QString &identifier, const QString &label, const QString &iconName, const Make &make);
    void makeWindow();
    void showWindow();
    void sortByAlphabet();
    void sortByCategory();

    std::vector<VLPreferencePane> _panes;
    QPointer<VLPreferenceWindowController> _window;
};
