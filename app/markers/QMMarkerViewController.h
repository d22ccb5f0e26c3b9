#pragma once

#include "framework/controls/Converters.h"
#include "framework/model/QMMarker.h"

#include <QCoreApplication>
#include <QFrame>
#include <optional>

class QComboBox;
class QLineEdit;
class QPlainTextEdit;

/// The popover in which the user edits a marker at its place, and moves to the next or previous one. It works
/// on a copy. Its changes are accepted unless it is closed by Cancel or Delete.
class QMMarkerViewController : public QFrame {
    Q_DECLARE_TR_FUNCTIONS(QMMarkerViewController)
public:
    enum class Command { Closed = -1, Cancel, Confirm, Delete, Previous, Next };
    /// Called with the original and the edited marker. Before Previous and Next, the marker is confirmed, and
    /// the popover stays open. All other commands close the popover, which is followed by Closed.
    using Action = std::function<void(const QMMarker &before, const QMMarker &marker, Command)>;

    QMMarkerViewController(const QMMarker &marker, const QMTimeBase &timeBase, const Action &action,
                           QWidget *parent);

    void setMarker(const QMMarker &marker);
    /// Opens the popover beside a place on the screen, or moves it there.
    void showAt(const QRect &place);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void addFields();
    void addButtons();
    void fitToName();
    void moveBeside(const QRect &place);
    std::optional<int64_t> position() const;
    bool canBeRead();
    QMMarker edited() const;
    void step(Command direction);
    void closeWith(Command command);

    QMMarker _marker; ///< the original marker
    const QMTimeBase _timeBase;
    Action _action;
    Command _command = Command::Confirm;
    QPlainTextEdit *_name;
    QLineEdit *_location;
    QString _shownLocation;
    QComboBox *_color;
    QRect _place; ///< on the screen; the place of the marker
};
