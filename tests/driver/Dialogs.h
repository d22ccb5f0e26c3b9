#pragma once

#include <QPointer>
#include <QStringList>
#include <QTimer>
#include <QVariant>

class QDialog;
class QFileDialog;
class QMessageBox;
class QMGenericModalController;

/// Answers the dialogs that open while a line is carried out, including those for which the editor waits, so
/// that none stays open. Alerts get their default answer, and other dialogs are cancelled, unless give() has
/// set something else.
class Dialogs {
public:
    Dialogs();

    /// Sets the values for the next dialogs: a dictionary, or a list with one for each form. Forms get the
    /// settings, and are closed with OK. "file" is for file dialogs, one path or several, and "answer" for
    /// alerts, the title of one button or several.
    void give(const QVariant &given);

    /// Returns the content of the first dialog that was cancelled, as "form NAME SETTINGS". Refuses the line
    /// if a dialog didn't accept its values, or if none opened.
    QString outcome();

    /// Returns false if there is no dialog, or if it has been answered.
    bool answerNext();
    /// Cancels a dialog that is still open after its answer, when no work is running any more. Returns false
    /// if there is none.
    bool giveUp();

    /// Stops answering dialogs while other code does it.
    void setPaused(bool paused) { paused ? _timer.stop() : _timer.start(); }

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
    int _idle = 0; ///< how often a dialog was seen since the last answer
    QList<QPointer<QDialog>> _answered;
    QPointer<QDialog> _givenUp;

    bool _isGiven = false;
    QVariantList _forms;
    QStringList _files, _buttons;

    QString _shown, _error, _alert;
};
