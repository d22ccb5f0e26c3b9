#pragma once

#include "app/analysis/SonogramColorTools.h"
#include "app/analysis/SonogramParameters.h"
#include "platform/desktop/Commands.h"

#include <QMainWindow>

class LiveInput;
class QMWaterfallView;
class SonogramPlot;

/// The settings of the waterfall: those of a sonogram, and "speed" in columns per second.
class WaterfallParameters : public SonogramParameters {
public:
    WaterfallParameters() : SonogramParameters("QMWaterfall") {}
    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;
};

/// The window of the waterfall, which shows the frequencies of a live input in the last minutes.
class QMWaterfallController : public QMainWindow, public platform::CommandTarget {
    Q_OBJECT
public:
    QMWaterfallController();
    ~QMWaterfallController() override;

    void showWindow();
    QMWaterfallView &view() const { return *_view; }

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    bool focusNextPrevChild(bool next) override;

private:
    void buildViews();
    void showLook();
    void askForSettings();
    void arrangeToolBar() { _toolBar->arrange(); }
    void goFullScreen() { setWindowState(windowState() ^ Qt::WindowFullScreen); }

    WaterfallParameters _parameters;
    SonogramColorTools _colorTools;
    ArrangedToolBar *_toolBar;
    QMWaterfallView *_view;
    SonogramPlot *_plot;
    LiveInput *_input;
};
