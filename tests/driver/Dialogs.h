#pragma once

#include <QPointer>
#include <QStringList>
#include <QTimer>
#include <QVariant>

class QDialog;
class QFileDialog;
class QMessageBox;
class QMGenericModalController;

/// Answers the dialogs that open while a line is carried out, also those that the editor waits for, so that
/// none stays open. Alerts get their default answer, and all others are cancelled, unless they are given
/// something.
class Dialogs {
public:
    Dialogs();

    /// Gives the dialogs to come what a dictionary says, or a list of one for each form. Forms get their
    /// settings, and OK. "file" is for a file dialog, a path or several, and "answer" is the title of an
    /// alert's button, or several.
    void give(const QVariant &given);

    /// What the first dialog showed that was cancelled: "form NAME SETTINGS". Refuses the line if a dialog
    /// did not take what it was given, or none came.
    QString outcome();

    /// No: there is none, or it has its answer.
    bool answerNext();
    /// Cancels a dialog that is still open though it has its answer, and nothing is at work any more. No:
    /// there is none.
    bool giveUp();

    void setPaused(bool paused) { paused ? _timer.stop() : _timer.start(); } ///< somebody else answers

    const QString &lastAlert() const { return _alert; }
    void forgetAlert() { _alert.clear(); }

private:
    void forget();
    void answer(QDialog &dialog);
    void answerAlert(QMessageBox &alert);
    void fill(QDialog &dialog);
    void fillForm(QMGenericModalController &form);
    void chooseFiles(QFileDialog &dialog);
    void fail(const QString &why);

    QTimer _timer;
    int _idle = 0; ///< looks at a dialog since the last answer
    QList<QPointer<QDialog>> _answered;
    QPointer<QDialog> _givenUp;

    bool _isGiven = false;
    QVariantList _forms;
    QStringList _files, _buttons;

    QString _shown, _error, _alert;
};
