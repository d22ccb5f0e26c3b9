#pragma once

#include "platform/desktop/Commands.h"

#include <QPointer>
#include <QVariantAnimation>
#include <QWidget>
#include <vector>

class QShortcut;

/// Shows a panel at the top of a window and blocks the rest of it, as a sheet does: only commands of the
/// application can be given. But the window can still be scrolled, moved and resized, the panel moves along
/// with it, and other windows stay usable.
class QMDocumentModalSession : public QWidget, public platform::CommandTarget {
public:
    /// Takes over the panel, and slides it in. The window is dimmed by so much of black.
    QMDocumentModalSession(QWidget &window, QWidget *panel, double dimming = 0.2);

    /// Slides the panel out and lets it go, with this. The window can be used at once.
    void finish();

    const platform::CommandTable &commands() const override;
    platform::CommandTarget *nextTarget() const override;

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *window, QEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void turnOffShortcuts();
    void turnOnShortcuts();
    void keepFocus(const QWidget *now);
    void slide(bool in);
    void place();
    bool passOn(QEvent &event);

    QWidget *const _panel;
    const double _dimming;
    QPointer<QWidget> _lastFocus;
    std::vector<QPointer<QShortcut>> _shortcuts; ///< of the window, which are off
    bool _isFinished = false;
    double _shown = 0; ///< 0 to 1
    QVariantAnimation _sliding;
};
