#pragma once

#include <QPointer>
#include <QScrollArea>

class UnitValues;

/// Holds the view of an open effect unit: its own one, or a plain one where it has none or the user prefers
/// that. Its window follows the size of the view, as far as the screen has room, and scrolls from there on.
class QMAUContainer : public QScrollArea {
    Q_OBJECT
public:
    /// The values outlive it, or it goes without them.
    explicit QMAUContainer(UnitValues &values);
    ~QMAUContainer() override;

    /// Makes the view: it takes a while, for the unit may make its own. The container belongs to its window
    /// by then.
    void load();
    bool isReady() const { return _isReady; }
    /// Takes the view away. The settings of the unit are the last ones then, also of a change that was only
    /// just made in its own view.
    void finish();

    QSize sizeHint() const override;

Q_SIGNALS:
    /// The view is there, and has its size: for the first time, or another one.
    void resized();

private:
    void showPlainView();
    void showOwnView();
    void resizeView(const QSize &pixels);
    void tellSize();

    const QPointer<UnitValues> _values;
    bool _isReady = false;
    bool _hasOwnView = false;
};
