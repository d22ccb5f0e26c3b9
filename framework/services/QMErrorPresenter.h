#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <QMessageBox>
#include <QStringList>
#include <functional>
#include <optional>

/// Puts errors, messages and questions in front of the user: as a sheet on a window, or before all windows.
/// Any thread asks, the main thread shows. All text is plain.
class QMErrorPresenter {
    Q_DECLARE_TR_FUNCTIONS(QMErrorPresenter)
public:
    /// Which button ended an alert.
    enum Answer { First = 1000, Second, Third };

    struct Info {
        QString message;
        QString description = {};
        QStringList buttons = {}; ///< up to three; none: "OK"
        QMessageBox::Icon icon = QMessageBox::Warning;
        /// Offers never to show this again, and remembers it under this key of the user defaults once the
        /// user agrees with the first button. From then on that is the answer.
        QString silenceKey = {};
        QString silenceText = {};          ///< what that offer says, where the usual words don't do
        std::optional<Answer> escape = {}; ///< what closing the alert means, if not the last button
    };

    /// Waits for the answer.
    static Answer showInfo(const Info &info);

    /// Doesn't wait. The completion is called on the main thread, also when the window goes without an
    /// answer.
    using Completion = std::function<void(Answer)>;
    static void showInfo(const Info &info, QWidget *window, const Completion &completion = {});

    /// Doesn't wait. Not shown twice at a time.
    static void showMessage(const QString &message, const QString &description = {},
                            QWidget *window = nullptr);
    /// The same. Nothing is shown of work that the user cancelled.
    static void presentError(const platform::Error &error, QWidget *window = nullptr);
    /// The same for what may have gone well: then nothing is shown either.
    static void presentFailure(const platform::Result<> &done);

    /// Waits for a yes or no. With a key the user may have it say yes from then on.
    static bool doContinue(const QString &question, const QString &description, const QString &key = {});
};
