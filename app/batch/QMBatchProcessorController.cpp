#include "app/batch/QMBatchProcessorController.h"

#include "app/batch/ActionListView.h"
#include "app/batch/QMBatchProcessorDocument.h"
#include "app/batch/QMProcessorField.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/dialogs/QMLocationController.h"
#include "framework/effects/QMBatchActionManager.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/desktop/Binder.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/Mnemonics.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>
#include <QMenu>
#include <QPointer>
#include <QPushButton>

using Format = std::shared_ptr<const QMSoundFormat>;

QMBatchProcessorController::QMBatchProcessorController(
    const std::shared_ptr<QMBatchProcessorDocument> &document) :
    _document(document) {
    QMVelmoraApplication::sharedInstance().mainMenu().showIn(menuBar());
    auto *form = new QWidget;
    platform::loadForm("BatchWindow", form);
    setCentralWidget(form);
    form->findChild<QMLocationController *>()->setOriginal();
    form->findChild<QComboBox *>("genre")->addItems(
        platform::UserDefaults::standard().value("QMGenreList").toStringList());
    _actions = form->findChild<ActionListView *>();
    _field = form->findChild<QMProcessorField *>();
    _binder = new platform::Binder(form, &document->settings());
    prepareActions();
    prepareFormats();

    connect(_field, &QMProcessorField::filesChosen, this, [this](const QStringList &paths) {
        if (_binder->commit())
            _document->processFiles(paths);
    });
    connect(document.get(), &Document::nameChanged, this, &QMBatchProcessorController::showTitle);
    connect(document.get(), &Document::editedChanged, this, &QMBatchProcessorController::showTitle);
    for (const auto signal : {&QMBatchProcessorDocument::changed, &QMBatchProcessorDocument::runningChanged})
        connect(document.get(), signal, this, &QMBatchProcessorController::showOutput);
    showTitle();
    showOutput();
    resize(670, 520);
}

/// Deletes the widgets first, because they use the document until they are deleted.
QMBatchProcessorController::~QMBatchProcessorController() { delete takeCentralWidget(); }

void QMBatchProcessorController::showTitle() {
    setWindowTitle(_document->windowTitle() + "[*]");
    setWindowModified(_document->isEdited());
}

void QMBatchProcessorController::commitEditing() { (void)_binder->commit(); }

const platform::CommandTable &QMBatchProcessorController::commands() const {
    static const platform::CommandTable none;
    return none;
}

platform::CommandTarget *QMBatchProcessorController::nextTarget() const { return _document.get(); }

// Actions

using Added = std::function<void(const std::shared_ptr<QMBatchAction> &)>;

static void fill(QMenu &menu, const std::vector<QMBatchActionManager::Action> &actions, const Added &added) {
    for (const QMBatchActionManager::Action &action : actions) {
        if (action.title.isEmpty()) {
            menu.addSeparator();
        } else if (action.fillSubMenu) {
            QMenu *inner = menu.addMenu(action.title);
            action.fillSubMenu(*inner);
            QObject::connect(inner, &QMenu::triggered, inner,
                             [make = action.make, added](QAction *choice) { added(make(choice->data())); });
        } else if (!action.subActions.empty()) {
            fill(*menu.addMenu(action.title), action.subActions, added);
        } else {
            menu.addAction(action.hasSettings ? action.title + "..." : action.title,
                           [make = action.make, added] { added(make({})); });
        }
    }
    platform::addMnemonics(menu);
}

void QMBatchProcessorController::prepareActions() {
    auto *menu = new QMenu(this);
    fill(*menu, QMBatchActionManager::sharedInstance().actions(),
         [this](const std::shared_ptr<QMBatchAction> &action) { add(action); });
    findChild<QPushButton *>("add")->setMenu(menu);
    _actions->insert(0, _document->processor().actions);
    _actions->clearSelection();

    connect(findChild<QPushButton *>("actionSettings"), &QPushButton::clicked, this,
            &QMBatchProcessorController::changeSettings);
    connect(_actions, &QListWidget::itemDoubleClicked, this, &QMBatchProcessorController::changeSettings);
    connect(findChild<QPushButton *>("remove"), &QPushButton::clicked, _actions,
            &ActionListView::removeSelected);
    connect(_actions, &QListWidget::itemSelectionChanged, this, &QMBatchProcessorController::showActions);
    connect(_actions, &ActionListView::changed, this, [this] {
        _document->setActions(_actions->actions());
        showActions();
    });
    showActions();
}

void QMBatchProcessorController::showActions() {
    findChild<QPushButton *>("actionSettings")->setEnabled(_actions->selectedWithSettings() != nullptr);
    findChild<QPushButton *>("remove")->setEnabled(_actions->selectionModel()->hasSelection());
}

/// Adds an action, and opens its settings at once. Changes take effect immediately.
void QMBatchProcessorController::add(const std::shared_ptr<QMBatchAction> &action) {
    if (!action)
        return;
    _actions->insert(_actions->count(), {action});
    changeSettings();
}

void QMBatchProcessorController::changeSettings() {
    if (const auto action = _actions->selectedWithSettings())
        action->doSettings(this, [this, list = QPointer(_actions)] {
            if (!list)
                return;
            list->showNames();
            _document->setActions(list->actions());
        });
}

// Output

void QMBatchProcessorController::prepareFormats() {
    auto *list = findChild<QComboBox *>("format");
    list->addItem(tr("Same as Original"), QVariant::fromValue(Format()));
    for (const Format &format : QMSoundFormatManager::sharedInstance().allWritableFormats())
        if (!format->localizedFormatName().isEmpty())
            list->addItem(format->localizedFormatName(), QVariant::fromValue(format));
    for (int index = 0; index < list->count(); ++index)
        if (list->itemData(index).value<Format>() == _document->processor().format)
            list->setCurrentIndex(index);
    connect(list, &QComboBox::activated, this,
            [this, list](int index) { _document->setFormat(list->itemData(index).value<Format>()); });
    connect(findChild<QPushButton *>("formatSettings"), &QPushButton::clicked, _document.get(),
            &QMBatchProcessorDocument::askForFormatSettings);
}

/// Returns a text about the originals. The user has to know this before dropping files, because that starts
/// the batch.
QString QMBatchProcessorController::textAboutOriginals() const {
    const QMBatchProcessor &processor = _document->processor();
    if (processor.deleteOriginal)
        return tr("Originals go to the trash");
    if (!processor.location.isEmpty())
        return tr("Originals stay as they are");
    if (processor.doChangeName)
        return tr("Originals stay. Those that keep their name are replaced and go to the trash");
    if (!processor.format)
        return tr("Originals are replaced and go to the trash");
    return tr("Originals stay, unless they are “%1” already: these are replaced and go to the trash")
        .arg(processor.format->localizedFormatName());
}

void QMBatchProcessorController::showOutput() {
    const Format &format = _document->processor().format;
    findChild<QPushButton *>("formatSettings")->setEnabled(format && format->properties().hasSettings);
    _field->setEnabled(!_document->isRunning());
    if (_document->isRunning())
        _field->setTexts({}, tr("Working...")); // the progress is shown beside this
    else
        _field->setTexts(tr("Drop files or folders here, or click"), textAboutOriginals());
}

#include "moc_QMBatchProcessorController.cpp"
