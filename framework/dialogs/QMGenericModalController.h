#pragma once

#include "platform/desktop/Strip.h"

#include <QDialog>
#include <functional>

class QAbstractButton;
class QDialogButtonBox;
class QSpacerItem;

namespace platform {
class Binder;
class Settings;
} // namespace platform

/// A dialog that is closed with OK or Cancel. What it shows is a form; one without buttons gets these two.
class QMGenericModalController : public QDialog {
    Q_OBJECT
public:
    /// How it ended. finished() tells the same.
    enum Answer { OK = -1000, Cancelled = -1001 };
    using Completion = std::function<void(Answer)>;

    explicit QMGenericModalController(const QString &form);

    /// A sheet, which holds up its window only; without a window, the dialog holds up all. Comes back at
    /// once. From now on the dialog belongs to itself and its window: it goes when it has ended.
    void runModalWithParent(QWidget *window, const Completion &completion = {});
    /// The same as a window of its own, which holds up none.
    void runNonmodal(const Completion &completion = {});

    /// Waits for the end: yes for OK. The dialog stays its caller's.
    bool runModal();

    bool wasOK() const { return result() == OK; }

    const QString &formName() const { return _formName; }
    /// What the form's controls show and change. Null: nothing.
    platform::Settings *shownSettings() const;

    virtual void ok();     ///< ends the dialog if it validates
    virtual void cancel(); ///< as closing its window does
    void accept() final { ok(); }
    void reject() final { cancel(); }

protected:
    bool focusNextPrevChild(bool next) override;

    /// Shows settings in the form. What is being typed reaches them before the dialog ends with OK.
    void bindTo(platform::Settings *settings);

    /// No: something in the dialog can't stay as it is, and has the focus.
    virtual bool validateDialog();

    /// Called whenever the dialog is about to appear.
    virtual void prepare();
    /// Shows the dialog. One that has to wait for something first does so later.
    virtual void appear();

    /// What the strip of the dialog holds: "Cancel" and "OK", where the dialog has such buttons.
    virtual QStringList stripItems() const;
    virtual platform::Strip::Item makeStripItem(const QString &identifier);

    QWidget *form() const { return _form; }
    /// What lies below the form: more may be put to the left of the buttons.
    QHBoxLayout *footer() const { return _footer; }

private:
    void makeRoomForTitle();
    void run(Qt::WindowModality modality, const Completion &completion);
    void focusFirstField();

    const QString _formName;
    QWidget *_form;
    QSpacerItem *_widthOfTitle;
    QHBoxLayout *_footer;
    QDialogButtonBox *_buttons;
    platform::Binder *_binder = nullptr;
    platform::Strip *_strip = nullptr;
};
