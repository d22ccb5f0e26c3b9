/*
 * Measures the loudness of the selected samples in the background and shows it in a table with one
 * column per selected channel. The sheet keeps its own copies of the sound data and the selection,
 * so a later measurement covers the same samples as the first. A new window length in the form
 * goes through follow() to the user defaults and then to measure(), whose result ends in show().
 * _task is the newest measurement, and results of older ones are dropped.
 */
#include "app/analysis/QMStatisticsController.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/analysis/InBackground.h"
#include "app/document/QMSoundDocument.h"
#include "framework/controls/QMTableView.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QProgressBar>
#include <QPushButton>
#include <QStandardItemModel>
#include <algorithm>

using platform::UserDefaults;

static constexpr auto WindowKey = "QMRmsWindowSize"; ///< in milliseconds

// Keeps the window between 1 ms and 10 s, whatever the defaults contain: 0 counts as 1, and 20000
// as 10000.
static qint64 storedWindow() {
    return std::clamp<qint64>(UserDefaults::standard().integer(WindowKey), 1, 10000);
}

/// Returns half of the window's length in frames.
static int64_t halfWindow(const QMSoundData &data, qint64 milliseconds) {
    // Dividing by 2000 turns milliseconds into seconds and halves them: 50 ms at 44100 Hz give
    // 1102.5, cut to 1102 frames.
    return int64_t(data.quality().rate() * double(milliseconds) / 2000);
}

void QMStatisticsController::showStatistics(QMSoundDocument &document) {
    const auto sound = document.currentTrack()->sound();
    const QMSoundData data = sound->data();
    const QMSoundSelection selection = sound->selection();
    inBackground<Found>(
        document.window(), tr("Analyze sound"),
        [=](QMProcessing &task) {
            return statisticsOf(data, selection, halfWindow(data, storedWindow()), task);
        },
        [=](QWidget *window, const Found &found) {
            (new QMStatisticsController(data, selection, found))->runModalWithParent(window);
        });
}

QMStatisticsController::QMStatisticsController(const QMSoundData &data, const QMSoundSelection &selection,
                                               const Found &found) :
    QMGenericModalController("SoundStatistics"),
    _data(data),
    _selection(selection),
    _table(findChild<QMTableView *>("table")) {
    // modelOf() casts to this type without a check, so the table must not get another kind of
    // model.
    _table->setModel(new QStandardItemModel(_table));
    _table->setFocusPolicy(Qt::TabFocus); // if the text field had the focus, Ctrl+C would copy its text
    _table->verticalHeader()->hide();
    _table->verticalHeader()->setDefaultSectionSize(_table->fontMetrics().height() + 8);
    _table->horizontalHeader()->setHighlightSections(false);
    findChild<QProgressBar *>("indicator")->hide();
    connect(findChild<QPushButton *>("copy"), &QPushButton::clicked, this, &QMStatisticsController::copy);
    _table->installEventFilter(this);
    _settings.setValue("rmsWindow", storedWindow());
    bindTo(&_settings);
    show(found);
    // Connected last, so that filling in the settings above doesn't reach follow().
    connect(&_settings, &platform::Settings::changed, this, &QMStatisticsController::follow);
}

QMStatisticsController::~QMStatisticsController() {
    // A running measurement holds its own reference to the task and its own copies of the data, so
    // it can end after the sheet is gone.
    if (_task)
        _task->cancel();
}

static bool isCopyKey(const QEvent &event) {
    return (event.type() == QEvent::ShortcutOverride || event.type() == QEvent::KeyPress) &&
           static_cast<const QKeyEvent &>(event).matches(QKeySequence::Copy);
}

/// Handles Ctrl+C. A shortcut would be ambiguous, because the menu of another document has the same one.
bool QMStatisticsController::event(QEvent *event) {
    if (!isCopyKey(*event))
        return QMGenericModalController::event(event);
    // Qt sends a ShortcutOverride first. Accepting it makes the key arrive as a KeyPress instead
    // of triggering the menu's shortcut. Copying waits for that second event, so it happens once.
    if (event->type() == QEvent::KeyPress)
        copy();
    event->accept();
    return true;
}

/// Handles Ctrl+C for the table as well, which would copy a single cell.
bool QMStatisticsController::eventFilter(QObject *object, QEvent *event) {
    return isCopyKey(*event) ? this->event(event) : QMGenericModalController::eventFilter(object, event);
}

// The table

static QStandardItemModel *modelOf(const QMTableView *table) {
    return static_cast<QStandardItemModel *>(table->model());
}

QStandardItem *QMStatisticsController::cell(const QString &text, bool isBold, Qt::Alignment alignment) const {
    auto *cell = new QStandardItem(text);
    QFont font = _table->font();
    font.setBold(isBold);
    cell->setFont(font);
    cell->setTextAlignment(alignment | Qt::AlignVCenter);
    cell->setEditable(false);
    return cell;
}

void QMStatisticsController::add(const QString &name, const QStringList &values, bool isBold) {
    QList<QStandardItem *> row = {cell(name, isBold, Qt::AlignLeft)};
    for (const QString &value : values)
        row += cell(value, isBold, Qt::AlignRight);
    modelOf(_table)->appendRow(row);
}

/// Returns the titles of the selected channels.
static QStringList titlesOf(const QMSoundData &data, const QMSoundSelection &selection) {
    if (data.quality().channels() == 1)
        return {QMStatisticsController::tr("Center channel")};
    QStringList titles;
    // The order must match that of the measured channels, since show() puts these titles above
    // their columns. If only the second of two channels is selected, the result is just "Right".
    const QMSoundSelection selected = selection.forChannels(data.quality().channels());
    for (int channel = 0; channel < data.quality().channels(); ++channel)
        if (selected.channelSelected(channel))
            titles += channel == 0 ? QMStatisticsController::tr("Left") : QMStatisticsController::tr("Right");
    return titles;
}

/// Returns a value as text. Samples of damaged files may be no numbers, or too large for a column.
static QString textOf(double value, int digits) {
    if (std::isnan(value))
        return "--";
    // Infinity stays on the short path, as silence has a level of minus infinity. A value of
    // 25000000 becomes "2.5e+07".
    const bool isShort = std::abs(value) < 1e6 || std::isinf(value);
    return isShort ? fixedText(value, digits) : QString::number(value, 'g', 4);
}

// Replaces all rows, so it serves the first result as well as later ones. `found` needs one entry
// for each selected channel, because text() expects an item in every cell below a title.
void QMStatisticsController::show(const Found &found) {
    using Channel = ChannelStatistics;
    modelOf(_table)->setRowCount(0);
    const auto row = [&](const QString &name, auto valueOf, bool isBold = false) {
        QStringList values;
        for (const Channel &channel : found)
            values += valueOf(channel);
        add(name, values, isBold);
    };
    const auto number = [](double value) { return textOf(value, 4); };
    // Takes a power, the square of an amplitude, hence the factor 10: 0.25 gives about -6 dB.
    const auto level = [](double power) { return tr("%1 dB").arg(textOf(10 * std::log10(power), 1)); };
    // If no window was measured, there is no power to show.
    const auto window = [&](double power, const Channel &c) {
        return c.windows ? level(power) : QString("--");
    };
    const bool isClipped = std::ranges::any_of(found, [](const Channel &c) { return c.clipped > 0; });

    row(tr("Minimum sample value"), [&](const Channel &c) { return number(double(c.min)); });
    row(tr("Maximum sample value"), [&](const Channel &c) { return number(double(c.max)); });
    // The peak may be on either side of zero. A minimum of -0.5 and a maximum of 0.25 give 0.5,
    // which is squared to 0.25 for level(): about -6 dB.
    row(
        tr("Peak amplitude"),
        [&](const Channel &c) { return level(std::pow(double(std::max(c.max, -c.min)), 2)); }, true);
    row(tr("DC offset"), [&](const Channel &c) { return number(c.offset()); });
    row(tr("Minimum RMS power"), [&](const Channel &c) { return window(c.leastPower, c); });
    row(tr("Average RMS power"), [&](const Channel &c) { return window(c.power(), c); });
    row(tr("Maximum RMS power"), [&](const Channel &c) { return window(c.mostPower, c); });
    row(tr("Clipped samples"), [](const Channel &c) { return QString::number(c.clipped); }, isClipped);
    modelOf(_table)->setHorizontalHeaderLabels(QStringList(QString()) + titlesOf(_data, _selection));
    // follow() ignores this key, so a new result doesn't start another measurement.
    _settings.setValue("text", text());
    fitTable();
}

/// Makes the table large enough to show everything, with some space between the columns.
void QMStatisticsController::fitTable() {
    constexpr int Room = 24;
    QHeaderView *titles = _table->horizontalHeader();
    _table->resizeColumnsToContents();
    for (int column = 0; column < titles->count(); ++column)
        titles->resizeSection(column, titles->sectionSize(column) + Room);
    // The height is that of the titles and all rows, so that no row needs scrolling: eight rows of
    // 25 pixels add 200.
    _table->setFixedHeight(titles->sizeHint().height() + _table->verticalHeader()->length());
    _table->setMinimumWidth(titles->length());
    titles->setSectionResizeMode(0, QHeaderView::Stretch);
}

QString QMStatisticsController::text() const {
    const QStandardItemModel &model = *modelOf(_table);
    QString text;
    for (int row = 0; row < model.rowCount(); ++row) {
        QStringList cells;
        for (int column = 0; column < model.columnCount(); ++column)
            cells += model.item(row, column)->text();
        text += cells.join('\t') + '\n';
    }
    return text;
}

void QMStatisticsController::copy() const { QGuiApplication::clipboard()->setText(text()); }

// Measuring again

void QMStatisticsController::follow(const QString &key) {
    if (key != "rmsWindow" || _settings.value(key).toLongLong() == storedWindow())
        return;
    // Must be stored before measure(), which reads the length back through storedWindow(): an
    // entry of 0 is measured as 1 ms.
    UserDefaults::standard().setValue(WindowKey, _settings.value(key));
    measure();
}

/// Measures in the background, and cancels the previous measurement. Meanwhile, the old numbers stay visible
/// in grey.
void QMStatisticsController::measure() {
    if (_task)
        _task->cancel();
    _task = std::make_shared<QMTaskController>();
    const auto showBusy = [this](bool isBusy) {
        _table->setEnabled(!isBusy);
        findChild<QProgressBar *>("indicator")->setVisible(isBusy);
    };
    showBusy(true);
    // The measurement itself uses only the copies. `this` is captured too, but may be used only on
    // the main thread and after the check of `self`.
    platform::async([=, this, self = QPointer(this), task = _task, data = _data, selection = _selection,
                     half = halfWindow(_data, storedWindow())] {
        const auto found = statisticsOf(data, selection, half, *task);
        platform::inMainAsync([=, this] {
            // `self` comes first, since _task may be read only while the sheet exists. A different
            // _task means that a newer measurement has begun, and the busy state now belongs to
            // that one.
            if (!self || !found || task != _task)
                return;
            showBusy(false);
            show(*found);
        });
    });
}

#include "moc_QMStatisticsController.cpp"
