#include "app/markers/QMMarkerCommands.h"

#include "app/document/QMSoundDocument.h"
#include "app/markers/CueSheet.h"
#include "app/markers/MarkerEditing.h"
#include "app/shell/RecentFiles.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/SampleSearch.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMProcessing.h"
#include "platform/desktop/FileDialogs.h"
#include "platform/system/Files.h"

#include <QComboBox>
#include <algorithm>
#include <cmath>

using Markers = QMMarkerList::Markers;

static constexpr int64_t LeastDistance = 200; ///< in frames
/// Asks before adding more markers than this, because that is probably a mistake.
static constexpr int64_t Many = 10'000;
static constexpr int64_t Most = 100'000; ///< the greatest number that remains fast to work with

const platform::CommandTable &QMMarkerCommands::commands() const {
    using Self = QMMarkerCommands;
    static const auto table = platform::CommandTable()
                                  .add("generateMarkers:", &Self::generateMarkers)
                                  .add("modifyMarkers:", &Self::modifyMarkers)
                                  .add("clearMarkersInSelection:", &Self::clearMarkersInSelection)
                                  .add("clearAllMarkers:", &Self::clearAllMarkers)
                                  .add("importMarkers:", &Self::importMarkers)
                                  .add("exportMarkers:", &Self::exportMarkers);
    return table;
}

bool QMMarkerCommands::validate(platform::CommandItem &item) {
    if (item.command == "importMarkers:")
        return true;
    if (item.command == "generateMarkers:")
        return _document.length() > 0;
    if (item.command == "modifyMarkers:")
        return !markersToModify().empty();
    return !(item.command == "clearMarkersInSelection:" ? markersInSelection()
                                                        : _document.markers()->markers())
                .empty();
}

namespace {

/// A dialog about markers. It shows a message if its settings are wrong, and then stays open.
class MarkerDialog : public QMSettingsDialog {
public:
    using Check = std::function<QString(const QVariantMap &settings)>;
    MarkerDialog(const QString &form, const QString &settingsName, const QVariantMap &defaults,
                 const Check &problem) :
        QMSettingsDialog(form, settingsName, defaults), _problem(problem) {
        addMarkerColors(this->form()->findChild<QComboBox *>("color"));
    }

protected:
    bool validateDialog() override {
        if (!QMSettingsDialog::validateDialog())
            return false;
        const QString problem = _problem(settings());
        if (!problem.isEmpty())
            QMErrorPresenter::showMessage(problem, {}, this);
        return problem.isEmpty();
    }

private:
    const Check _problem;
};

} // namespace

// Generating

static QString tooManyText(int64_t count) {
    return QMMarkerCommands::tr("These would be %L1 markers, and at most %L2 can be added at once.")
        .arg(count)
        .arg(Most);
}

/// Adds markers with the dialog's colour and names from its template. Asks first if there are very many.
static void addMarkers(QMSoundDocument &document, const std::vector<int64_t> &positions,
                       const QVariantMap &settings) {
    const auto add = [=, markerList = document.markers()] {
        MarkerNames names(settings["markerName"].toString());
        Markers markers;
        markers.reserve(positions.size());
        for (const int64_t position : positions)
            markers.push_back({names.next(), position, settings["colorIndex"].toInt()});
        markerList->addMarkers(markers);
    };
    const auto count = int64_t(positions.size());
    if (count <= Many)
        return add();
    if (count > Most)
        return QMErrorPresenter::showMessage(
            QMMarkerCommands::tr("There are too many silences."),
            QMMarkerCommands::tr("Look for longer ones, or for a lower level."), document.window());
    QMErrorPresenter::showInfo(
        {.message = QMMarkerCommands::tr("Do you want to add %L1 markers?").arg(count),
         .buttons = {QMMarkerCommands::tr("Add Markers"), QMMarkerCommands::tr("Cancel")},
         .icon = QMessageBox::Question},
        document.window(), [add](QMErrorPresenter::Answer answer) {
            if (answer == QMErrorPresenter::First)
                add();
        });
}

static int64_t frames(const QVariantMap &settings, const char *key) {
    return std::max<int64_t>(0, settings[key].toLongLong());
}

/// Returns the number of markers with equal distances that the dialog's settings describe.
static int64_t equalMarks(const QVariantMap &settings, int64_t length) {
    const int64_t room = std::max<int64_t>(0, length - frames(settings, "firstMarker"));
    const int64_t distance = frames(settings, "intervalMarkers");
    return room / distance + (room % distance > 0);
}

static void generateEqualMarks(QMSoundDocument &document, const QVariantMap &settings) {
    std::vector<int64_t> positions(size_t(equalMarks(settings, document.length())));
    for (size_t i = 0; i < positions.size(); ++i)
        positions[i] = frames(settings, "firstMarker") + int64_t(i) * frames(settings, "intervalMarkers");
    addMarkers(document, positions, settings);
}

/// Adds markers at silences. The track can't be edited meanwhile, since the silences would move.
static void seekForSilences(QMSoundDocument &document, const QVariantMap &settings) {
    const Silence wanted = {float(std::pow(10, settings["silenceLevel"].toDouble() / 20)),
                            frames(settings, "minimalLength")};
    const auto seek = [=, &document](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
        std::vector<int64_t> silences = findSilences(track->sound()->data(), range, wanted, Most, task);
        if (task.cancelled())
            return;
        if (silences.empty())
            return QMErrorPresenter::showMessage(
                QMMarkerCommands::tr("There is no such silence."),
                QMMarkerCommands::tr("Look for shorter ones, or for a higher level."));
        platform::inMain([&] {
            for (int64_t &silence : silences)
                silence += track->offset();
            addMarkers(document, silences, settings);
        });
    };
    document.editInBackground(document.currentTrack(), QMMarkerCommands::tr("Generate markers"), seek);
}

void QMMarkerCommands::generateMarkers() {
    const double rate = _document.rate();
    const QVariantMap defaults = {{"markerName", tr("Song 01")},
                                  {"colorIndex", 0},
                                  {"equallySpaced", false},
                                  {"firstMarker", 0LL},
                                  {"intervalMarkers", qint64(60 * rate)},
                                  {"minimalLength", qint64(rate)},
                                  {"silenceLevel", -20.0F}};
    const auto problem = [length = _document.length()](const QVariantMap &settings) {
        if (!settings["equallySpaced"].toBool())
            return QString();
        if (frames(settings, "intervalMarkers") < LeastDistance)
            return tr("The markers would lie too close together.");
        const int64_t count = equalMarks(settings, length);
        return count > Most ? tooManyText(count) : QString();
    };
    auto *dialog = new MarkerDialog("GenerateMarkers", "QMGenerateMarkers", defaults, problem);
    _document.ask(dialog, [](QMSoundDocument &document, const QVariantMap &settings) {
        (settings["equallySpaced"].toBool() ? generateEqualMarks : seekForSilences)(document, settings);
    });
}

// Modifying

/// Returns the distance in frames between the lines of the grid that the dialog's settings describe.
static double gridStep(const QVariantMap &settings, double rate) {
    enum Type { Seconds = 1, PerSecond = 2 };
    const double frequency = settings["markerFrequency"].toDouble();
    const int type = settings["markerFrequencyType"].toInt();
    if (type == Seconds)
        return frequency * rate;
    return type == PerSecond && frequency != 0 ? rate / frequency : frequency;
}

/// Returns the nearest line of the grid within the sound.
static int64_t snapped(int64_t position, double step, int64_t length) {
    const double last = std::floor(double(length) / step);
    const double line = std::clamp(std::floor(double(position) / step + 0.5), 0.0, last);
    return std::llround(line * step);
}

static void changeMarkers(QMSoundDocument &document, const Markers &markers, const QVariantMap &settings) {
    const double step = gridStep(settings, document.rate());
    MarkerNames names(settings["markerName"].toString());
    Markers changed = markers;
    for (QMMarker &marker : changed) {
        if (settings["changeName"].toBool())
            marker.name = names.next();
        if (settings["changeColor"].toBool())
            marker.colorIndex = settings["colorIndex"].toInt();
        if (settings["changeLocation"].toBool())
            marker.position = snapped(marker.position, step, document.length());
    }
    document.markers()->replaceMarkers(markers, changed);
}

Markers QMMarkerCommands::markersInSelection() const {
    const auto track = _document.currentTrack();
    const QMSoundSelection range = track ? track->sound()->safeSelection() : QMSoundSelection();
    return range.isEmpty() ? Markers() : _document.markers()->markersFrom(range.start(), range.end());
}

/// Returns the markers in the selection, or all markers if nothing is selected.
Markers QMMarkerCommands::markersToModify() const {
    const auto track = _document.currentTrack();
    const bool hasSelection = track && !track->sound()->selection().isEmpty();
    return hasSelection ? markersInSelection() : _document.markers()->markers();
}

void QMMarkerCommands::modifyMarkers() {
    const QVariantMap defaults = {{"changeName", false},     {"markerName", tr("Song 01")},
                                  {"changeColor", false},    {"colorIndex", 0},
                                  {"changeLocation", false}, {"markerFrequency", 1.0},
                                  {"markerFrequencyType", 1}};
    const auto problem = [rate = _document.rate()](const QVariantMap &settings) {
        return settings["changeLocation"].toBool() && gridStep(settings, rate) < 1
                   ? tr("The lines of the grid have to be at least one sample apart.")
                   : QString();
    };
    auto *dialog = new MarkerDialog("ModifyMarkers", "QMModifyMarkers", defaults, problem);
    _document.ask(dialog, [this](QMSoundDocument &document, const QVariantMap &settings) {
        changeMarkers(document, markersToModify(), settings);
    });
}

void QMMarkerCommands::clearMarkersInSelection() { _document.markers()->removeMarkers(markersInSelection()); }

void QMMarkerCommands::clearAllMarkers() { _document.markers()->replaceMarkersWith({}); }

// Cue sheets

void QMMarkerCommands::importMarkersFrom(const QString &path) const {
    const auto content = platform::readFile(path); // a file that can't be read has no markers
    const auto markers = CueSheet::markersIn(content.value_or(QByteArray()), _document.rate());
    if (markers.empty())
        return QMErrorPresenter::showMessage(tr("No marker was found!"),
                                             tr("Make sure that the file is a valid CUE file"),
                                             _document.window());
    _document.markers()->addMarkers(markers);
}

void QMMarkerCommands::exportMarkersTo(const QString &path) const {
    const QVariantMap &metadata = _document.metadata();
    const auto &format = _document.format();
    QString title = _document.displayName();
    for (const char *key : {key::AlbumTitle, key::Album})
        if (const QString album = metadata.value(key).toString(); !album.isEmpty())
            title = album;
    const CueSheet sheet{title, _document.displayName(),
                         CueSheet::typeOfExtension(format ? format->defaultExtension() : QString()),
                         metadata.value(key::Artist).toString()};
    const auto written =
        platform::writeFile(path, sheet.text(_document.markers()->markers(), _document.rate()));
    if (!written)
        QMErrorPresenter::showMessage(tr("Exporting the markers failed!"), written.error().text,
                                      _document.window());
}

static QFileDialog *filePanel(const QMSoundDocument &document, const QString &title) {
    auto *panel = new platform::FilePanel(document.window(), title, recentFolder());
    panel->setAttribute(Qt::WA_DeleteOnClose);
    panel->setOption(QFileDialog::HideNameFilterDetails);
    return panel;
}

void QMMarkerCommands::importMarkers() {
    auto *panel = filePanel(_document, tr("Import Markers"));
    panel->setFileMode(QFileDialog::ExistingFile);
    panel->setNameFilters({tr("Cue Sheets") + " (*.cue *.CUE *.txt)", tr("All Files") + " (*)"});
    QObject::connect(panel, &QFileDialog::fileSelected, &_document,
                     [this](const QString &path) { importMarkersFrom(path); });
    panel->open();
}

void QMMarkerCommands::exportMarkers() {
    auto *panel = filePanel(_document, tr("Export Markers"));
    panel->setAcceptMode(QFileDialog::AcceptSave);
    panel->setNameFilters({tr("Cue Sheets") + " (*.cue)"});
    panel->setDefaultSuffix("cue");
    const QString name = platform::fileNameFor(_document.displayName(), panel->directory().path());
    panel->selectFile(QMSoundFormatManager::sharedInstance().withoutExtension(name) + " (" + tr("Markers") +
                      ").cue");
    QObject::connect(panel, &QFileDialog::fileSelected, &_document,
                     [this](const QString &path) { exportMarkersTo(path); });
    panel->open();
}
