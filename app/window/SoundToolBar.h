#pragma once

#include "platform/desktop/Arrangement.h"
#include "platform/events/Notifications.h"

#include <QToolBar>
#include <vector>

class QMSoundDocument;

/// The toolbar of a sound window. The user arranges it for all of them.
class SoundToolBar : public QToolBar {
    Q_OBJECT
public:
    explicit SoundToolBar(QMSoundDocument &document);

    void arrange(); ///< asks the user what should be in it

protected:
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    struct Item;
    static const std::vector<Item> &allItems();
    static platform::Arrangement arrangement();

    void follow(const platform::Notice &) { fill(); }
    void fill();
    void add(const QString &identifier);
    QAction *addButton(const QString &identifier);
    void addPlayButton(const QString &identifier);
    void addSkipButton(const QString &identifier);
    void addSpace(bool flexible);

    QMSoundDocument &_document;
    const platform::Arrangement _arrangement;
};
