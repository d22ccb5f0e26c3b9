#pragma once

#include <QPointer>
#include <QScrollArea>

class UnitValues;

/// Contains the view of an open effect unit: its own one, or a plain one if it has none or the user prefers
/// that. The window follows the size of the view, which scrolls if the screen is too small.
class QMAUContainer : public QScrollArea {
    Q_OBJECT
public:
    /// Creates an empty container. The values may be deleted before it.
    explicit QMAUContainer(UnitValues &values);
    ~QMAUContainer() override;

    /// Creates the view, which takes a while if the unit has its own. The container must be in its window by
    /// then.
    void load();
    bool isReady() const { return _isReady; }
    /// Removes the view. After this, the unit's settings are up to date, even if they were changed in its own
    /// view a moment ago.
    void finish();

    QSize sizeHint() const override;

Q_SIGNALS:
    /// Emitted when the view has appeared, and when its size has changed.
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
