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

/// A dialog that is closed with OK or Cancel. Its content is a form. If the form has no buttons, these two
/// are added.
class QMGenericModalController : public QDialog {
    Q_OBJECT
public:
    /// How the dialog ended, also as the argument of finished().
    enum Answer { OK = -1000, Cancelled = -1001 };
    using Completion = std::function<void(Answer)>;

    explicit QMGenericModalController(const QString &form);

    /// Shows the dialog as a sheet, which blocks its window, or without a window as a dialog that blocks the
    /// application. Returns at once. The window becomes the parent, and the dialog deletes itself when it has
    /// ended.
    void runModalWithParent(QWidget *window, const Completion &completion = {});
    /// Shows the dialog in the same way as a separate window that blocks no other.
    void runNonmodal(const Completion &completion = {});

    /// Shows the dialog, waits for its end, and returns true for OK. The caller still owns the dialog.
    bool runModal();

    bool wasOK() const { return result() == OK; }

    const QString &formName() const { return _formName; }
    /// Returns the settings that the controls of the form show and change, or null if there are none.
    platform::Settings *shownSettings() const;

    virtual void ok();     ///< ends the dialog if its entries are valid
    virtual void cancel(); ///< also called when the window is closed
    void accept() final { ok(); }
    void reject() final { cancel(); }

protected:
    bool focusNextPrevChild(bool next) override;

    /// Shows settings in the form. Text that is being typed is entered before the dialog ends with OK.
    void bindTo(platform::Settings *settings);

    /// Returns false, and moves the focus to the control in question, if an entry isn't valid.
    virtual bool validateDialog();

    /// Called each time before the dialog appears.
    virtual void prepare();
    /// Shows the dialog. Override this if the dialog has to wait for something first.
    virtual void appear();

    /// Returns the items of the dialog's strip: "Cancel" and "OK", if the dialog has such buttons.
    virtual QStringList stripItems() const;
    virtual platform::Strip::Item makeStripItem(const QString &identifier);

    QWidget *form() const { return _form; }
    /// Returns the row below the form, where more can be added to the left of the buttons.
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
