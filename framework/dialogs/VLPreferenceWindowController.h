#pragma once

#include <QIcon>
#include <QMainWindow>
#include <QPointer>
#include <functional>
#include <vector>

/// A page of a window with panes. Its widget is made when the pane is first shown.
struct VLPreferencePane {
    QString identifier; ///< under which its size is remembered
    QString label;
    QIcon icon;
    std::function<QWidget *()> make; ///< the window takes it over
    QString category = {};

    std::function<void()> didSelect = {};
    std::function<void()> didUnselect = {}; ///< also when the window closes
};

/// A window with panes: the toolbar has one item for each, and the chosen one lies below it. Each pane gets
/// the height that the user last gave it, and the window stands where it stood. It never becomes narrower
/// when another pane is chosen.
///
/// The preferences are one; the recorder is another, with its controls below all panes.
class VLPreferenceWindowController : public QMainWindow {
public:
    /// The name is that under which place and sizes are remembered. What is fixed stays below each pane.
    explicit VLPreferenceWindowController(const QString &autosaveName, QWidget *fixedView = nullptr);
    ~VLPreferenceWindowController() override;

    /// Items lie in the order in which panes come. No: there is one with that identifier.
    bool addPane(const VLPreferencePane &pane);
    std::vector<QString> panes() const; ///< identifiers

    /// Shows a pane, which changes the title. No: there is no such pane, or the owner doesn't want it now.
    bool selectPane(const QString &identifier);
    QString activePane() const; ///< empty: none is chosen yet

    /// Asked before another pane is chosen, and before the window closes: no, and all stays as it is.
    std::function<bool(const QString &identifier)> shouldSelect;
    std::function<bool()> shouldClose;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    struct Page;
    QWidget *const _fixedView;
    const QString _autosaveName;
    std::vector<Page> _pages;
    QPointer<QWidget> _shown;
};
