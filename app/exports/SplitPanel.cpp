#include "app/exports/SplitPanel.h"

#include "app/exports/Segments.h"
#include "app/markers/MarkerEditing.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/Timeline.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Forms.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <algorithm>

SplitPanel::SplitPanel(const SoundContents &contents, const QMMarkerList::Markers &markers, QWidget *window) :
    QMSoundSaveController(contents, window),
    _markers(markers),
    _length(timelineLength(contents.tracks)),
    _rate(contents.tracks.empty() ? 0 : contents.tracks.front()->sound()->quality().rate()),
    _tempo(contents.metadata[key::Beats].toDouble()) {
    setWindowTitle(tr("Split According to Markers"));
    setLabelText(FileName, tr("Split &to:"));
    setLabelText(Accept, tr("&Split"));
    addOptions();
}

void SplitPanel::addOptions() {
    auto *options = new QWidget(this);
    platform::loadForm("SplitSound", options);
    options->layout()->setContentsMargins({});
    for (const char *name : {"startColor", "endColor"})
        addMarkerColors(options->findChild<QComboBox *>(name));
    auto *settings = new platform::DefaultsSettings(this);
    new platform::Binder(options, settings);
    auto *rows = qobject_cast<QGridLayout *>(layout());
    rows->addWidget(options, rows->rowCount(), 1);
    _rest = new QLabel(this);
    _rest->setWordWrap(true);
    _rest->hide();
    rows->addWidget(_rest, rows->rowCount(), 1);

    // Updates the button later than the dialog itself, which changes it with each typed letter.
    for (const auto &changed : {connect(settings, &platform::Settings::changed, this,
                                        &SplitPanel::updateButton, Qt::QueuedConnection),
                                connect(findChild<QLineEdit *>("fileNameEdit"), &QLineEdit::textChanged, this,
                                        &SplitPanel::updateButton, Qt::QueuedConnection)})
        Q_ASSERT(changed);
}

void SplitPanel::updateButton() {
    QPushButton *button = findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Save);
    // Shown even if the name is that of a folder, for which the dialog would show "Open".
    button->setText(tr("&Split"));
    const std::vector<Segment> segments = Splitting::chosen().segmentsOf(_markers, _length);
    if (segments.empty())
        button->setEnabled(false);
    showRest(segments);
}

/// Shows how much sound won't be in any file. Somebody who deletes the original would lose it.
void SplitPanel::showRest(const std::vector<Segment> &segments) {
    int64_t left = _length, end = 0;
    for (const Segment &segment : segments) {
        left -= std::max<int64_t>(segment.end - std::max(segment.start, end), 0);
        end = std::max(end, segment.end);
    }
    _rest->setVisible(left > 0 && !segments.empty());
    _rest->setText(tr("%1 of the sound lie outside the markers, and will be in no file.")
                       .arg(QMSoundUnitManager::stringForLength(left, _rate, _tempo)));
}

void SplitPanel::accept() {
    askAboutLosses([this] { askToReplace(); });
}

void SplitPanel::askToReplace() {
    const QString path = folder();
    const QFileInfo place(path);
    if (!place.exists() || (place.isDir() && QDir(path).isEmpty()))
        return QDialog::accept();
    const auto answered = [panel = QPointer(this)](QMErrorPresenter::Answer answer) {
        if (panel && answer == QMErrorPresenter::Second)
            panel->QDialog::accept();
    };
    QMErrorPresenter::showInfo(
        {.message = tr("Replace '%1' by the new folder?").arg(place.fileName()),
         .description = place.isDir() ? tr("The old folder goes to the trash, with all that is in it.")
                                      : tr("The old file goes to the trash."),
         .buttons = {tr("Cancel"), tr("Replace")},
         .escape = QMErrorPresenter::First},
        this, answered);
}
