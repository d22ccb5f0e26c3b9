#pragma once

#include "platform/desktop/Control.h"

#include <QComboBox>

/// The list from which the user chooses the folder for output files: the usual folders, those chosen lately
/// in any such list, and any other folder. Forms promote a QComboBox to it; its settings key names a path.
class QMLocationController : public QComboBox, public platform::ValueWidget {
    Q_OBJECT
public:
    explicit QMLocationController(QWidget *parent = nullptr);

    /// Adds an empty location as the first entry. The title explains its meaning.
    void setOriginal(const QString &title = tr("Original Location"));

    /// Returns the path of the folder, which may be missing; the list says so then. It is empty only if
    /// setOriginal was called.
    const QString &location() const { return _location; }
    void setLocation(const QString &path);
    /// Lets the user choose any folder in a sheet.
    void chooseOther();

    void showValue(const QVariant &path) override { setLocation(path.toString()); }
    void showPopup() override;

protected:
    // Both skip the last entries, which start an action when they are chosen.
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void fill();
    void addFolder(const QString &path, const QString &iconName);
    void take(int index);
    void choose(const QString &path);

    QString _original; ///< the title of the empty location; if empty, it isn't offered
    QString _location;
};
