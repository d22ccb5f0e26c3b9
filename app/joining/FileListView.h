#pragma once

#include "platform/desktop/OrderedList.h"

/// Sound files in the order in which they will be joined. Others that are dropped or pasted stay out.
class FileListView : public platform::OrderedList {
    Q_OBJECT
public:
    explicit FileListView(QWidget *parent = nullptr);

    QStringList paths() const;
    /// Puts those that are sounds there, once that is known.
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
