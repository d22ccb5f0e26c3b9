#pragma once

#include "platform/base/Result.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QElapsedTimer>

/// Installs and removes the virtual output as the user wishes, and tells how that went.
class QMDriverCommunicator : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMDriverCommunicator)
public:
    static QMDriverCommunicator &sharedInstance();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    void toggleInstallation();
    /// For who wants to record from the output. Offers to install it if it isn't there, at most once in half
    /// a minute.
    void checkVVDInstalled();

private:
    void installVVD();
    void uninstallVVD();
    struct Texts {
        QString success, successDescription, failure;
    };
    void run(platform::Result<> (*change)(), const Texts &texts);

    bool _isChanging = false; ///< in the background
    QElapsedTimer _offered;
};
