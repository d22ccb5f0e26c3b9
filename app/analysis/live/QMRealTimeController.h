#pragma once

#include "platform/desktop/Commands.h"
#include "platform/desktop/Settings.h"

#include <QPointer>
#include <QWidget>

class FullScreen;
class LiveInput;
class LiveView;

/// The window of a live instrument: a form with a LiveView, "view", and a LiveInput, "input". There is one of
/// each kind, which keeps its settings until the editor quits, and costs nothing while it is hidden.
class QMRealTimeController : public QWidget, public platform::CommandTarget {
    Q_OBJECT
public:
    /// The window comes back where it was, which the user defaults hold under that key.
    QMRealTimeController(const QString &form, const QString &frameKey, const QVariantMap &settings);

    void showWindow();
    LiveView &view() const { return *_view; }
    LiveInput &input() const { return *_input; }
    platform::DictionarySettings &settings() { return _settings; }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    /// Numbers with what they are called, for a list in the form.
    void fillList(const QString &name, const QList<std::pair<QString, int>> &entries);

private:
    void goFullScreen();

    platform::DictionarySettings _settings;
    LiveView *_view;
    LiveInput *_input;
    QPointer<FullScreen> _fullScreen;
};
