#include "app/preferences/QMTempFilesPrefsPanel.h"

#include "framework/base/TempFilesVolume.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/desktop/Settings.h"

#include <QDir>
#include <QHeaderView>
#include <QLabel>
#include <QScopedValueRollback>
#include <QSocketNotifier>
#include <QTreeWidget>

using platform::Volume;

static constexpr const char *ChoiceKey = "QMTempFilesVolumeUUID";

enum Column { Name, Size, Free };
enum Role { Identifier = Qt::UserRole, Path, Space }; ///< data of the first column

static void arrange(QTreeWidgetItem *row) {
    row->setSizeHint(Name, {0, 24});
    for (const int column : {Size, Free})
        row->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
}

QMTempFilesPrefsPanel::QMTempFilesPrefsPanel() :
    QMBasicPrefsPanel("TempFilesPrefPane"),
    _list(findChild<QTreeWidget *>("volumes")),
    _mounts("/proc/self/mounts") {
    _list->setHeaderLabels({tr("Volume"), tr("Size"), tr("Free")});
    _list->header()->setStretchLastSection(false);
    _list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    _list->header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    arrange(_list->headerItem());
    connect(_list, &QTreeWidget::currentItemChanged, this, &QMTempFilesPrefsPanel::take);
    // The current row may represent a missing volume, but a click on it means the row itself.
    connect(_list, &QTreeWidget::itemClicked, this, &QMTempFilesPrefsPanel::take);
    connect(&controls(), &platform::Settings::changed, this,
            [this](const QString &key) { key == ChoiceKey ? showChoice() : buildVolumesList(); });
    _whileAnswersLack.setInterval(50);
    connect(&_whileAnswersLack, &QTimer::timeout, this, &QMTempFilesPrefsPanel::showAnswers);
    followMounts();
}

/// Follows mounted volumes. The kernel reports each change of this file as an exception.
void QMTempFilesPrefsPanel::followMounts() {
    if (!_mounts.open(QFile::ReadOnly))
        return;
    auto *notifier = new QSocketNotifier(_mounts.handle(), QSocketNotifier::Exception, this);
    connect(notifier, &QSocketNotifier::activated, this, &QMTempFilesPrefsPanel::buildVolumesList);
}

void QMTempFilesPrefsPanel::buildVolumesList() {
    const QScopedValueRollback setting(_isSetting, true);
    _list->clear();
    _asked.clear();
    addChoice(tr("Default volume"), "default");
    addChoice(tr("Largest volume"), "largest");
    for (const Volume &volume : volumesForTempFiles())
        addVolume(volume);
    showChoice();
    _whileAnswersLack.start();
}

void QMTempFilesPrefsPanel::addChoice(const QString &name, const QString &identifier) {
    const QString none = tr("–");
    auto *row = new QTreeWidgetItem(_list, {name, none, none});
    row->setData(Name, Identifier, identifier);
    QFont bold = _list->font();
    bold.setBold(true);
    row->setFont(Name, bold);
    arrange(row);
}

/// Adds a volume, which can't be chosen until it has answered.
void QMTempFilesPrefsPanel::addVolume(const Volume &volume) {
    auto *row = new QTreeWidgetItem(_list, {volume.name});
    row->setData(Name, Identifier, tempFilesIdentifier(volume));
    row->setData(Name, Path, volume.path);
    row->setToolTip(Name, platform::asToolTip(volume.path));
    row->setDisabled(true);
    arrange(row);
    _asked.push_back({row, volume.local, platform::askVolume(volume)});
}

static QString sizeText(qint64 bytes) {
    constexpr qint64 MB = 1 << 20, GB = 1 << 30;
    return bytes < GB ? QMTempFilesPrefsPanel::tr("%1 MB").arg(platform::numberLocale().toString(bytes / MB))
                      : QMTempFilesPrefsPanel::tr("%1 GB").arg(
                            platform::numberLocale().toString(double(bytes) / GB, 'f', 1));
}

void QMTempFilesPrefsPanel::showAnswers() {
    std::erase_if(_asked, [this](const Asked &asked) {
        if (!asked.answer.isThere())
            return false;
        const platform::VolumeState &state = asked.answer.state.get();
        asked.row->setText(Size, sizeText(state.size));
        asked.row->setText(Free, sizeText(state.availableSpace));
        asked.row->setData(Name, Space, state.availableSpace);
        asked.row->setDisabled(!state.isWritable);
        if (state.isWritable && !asked.isLocal)
            asked.row->setForeground(Name, palette().link());
        return true;
    });
    showVolumeInUse();
    if (_asked.empty())
        _whileAnswersLack.stop();
}

QTreeWidgetItem *QMTempFilesPrefsPanel::rowWith(int role, const QVariant &value) const {
    for (int index = 0; index < _list->topLevelItemCount(); ++index)
        if (QTreeWidgetItem *row = _list->topLevelItem(index); row->data(Name, role) == value)
            return row;
    return nullptr;
}

void QMTempFilesPrefsPanel::showChoice() {
    const QScopedValueRollback setting(_isSetting, true);
    QTreeWidgetItem *row = rowWith(Identifier, controls().value(ChoiceKey));
    _list->setCurrentItem(row ? row : _list->topLevelItem(0));
    showVolumeInUse();
}

void QMTempFilesPrefsPanel::take(const QTreeWidgetItem *row) {
    if (!_isSetting && row && !row->isDisabled())
        controls().setValue(ChoiceKey, row->data(Name, Identifier));
}

/// Shows the volume in use, according to the answers so far. The final decision is made when a file is
/// created.
void QMTempFilesPrefsPanel::showVolumeInUse() {
    const QTreeWidgetItem *inUse = _list->currentItem();
    if (inUse->data(Name, Identifier) == "default")
        inUse = rowWith(Path, platform::volumePath(QDir::homePath()));
    else if (inUse->data(Name, Identifier) == "largest")
        inUse = largestVolume();
    findChild<QLabel *>("inUse")->setText(tr("In use: %1").arg(inUse ? inUse->text(Name) : QString()));
}

const QTreeWidgetItem *QMTempFilesPrefsPanel::largestVolume() const {
    const QTreeWidgetItem *largest = nullptr;
    for (int index = 0; index < _list->topLevelItemCount(); ++index) {
        const QTreeWidgetItem *row = _list->topLevelItem(index);
        const qint64 space = row->isDisabled() ? 0 : row->data(Name, Space).toLongLong();
        if (space > (largest ? largest->data(Name, Space).toLongLong() : 0))
            largest = row;
    }
    return largest;
}

#include "moc_QMTempFilesPrefsPanel.cpp"
