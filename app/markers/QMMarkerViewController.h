#pragma once

#include "framework/controls/Converters.h"
#include "framework/model/QMMarker.h"

#include <QCoreApplication>
#include <QFrame>
#include <optional>

class QComboBox;
class QLineEdit;
class QPlainTextEdit;

/// The popover in which the user edits a marker where it stands, and steps from one to the next. It works on
/// a copy. However it closes but with Cancel or Delete, what was entered counts.
class QMMarkerViewController : public QFrame {
    Q_DECLARE_TR_FUNCTIONS(QMMarkerViewController)
public:
    enum class Command { Closed = -1, Cancel, Confirm, Delete, Previous, Next };
    /// Called with the marker as it was and as it is now. Before a step it is confirmed; the popover stays
    /// open then. After the command that closed it comes Closed.
    using Action = std::function<void(const QMMarker &before, const QMMarker &marker, Command)>;

    QMMarkerViewController(const QMMarker &marker, const QMTimeBase &timeBase, const Action &action,
                           QWidget *parent);

    void setMarker(const QMMarker &marker);
    /// Opens beside a place on the screen, or moves there.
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

    QMMarker _marker; ///< as it was before it was edited
    const QMTimeBase _timeBase;
    Action _action;
    Command _command = Command::Confirm;
    QPlainTextEdit *_name;
    QLineEdit *_location;
    QString _shownLocation;
    QComboBox *_color;
    QRect _place; ///< on the screen, of what it belongs to
};
