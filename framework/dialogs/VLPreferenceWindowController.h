#pragma once

#include <QIcon>
#include <QMainWindow>
#include <functional>
#include <memory>
#include <vector>

class QButtonGroup;
class QHBoxLayout;
class QVBoxLayout;

/// A page of a window with panes. Its widget is created when the pane is first shown.
struct VLPreferencePane {
    QString identifier; ///< also part of the key that stores its size
    QString label;
    QIcon icon;
    std::function<QWidget *()> make; ///< creates the widget; the window becomes its parent
    QString category = {};           ///< the title of the category, for the user
    QString title = {};              ///< the title of the window; if empty, the label is used

    std::function<void()> didSelect = {};   ///< called when the pane is shown, also when the window opens
    std::function<void()> didUnselect = {}; ///< called when the pane is left, also when the window closes
};

/// A window with panes. Its bar has a button for each pane, and the selected one is shown below. Each pane
/// has the height that the user last gave it, and the window opens where it was closed. Selecting another
/// pane never makes it narrower.
///
/// The preferences are such a window. The recorder is another one, with its controls below all panes.
class VLPreferenceWindowController : public QMainWindow {
    Q_OBJECT
public:
    /// The name is the key that stores place and sizes. The fixed view stays visible below each pane.
    explicit VLPreferenceWindowController(const QString &autosaveName, QWidget *fixedView = nullptr);
    ~VLPreferenceWindowController() override;

    /// Adds a pane. Its button comes after those of earlier panes. Returns false if there is already one with
    /// that identifier.
    bool addPane(const VLPreferencePane &pane);
    std::vector<QString> panes() const; ///< returns their identifiers

    /// Shows a pane, and its title in the window. Returns false if there is no such pane, or if shouldSelect
    /// refuses. A window that opens without a selected pane shows the first one.
    bool selectPane(const QString &identifier);
    QString activePane() const; ///< empty if none is selected

    enum Order { ByCategory, ByAlphabet };
    /// Shows the icons of all panes to choose from. Returns false if shouldSelect refuses.
    bool showAll(Order order);

    /// Called before another pane is selected, before all icons are shown (with an empty identifier), and
    /// before the window closes. Return false to prevent the change.
    std::function<bool(const QString &identifier)> shouldSelect;
    std::function<bool()> shouldClose;

protected:
    bool event(QEvent *event) override;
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
