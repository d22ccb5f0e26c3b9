#pragma once

#include "platform/desktop/Commands.h"
#include "platform/desktop/Settings.h"

#include <QPointer>
#include <QWidget>

class FullScreen;
class LiveInput;
class LiveView;

/// The window of a live instrument. Its form has a LiveView named "view" and a LiveInput named "input". There
/// is one window of each kind, which keeps its settings until the editor quits, and uses no processor time
/// while it is hidden.
class QMRealTimeController : public QWidget, public platform::CommandTarget {
    Q_OBJECT
public:
    /// Creates the window. The user defaults remember its place under `frameKey`.
    QMRealTimeController(const QString &form, const QString &frameKey, const QVariantMap &settings);

    void showWindow();
    LiveView &view() const { return *_view; }
    LiveInput &input() const { return *_input; }
    platform::DictionarySettings &settings() { return _settings; }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    /// Fills a list of the form with names and their numbers.
    void fillList(const QString &name, const QList<std::pair<QString, int>> &entries);

private:
    void goFullScreen();

    platform::DictionarySettings _settings;
    LiveView *_view;
    LiveInput *_input;
    QPointer<FullScreen> _fullScreen;
};
