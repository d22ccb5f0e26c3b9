#pragma once

#include "app/analysis/Statistics.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

#include <QStringList>
#include <memory>

class QMSoundDocument;
class QMTableView;
class QMTaskController;
class QStandardItem;

/// How loud the selected sound is, and whether it is clipped.
class QMStatisticsController : public QMGenericModalController {
    Q_OBJECT
public:
    using Found = std::vector<ChannelStatistics>;

    /// Measures what is selected in the current track, and then shows it on the document's window.
    static void showStatistics(QMSoundDocument &document);

    /// Shows what was found there.
    QMStatisticsController(const QMSoundData &data, const QMSoundSelection &selection, const Found &found);
    ~QMStatisticsController() override;

    /// A line for each row, with tabs.
    QString text() const;

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void show(const Found &found);
    void fitTable();
    void add(const QString &name, const QStringList &values, bool isBold = false);
    QStandardItem *cell(const QString &text, bool isBold, Qt::Alignment alignment) const;
    void follow(const QString &key);
    void measure();
    void copy() const;

    const QMSoundData _data;
    const QMSoundSelection _selection;
    platform::DictionarySettings _settings; ///< "rmsWindow" in milliseconds, and the text
    QMTableView *const _table;
    std::shared_ptr<QMTaskController> _task; ///< that measures anew
};
