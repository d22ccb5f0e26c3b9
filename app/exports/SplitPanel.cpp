#include "app/exports/SplitPanel.h"

#include "app/exports/Segments.h"
#include "app/markers/MarkerEditing.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Forms.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>

SplitPanel::SplitPanel(const SoundContents &contents, const QMMarkerList::Markers &markers, QWidget *window) :
    QMSoundSaveController(contents, window), _markers(markers) {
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

    // The dialog itself changes its button with each letter, so this has to come later.
    for (const auto &changed : {connect(settings, &platform::Settings::changed, this,
                                        &SplitPanel::updateButton, Qt::QueuedConnection),
                                connect(findChild<QLineEdit *>("fileNameEdit"), &QLineEdit::textChanged, this,
                                        &SplitPanel::updateButton, Qt::QueuedConnection)})
        Q_ASSERT(changed);
}

void SplitPanel::updateButton() {
    QPushButton *button = findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Save);
    button->setText(tr("&Split")); // also where the name is that of a folder, which others would open
    if (Splitting::chosen().segmentsOf(_markers, std::numeric_limits<int64_t>::max()).empty())
        button->setEnabled(false);
}

void SplitPanel::accept() {
    const QString path = folder();
    const QFileInfo place(path);
    if (!place.exists() || (place.isDir() && QDir(path).isEmpty()))
        return QDialog::accept();
    const auto answered = [panel = QPointer(this)](QMErrorPresenter::Answer answer) {
        if (panel && answer == QMErrorPresenter::First)
            panel->QDialog::accept();
    };
    QMErrorPresenter::showInfo(
        {.message = tr("Replace '%1' by the new folder?").arg(place.fileName()),
         .description = place.isDir() ? tr("The old folder goes to the trash, with all that is in it.")
                                      : tr("The old file goes to the trash."),
         .buttons = {tr("Replace"), tr("Cancel")}},
        this, answered);
}
