#pragma once

#include "platform/desktop/Commands.h"

#include <QPointer>
#include <QWidget>

/// A palette: a window that floats above the documents' windows and works on the document in front. It
/// reappears where it was, and opens with the editor if it was open when the editor quit.
class QMPaletteDelegate : public QWidget, public platform::CommandTarget {
public:
    /// Adds an entry to the menu "Tools" that opens and closes the palette, which must outlive the menu.
    void addToMenu();

    /// Gives the keyboard to the first open palette, or to the last one. Returns false if none is open.
    static bool enterFirst(bool forwards);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    /// The user defaults store the palette's frame under its class name, and under that name with "Visible"
    /// appended whether it is open.
    explicit QMPaletteDelegate(const QString &className);

    /// Opens the palette if it was open before, as soon as there is a window that it can float above: planned
    /// recordings need none. Call this when its controls exist.
    void awake();
    void togglePalette();

    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    /// Sends keys to the document, except those for a control that has the focus because of the Tab key.
    /// Escape gives the focus back to the document. F6 leads to the next palette, and from the last one to
    /// the document.
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void stayAboveFront();
    void placeInCorner(const QRect &room);
    void rememberVisible(bool visible);
    void rememberPlace();
    void enter();
    void leaveFor(bool next, QKeyEvent *event);

    const QString _className;
    QPointer<QWidget> _owner; ///< the window above which it floats
    bool _returns = false;    ///< whether it opens with the first window
};
