#include "app/joining/QMJoinFilesController.h"

#include "app/document/QMSoundDocument.h"
#include "app/joining/FileJoiner.h"
#include "app/joining/FileListView.h"
#include "app/shell/FileCommands.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/controls/Converters.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/Forms.h"

#include <QComboBox>
#include <QFileDialog>
#include <QPointer>
#include <QPushButton>

static constexpr int OfFirstFile = -1;

QVariant QMJoinFilesController::Settings::value(const QString &key) const {
    const QVariant chosen = DefaultsSettings::value(key);
    return chosen.isValid() ? chosen : OfFirstFile;
}

void QMJoinFilesController::Settings::setValue(const QString &key, const QVariant &value) {
    DefaultsSettings::setValue(key, value == OfFirstFile ? QVariant() : value);
}

void QMJoinFilesController::addConverter() {
    const auto shown = [](const QVariant &rate) {
        return rate == OfFirstFile ? tr("As the First File") : rate;
    };
    const auto entered = [](const QVariant &text) {
        return text.toString().isEmpty() || text == tr("As the First File") ? OfFirstFile
                                                                            : rateFromText(text);
    };
    platform::addConverter("QMJoinFilesRate",
                           {shown, entered, [] { return tr("Type a number such as 44100."); }});
}

void QMJoinFilesController::joinFiles() {
    static QPointer<QMJoinFilesController> shared;
    if (!shared)
        shared = new QMJoinFilesController;
    shared->show();
    shared->raise();
    shared->activateWindow();
}

static void fill(QComboBox *list, const QStringList &choice) {
    list->addItem(QMJoinFilesController::tr("As the First File"), OfFirstFile);
    for (int index = 0; index < choice.size(); ++index)
        list->addItem(choice[index], index);
}

QMJoinFilesController::QMJoinFilesController() {
    setAttribute(Qt::WA_DeleteOnClose);
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    auto *form = new QWidget;
    platform::loadForm("JoinFiles", form);
    setWindowTitle(form->windowTitle());
    setCentralWidget(form);
    fill(findChild<QComboBox *>("bytes"), {tr("8 bit"), tr("16 bit"), tr("24 bit"), tr("32 bit")});
    fill(findChild<QComboBox *>("channels"), {tr("Mono"), tr("Stereo")});
    auto *binder = new platform::Binder(form, &_settings);

    _files = findChild<FileListView *>();
    auto *join = findChild<QPushButton *>("join"), *remove = findChild<QPushButton *>("remove");
    const auto showState = [this, join, remove] {
        join->setEnabled(_files->count() > 0);
        remove->setEnabled(_files->selectionModel()->hasSelection());
    };
    connect(_files->model(), &QAbstractItemModel::rowsInserted, this, showState);
    connect(_files->model(), &QAbstractItemModel::rowsRemoved, this, showState);
    connect(_files, &QListWidget::itemSelectionChanged, this, showState);
    showState();
    connect(findChild<QPushButton *>("add"), &QPushButton::clicked, this, &QMJoinFilesController::addFiles);
    connect(remove, &QPushButton::clicked, _files, &FileListView::removeSelected);
    connect(join, &QPushButton::clicked, this, [this, binder] {
        if (binder->commit())
            QMJoinFilesController::join(_files->paths(), this);
    });
    resize(600, 420); // wide enough for all menus
}

void QMJoinFilesController::addFiles() {
    QFileDialog *dialog = soundsDialog(this, tr("Add Files"));
    connect(dialog, &QFileDialog::filesSelected, this, [this](QStringList paths) {
        paths.sort(Qt::CaseInsensitive);
        _files->insertFiles(_files->count(), paths);
    });
    dialog->open();
}

static void open(const JoinedFiles &joined) {
    const auto document =
        QMSoundDocument::documentFromTracks({QMTrack::trackForSound(QMSound::soundWithData(joined.data))}, {},
                                            {{key::BitDepth, joined.bits}}, joined.markers);
    if (!joined.leftOut.isEmpty())
        QMErrorPresenter::showMessage(QMJoinFilesController::tr("Some files are not in the joined sound."),
                                      joined.leftOut.join('\n'), document->window());
}

void QMJoinFilesController::join(const QStringList &paths, QMJoinFilesController *window) {
    const auto task = std::make_shared<QMTaskController>(window);
    task->setNotificationType(tr("Batch Processing"));
    task->startTaskWithName(tr("Join files"));
    if (window)
        window->centralWidget()->setEnabled(false); // prevents a second start
    platform::async([task, paths, wanted = JoinedQuality::chosen(), window = QPointer(window)] {
        const platform::Result<JoinedFiles> joined = ::joinFiles(paths, wanted, *task);
        task->stopTask();
        platform::inMainAsync([joined, window] {
            if (window)
                window->centralWidget()->setEnabled(true);
            if (!joined)
                return QMErrorPresenter::presentError(joined.error(), window);
            if (window)
                window->close();
            open(*joined);
        });
    });
}

#include "moc_QMJoinFilesController.cpp"
