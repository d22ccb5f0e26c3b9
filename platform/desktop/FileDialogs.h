#pragma once

#include <QFileDialog>

namespace platform {

/// A file dialog that adds the ending to new names even where they contain a dot: "Rock 1.5" becomes "Rock
/// 1.5.pdf". The user may also type one of the endings that the dialog offers.
class FilePanel : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

protected:
    void accept() override;
};

/// Makes all file dialogs wide enough for names, sizes and dates, and opens them at the size that the user
/// gave the last one. Call this once, when the application exists.
void arrangeFileDialogs();

} // namespace platform
