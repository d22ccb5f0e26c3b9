#pragma once

#include "app/display/QMScrollableController.h"

#include <memory>

class ArrangedToolBar;
class QMSpectrumDocument;
class SpectrumPlot;

/// The window of a spectrum. At first it shows the whole spectrum.
class QMSpectrumController : public QMScrollableController {
    Q_OBJECT
public:
    explicit QMSpectrumController(const std::shared_ptr<QMSpectrumDocument> &document);
    ~QMSpectrumController() override;

    const SpectrumPlot &plot() const { return *_plot; }

    // A spectrum has neither a selection nor markers:
    void moveToSelection() override {}
    void editMarker(const QMMarker &) override {}

    const platform::CommandTable &commands() const override;
    platform::CommandTarget *nextTarget() const override;

protected:
    double levelFor(double zoom) const override;
    double anchor() const override;
    bool wheelZooms() const override;

private:
    void printDocument();
    void settings();
    void arrangeToolBar();
    QWidget *makeReadOut();

    const std::shared_ptr<QMSpectrumDocument> _document;
    SpectrumPlot *_plot;
    ArrangedToolBar *_toolBar;
};
