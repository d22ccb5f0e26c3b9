#include "app/batch/BatchWarnings.h"

#include "app/batch/BatchReport.h"
#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Appearance.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTextEdit>

/// Returns a colour that is readable on the background. Normal red and yellow aren't.
static QColor colorOf(BatchReport::Level level) {
    const bool isDark = platform::Appearance::shared().isDark();
    return level == BatchReport::Error ? QColor(isDark ? "#FF6B6B" : "#B00020")
                                       : QColor(isDark ? "#FFC857" : "#8A5A00");
}

void showWarnings(const BatchReport &report, QWidget *window) {
    if (report.lines().empty())
        return;
    auto *dialog = new QMGenericModalController("BatchWarnings");
    QTextCursor text(dialog->findChild<QTextEdit *>()->document());
    for (const BatchReport::Line &line : report.lines()) {
        if (!text.atStart())
            text.insertBlock();
        QTextCharFormat head;
        head.setForeground(colorOf(line.level));
        text.insertText(line.head, head);
        text.insertText(line.text, QTextCharFormat());
    }
    dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Close)->setDefault(true);
    if (window)
        dialog->runModalWithParent(window);
    else
        dialog->runNonmodal();
}
