#pragma once

#include "platform/desktop/OrderedList.h"

/// The list of sound files in the order in which they will be joined. Other files can't be dropped or pasted
/// there.
class FileListView : public platform::OrderedList {
    Q_OBJECT
public:
    explicit FileListView(QWidget *parent = nullptr);

    QStringList paths() const;
    /// Inserts those of the files that are sounds, after checking them in the background.
    void insertFiles(int row, const QStringList &paths);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    QStringList mimeTypes() const override;
    bool dropMimeData(int row, const QMimeData *data, Qt::DropAction action) override;

private:
    void paste();
};
