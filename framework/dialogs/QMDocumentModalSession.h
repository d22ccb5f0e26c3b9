#pragma once

#include "platform/desktop/Commands.h"

#include <QPointer>
#include <QVariantAnimation>
#include <QWidget>
#include <vector>

class QShortcut;

/// Shows a panel at the top of a window and blocks the rest of the window, as a sheet does: only commands of
/// the application are available. Unlike with a sheet, the window can still be scrolled, moved and resized,
/// and the panel moves along with it. Other windows stay usable.
class QMDocumentModalSession : public QWidget, public platform::CommandTarget {
public:
    /// Becomes the parent of the panel, and slides it in. Dimming is the opacity of the black over the
    /// window, from 0 to 1.
    QMDocumentModalSession(QWidget &window, QWidget *panel, double dimming = 0.2);

    /// Slides the panel out, and deletes it together with this object. The window can be used at once.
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
    std::vector<QPointer<QShortcut>> _shortcuts; ///< those of the window that are turned off
    bool _isFinished = false;
    double _shown = 0; ///< the part of the panel that has slid in, from 0 to 1
    QVariantAnimation _sliding;
};
