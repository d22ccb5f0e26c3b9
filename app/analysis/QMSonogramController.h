#pragma once

#include "app/analysis/SonogramColorTools.h"
#include "app/analysis/SonogramPaper.h"
#include "app/display/QMStandardSoundWindowController.h"

class ArrangedToolBar;
class QMScaleView;
class QMScrollView;
class QMSonogramDocument;
class QMSoundView;
class SonogramPlot;

/// The window of a sonogram. The time ruler and the waveform are above the sonogram, which has a scale of
/// frequencies.
class QMSonogramController : public QMStandardSoundWindowController {
    Q_OBJECT
public:
    explicit QMSonogramController(const std::shared_ptr<QMSonogramDocument> &document);
    ~QMSonogramController() override;

    const SonogramPlot &plot() const { return *_plot; }
    SonogramPaper paper() const; ///< the visible part, for printing and export

    /// Returns the state of the window for files: "zoom", "offset" and "frame".
    QVariantMap state() const;
    void restore(const QVariantMap &state);

    // A sonogram has neither a selection nor markers:
    void moveToSelection() override {}
    void editMarker(const QMMarker &) override {}

    const platform::CommandTable &commands() const override;
    platform::CommandTarget *nextTarget() const override;

protected:
    double levelFor(double zoom) const override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void buildViews();
    void connectViews();
    QWidget *makeEdge();
    ArrangedToolBar *makeToolBar();

    void showTitle();
    void showLook();
    void fitViews();
    void withPaper(const std::function<void(const SonogramPaper &)> &use);

    void printDocument();
    void copyPicture();
    void askForSettings();
    void arrangeToolBar();

    const std::shared_ptr<QMSonogramDocument> _document;
    QWidget *_above; ///< the widgets above the sonogram
    QMScaleView *_scaleView;
    QMSoundView *_soundView;
    QMScrollView *_scrollView;
    SonogramPlot *_plot;
    SonogramColorTools _colorTools;
    ArrangedToolBar *_toolBar;
};
