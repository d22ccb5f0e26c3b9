/*
 * Connects the settings of equalizer dialogs with a drawn curve and an audible preview.
 * updateSettings redraws the curve and then gives the new response to _effect, the source that
 * preview() returns. Subclasses supply curve() in decibels for the view and response() for the
 * filter, both made from the same kind of preset and the same settings, so that what is seen
 * matches what is heard.
 */
#include "app/equalizers/QMFilterController.h"

#include "app/equalizers/CLPPreset.h"

#include <QPushButton>
#include <cmath>

// --- All curves

QMCurveController::QMCurveController(const QString &form, const QString &settingsName,
                                     const QVariantMap &defaults) :
    QMEffectController(form, settingsName, defaults),
    _view(this->form()->findChild<QMCurveView *>("curve")) {}

void QMCurveController::setTrack(const std::shared_ptr<QMTrack> &track) {
    QMEffectController::setTrack(track);
    // Half the rate is the highest frequency that the sound can contain.
    _view->setEnd(rate() / 2);
}

void QMCurveController::showBands(const QMBands &bands) {
    std::vector<double> frequencies;
    for (int i = 0; i < bands.count; i++)
        frequencies.push_back(bands.frequency(i));
    // If `fact` is 4, this is 2, and bands from 100 to 1600 Hz get a view from 50 to 3200 Hz.
    // There must be at least one band for front() and back().
    const double half = std::sqrt(bands.fact); // centres each band in its column
    _view->setFrequencies(frequencies.front() / half, frequencies.back() * half);
    _view->setPoints(frequencies);
    // bandFor is called when a point moves, not while the constructor runs, so overrides in
    // subclasses take effect.
    connect(_view, &QMCurveView::pointMoved, this, [this](int band, double decibels) {
        shownSettings()->setValue(QMBands::key(band), bandFor(decibels));
    });
    connect(_view, &QMCurveView::pointReset, this,
            [this](int band) { shownSettings()->setValue(QMBands::key(band), 0.0); });
    // Copies the bands, as the reference may not outlive this call. Only the keys in flat() are
    // replaced; other settings stay.
    connect(form()->findChild<QPushButton *>("makeFlat"), &QPushButton::clicked, this, [this, bands] {
        QVariantMap flat = settings();
        flat.insert(bands.flat());
        doSetSettings(flat);
    });
}

void QMFilterController::updateSettings() {
    QMCurveController::updateSettings();
    _effect->setSettings(response());
}

// --- Equalizers

static QString sized(const char *name, const QMBands &bands) { return QString(name).arg(bands.count); }

// QMEqualizerAction uses these defaults as well, so the action and its dialog agree on the keys.
QVariantMap QMEqualizerController::defaults(const QMBands &bands) {
    QVariantMap defaults = bands.flat();
    defaults["preamp"] = 0.0;
    return defaults;
}

QMEqualizerController::QMEqualizerController(const QMBands &bands) :
    QMFilterController(sized("%1BandEqualizer", bands), sized("QMEqualizerSettings%1", bands),
                       defaults(bands)),
    _bands(bands) {
    showBands(bands);
}

QMCurveView::Curve QMEqualizerController::curve() const {
    // The returned function shares ownership of the preset, so it stays usable after this call and
    // keeps the settings of this moment.
    const auto preset = std::make_shared<const CEquPreset>(_bands, settings());
    return [preset](double frequency) { return preset->GetFactorDB(frequency); };
}

QMResponse QMEqualizerController::response() const {
    return CEquPreset(_bands, settings()).CreateFilter(rate());
}

// --- Records

const QVariantMap QMLPController::defaults = {
    {"lobass", 20.0}, {"bass", 2000.0}, {"high", 20000.0}, {"riaa", true}};

QMLPController::QMLPController() : QMFilterController("LPEqualizer", "QMLPSettings", defaults) {}

QMCurveView::Curve QMLPController::curve() const {
    const auto preset = std::make_shared<const CLPPreset>(settings());
    // Curve() returns a factor, while the view needs decibels: 2 becomes about 6, and 1 becomes 0.
    return [preset](double frequency) { return 20 * std::log10(preset->Curve(frequency)); };
}

QMResponse QMLPController::response() const { return CLPPreset(settings()).CreateFilter(rate()); }
