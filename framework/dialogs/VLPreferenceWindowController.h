#pragma once

#include <QIcon>
#include <QMainWindow>
#include <functional>
#include <memory>
#include <vector>

class QButtonGroup;
class QHBoxLayout;
class QVBoxLayout;

/// A page of a window with panes. Its widget is made when the pane is first shown.
struct VLPreferencePane {
    QString identifier; ///< under which its size is remembered
    QString label;
    QIcon icon;
    std::function<QWidget *()> make; ///< the window takes it over
    QString category = {};           ///< as the user reads it
    QString title = {};              ///< of the window; empty: the label

    std::function<void()> didSelect = {};   ///< also when the window opens
    std::function<void()> didUnselect = {}; ///< also when the window closes
};

/// A window with panes: its bar has a button for each, and the chosen one lies below it. Each pane gets the
/// height that the user last gave it, and the window stands where it stood. It never becomes narrower when
/// another pane is chosen.
///
/// The preferences are one; the recorder is another, with its controls below all panes.
class VLPreferenceWindowController : public QMainWindow {
    Q_OBJECT
public:
    /// The name is that under which place and sizes are remembered. What is fixed stays below each pane.
    explicit VLPreferenceWindowController(const QString &autosaveName, QWidget *fixedView = nullptr);
    ~VLPreferenceWindowController() override;

    /// Buttons lie in the order in which panes come. No: there is one with that identifier.
    bool addPane(const VLPreferencePane &pane);
    std::vector<QString> panes() const; ///< identifiers

    /// Shows a pane, which changes the title. No: there is no such pane, or the owner doesn't want it now. A
    /// window that opens without a pane shows the first.
    bool selectPane(const QString &identifier);
    QString activePane() const; ///< empty: none is chosen

    enum Order { ByCategory, ByAlphabet };
    /// Shows the icons of all panes instead of one, to choose from. No: the owner doesn't want that now.
    bool showAll(Order order);

    /// Asked before another pane is chosen, with no identifier before all are shown, and before the window
    /// closes. No, and all stays as it is.
    std::function<bool(const QString &identifier)> shouldSelect;
    std::function<bool()> shouldClose;

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    struct Page;
    Page *page(const QString &identifier) const;
    QWidget *view(Page &page);
    QWidget *makeOverview(Order order);
    void addIcons(QVBoxLayout *column, const std::vector<Page *> &pages);
    void change(Page *page, QWidget *content, const QString &title);
    void fitTo(const Page *page);
    int leastHeightAt(int width) const;
    void leave();
    bool hasTwin() const;
    QString sizeKey(const Page &page) const;

    const QString _autosaveName;
    QWidget *const _fixedView;
    QButtonGroup *const _buttons;
    QHBoxLayout *const _bar;
    QVBoxLayout *const _content;
    std::vector<std::unique_ptr<Page>> _pages;
    Page *_active = nullptr;
    QWidget *_shown = nullptr;
};
