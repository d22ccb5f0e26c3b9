#pragma once

#include "platform/base/Result.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QElapsedTimer>

/// Installs and removes the virtual output when the user wants it, and reports the result.
class QMDriverCommunicator : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMDriverCommunicator)
public:
    static QMDriverCommunicator &sharedInstance();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    void toggleInstallation();
    /// Offers to install the virtual output if it is missing. Called when somebody wants to record from it.
    /// Asks at most once in half a minute.
    void checkVVDInstalled();

private:
    void installVVD();
    void uninstallVVD();
    struct Texts {
        QString success, successDescription, failure;
    };
    void run(platform::Result<> (*change)(), const Texts &texts);

    bool _isChanging = false; ///< an installation or removal is running in the background
    QElapsedTimer _offered;
};
