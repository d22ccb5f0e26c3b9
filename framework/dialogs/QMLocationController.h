#pragma once

#include "platform/desktop/Control.h"

#include <QComboBox>

/// The list from which the user picks the folder for output files: the usual ones, those chosen lately in any
/// such list, and any other. Forms promote a QComboBox to it, and may give it the key of a path in the
/// settings.
class QMLocationController : public QComboBox, public platform::ValueWidget {
    Q_OBJECT
public:
    explicit QMLocationController(QWidget *parent = nullptr);

    /// Offers an empty location first. What that means, the title says.
    void setOriginal(const QString &title = tr("Original Location"));

    /// A path, also of a folder that is missing, which the list says of it. Empty only where that is offered.
    const QString &location() const { return _location; }
    void setLocation(const QString &path);
    /// Lets the user choose any folder, on a sheet.
    void chooseOther();

    void showValue(const QVariant &path) override { setLocation(path.toString()); }
    void showPopup() override;

protected:
    // Neither may come across the last entries, which do something at once.
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void fill();
    void addFolder(const QString &path, const QString &iconName);
    void take(int index);
    void choose(const QString &path);

    QString _original; ///< the title; empty: not offered
    QString _location;
};
