#pragma once

#include <QVariantAnimation>
#include <QWidget>

class QMMoverView;
class QMWholeSoundView;

/// The overview, with the handle that changes its height. The window grows and shrinks along with it, so that
/// everything else keeps its size.
class OverviewPane : public QWidget {
    Q_OBJECT
public:
    explicit OverviewPane(QWidget *parent = nullptr);

    QMWholeSoundView *overview() const { return _overview; }
    bool isShown() const { return _shown; }
    void setShown(bool shown, bool animated);

private:
    /// Returns how much the window's height grows when the overview is shown.
    int fullHeight() const;
    void resizeOverview(int height);
    void takeHeight(int height);

    QMWholeSoundView *const _overview;
    QMMoverView *const _handle;
    QVariantAnimation _sliding;
    bool _shown = true;
};
