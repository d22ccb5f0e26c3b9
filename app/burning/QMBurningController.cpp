#include "app/burning/QMBurningController.h"

#include "app/markers/MarkerEditing.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QPointer>
#include <QPushButton>

static const char *const Settings = "QMBurningPrefs";

QVariantMap QMBurningController::settingsFor(const QMSoundDocument &document) {
    QVariantMap settings = {{"allmarkers", true}, {"startColor", 0}, {"endColor", 0},     {"gaps", 2.0},
                            {"marker", 0},        {"hasmcn", false}, {"hascdtext", false}};
    settings.insert(platform::UserDefaults::standard().value(Settings).toMap());
    const QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
    const QVariantMap &metadata = document.metadata();
    const QString album = metadata[key::Album].toString(), title = metadata[key::Title].toString();
    settings["title"] = !album.isEmpty()   ? album
                        : !title.isEmpty() ? title
                                           : formats.withoutExtension(document.displayName());
    if (const QString artist = metadata[key::Artist].toString(); !artist.isEmpty())
        settings["performer"] = artist;
    return settings;
}

QMBurningController::QMBurningController(const QMSoundDocument &document) :
    QMSettingsDialog("Burning", {}, settingsFor(document)), _contents(document.contents()) {
    for (const char *name : {"startColor", "endColor"})
        addMarkerColors(form()->findChild<QComboBox *>(name));
    findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->setText(tr("&Burn"));
    showRecorders({}, tr("Looking for disc recorders..."));
    platform::async([self = QPointer(this)] {
        const std::vector<DiscRecorder> recorders = DiscRecorder::all();
        platform::inMainAsync([=] {
            if (self)
                self->showRecorders(recorders, tr("No disc recorder found"));
        });
    });
}

void QMBurningController::showRecorders(const std::vector<DiscRecorder> &recorders, const QString &ifNone) {
    _recorders = recorders;
    auto *list = form()->findChild<QComboBox *>("recorders");
    list->clear();
    for (const DiscRecorder &recorder : recorders)
        list->addItem(recorder.name);
    if (recorders.empty())
        list->addItem(ifNone);
    list->setEnabled(!recorders.empty());
    findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->setEnabled(!recorders.empty());
}

const DiscRecorder *QMBurningController::recorder() const {
    const int index = form()->findChild<QComboBox *>("recorders")->currentIndex();
    return _recorders.empty() ? nullptr : &_recorders[size_t(index)];
}

bool QMBurningController::validateDialog() {
    if (!QMSettingsDialog::validateDialog())
        return false;
    const QString problem = DiscLayout::of(_contents, settings()).problem();
    if (!problem.isEmpty())
        QMErrorPresenter::showMessage(problem, {}, this);
    else
        platform::UserDefaults::standard().setValue(Settings, settings());
    return problem.isEmpty();
}

#include "moc_QMBurningController.cpp"
