#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <QMessageBox>
#include <QStringList>
#include <functional>
#include <optional>

/// Shows errors, messages and questions, either as a sheet on a window or in front of all windows. Any thread
/// may call these functions; the main thread shows the alert. All texts are plain text.
class QMErrorPresenter {
    Q_DECLARE_TR_FUNCTIONS(QMErrorPresenter)
public:
    /// The button that closed an alert.
    enum Answer { First = 1000, Second, Third };

    struct Info {
        QString message;
        QString description = {};
        QStringList buttons = {}; ///< up to three; if empty, there is one button "OK"
        QMessageBox::Icon icon = QMessageBox::Warning;
        /// If set, the alert offers not to be shown again. If the user agrees and presses the first button,
        /// this is stored under the key in the user defaults, and from then on the first button is the
        /// answer.
        QString silenceKey = {};
        QString silenceText = {}; ///< the text of that offer; if empty, the usual one
        /// The answer when the alert is closed without a button; by default, the last button.
        std::optional<Answer> escape = {};
    };

    /// Shows an alert and waits for the answer.
    static Answer showInfo(const Info &info);

    /// Shows an alert and returns at once. The completion is called on the main thread, also when the window
    /// is closed without an answer.
    using Completion = std::function<void(Answer)>;
    static void showInfo(const Info &info, QWidget *window, const Completion &completion = {});

    /// Shows a message and returns at once. A message that is already visible isn't shown again.
    static void showMessage(const QString &message, const QString &description = {},
                            QWidget *window = nullptr);
    /// Does the same for an error. The error of cancelled work isn't shown.
    static void presentError(const platform::Error &error, QWidget *window = nullptr);
    /// Does the same if the result is an error, and nothing otherwise.
    static void presentFailure(const platform::Result<> &done);

    /// Asks a question and waits for the answer. With a key, the user can choose that the answer is always
    /// yes.
    static bool doContinue(const QString &question, const QString &description, const QString &key = {});
};
