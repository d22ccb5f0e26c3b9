#pragma once

#include "platform/desktop/Commands.h"

#include <QPointer>
#include <QWidget>
#include <utility>
#include <vector>

/// A palette: a window that floats above those of the documents and works on the one in front. It comes back
/// where it was, and if it was open when the editor quit, it opens with it.
class QMPaletteDelegate : public QWidget, public platform::CommandTarget {
public:
    /// Adds an entry to the menu "Tools" that opens and closes the palette, which must outlive the menu.
    void addToMenu();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    /// The user defaults keep its frame under the name of its class, and with "Visible" behind that whether
    /// it is open.
    explicit QMPaletteDelegate(const QString &className);

    /// Opens it if it was open. To be called when its controls are there.
    void awake();
    void togglePalette();
    /// Called when it opens for the first time. Later it comes back where the user had it. It lies where it
    /// covers least of the document, and no menus or fields of it if it can.
    virtual void placeBeside(QWidget &document);

    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    /// What is typed is for the document, but what Tab has brought the focus to gets its keys first. Escape
    /// gives the focus back to the document.
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    bool eventFilter(QObject *document, QEvent *event) override;

private:
    void stayAboveFront();
    void leaveOwner();
    using Worths = std::vector<std::pair<QRect, int>>;
    Worths worthSeeing(const QWidget &document) const;
    void rememberVisible(bool visible);

    const QString _className;
    QPointer<QWidget> _owner; ///< what it floats above
};
