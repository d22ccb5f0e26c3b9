#pragma once

#include "platform/desktop/Commands.h"

#include <QPointer>
#include <QWidget>
#include <utility>
#include <vector>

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
    /// and "Placed" appended whether it is open, and whether placeBeside() has chosen its place.
    explicit QMPaletteDelegate(const QString &className);

    /// Opens the palette if it was open before. Call this when its controls exist.
    void awake();
    void togglePalette();
    /// Places the palette when it opens, until the user moves it; then it reappears where the user left it.
    /// It covers as little of the document as possible, and avoids menus and fields.
    virtual void placeBeside(QWidget &document);

    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    /// Sends keys to the document, except those for a control that has the focus because of the Tab key.
    /// Escape gives the focus back to the document. F6 leads to the next palette, and from the last one to
    /// the document.
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void stayAboveFront();
    using Worths = std::vector<std::pair<QRect, int>>;
    Worths worthSeeing(const QWidget &document) const;
    void rememberVisible(bool visible);
    bool isWherePlaced() const;
    void rememberPlace();
    void enter();
    void leaveFor(bool next, QKeyEvent *event);

    const QString _className;
    QPointer<QWidget> _owner; ///< the window above which it floats
    QRect _placed;            ///< where placeBeside() has put it
};
