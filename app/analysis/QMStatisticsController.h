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

/// Shows how loud the selection is, and whether it is clipped.
class QMStatisticsController : public QMGenericModalController {
    Q_OBJECT
public:
    using Found = std::vector<ChannelStatistics>;

    /// Measures the current track's selection, and then shows the sheet on the document's window.
    static void showStatistics(QMSoundDocument &document);

    /// Creates the sheet with measured values.
    QMStatisticsController(const QMSoundData &data, const QMSoundSelection &selection, const Found &found);
    ~QMStatisticsController() override;

    /// Returns the table as text. Cells are separated by tabs, and rows by line breaks.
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
    platform::DictionarySettings _settings; ///< "rmsWindow" in milliseconds, and texts of the form
    QMTableView *const _table;
    std::shared_ptr<QMTaskController> _task; ///< measures with another window
};
