#pragma once

#include <QFileDialog>

namespace platform {

/// Gives new files their ending also where the name has a dot: "Rock 1.5" becomes "Rock 1.5.pdf". One that
/// the dialog offers may be typed instead.
class FilePanel : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

protected:
    void accept() override;
};

/// From now on each file dialog has room for names, sizes and dates, and comes as large as the user made the
/// last one. To be called once the application is there.
void arrangeFileDialogs();

} // namespace platform
