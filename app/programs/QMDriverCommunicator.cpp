#include "app/programs/QMDriverCommunicator.h"

#include "app/programs/VirtualOutput.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/events/Threads.h"

using platform::CommandItem;
using platform::CommandTable;

QMDriverCommunicator &QMDriverCommunicator::sharedInstance() {
    static QMDriverCommunicator communicator;
    return communicator;
}

const CommandTable &QMDriverCommunicator::commands() const {
    static const CommandTable table =
        CommandTable().add("toggleInstallation:", &QMDriverCommunicator::toggleInstallation);
    return table;
}

bool QMDriverCommunicator::validate(CommandItem &item) {
    item.title =
        VirtualOutput::isInstalled() ? tr("Remove Recording Output...") : tr("Install Recording Output...");
    return !_isChanging;
}

void QMDriverCommunicator::toggleInstallation() {
    VirtualOutput::isInstalled() ? uninstallVVD() : installVVD();
}

void QMDriverCommunicator::installVVD() {
    run(&VirtualOutput::install,
        {tr("The recording output is installed"),
         tr("Let programs play on “%1”, in the sound settings of your desktop, to record them together. You "
            "hear them as before.")
             .arg(VirtualOutput::name()),
         tr("The recording output could not be installed")});
}

void QMDriverCommunicator::uninstallVVD() {
    const QMErrorPresenter::Info question = {
        .message = tr("Remove the recording output?"),
        .description =
            tr("Programs that play on “%1” go on at your usual output.").arg(VirtualOutput::name()),
        .buttons = {tr("Remove"), tr("Cancel")}};
    QMErrorPresenter::showInfo(question, nullptr, [this](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::First)
            run(&VirtualOutput::uninstall, {tr("The recording output has been removed"),
                                            {},
                                            tr("The recording output could not be removed")});
    });
}

void QMDriverCommunicator::run(platform::Result<> (*change)(), const Texts &texts) {
    if (_isChanging)
        return;
    _isChanging = true;
    platform::async([=, this] {
        const platform::Result<> done = change();
        platform::inMainAsync([=, this] {
            _isChanging = false;
            if (!done)
                return QMErrorPresenter::showMessage(texts.failure, done.error().text);
            QMErrorPresenter::showInfo({.message = texts.success,
                                        .description = texts.successDescription,
                                        .icon = QMessageBox::Information},
                                       nullptr);
        });
    });
}

void QMDriverCommunicator::checkVVDInstalled() {
    constexpr int Pause = 30'000;
    const bool isOffered = _offered.isValid() && !_offered.hasExpired(Pause);
    if (_isChanging || isOffered || VirtualOutput::isThere())
        return;
    _offered.start();
    // "Do not show this again" applies to the first button, which therefore means no.
    const QMErrorPresenter::Info offer = {
        .message = tr("The recording output is not installed"),
        .description =
            tr("“%1”, from which you record, is part of it. Install it now?").arg(VirtualOutput::name()),
        .buttons = {tr("Cancel"), tr("Install")},
        .silenceKey = "QMCheckVVD",
        .escape = QMErrorPresenter::First};
    QMErrorPresenter::showInfo(offer, nullptr, [this](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::Second)
            installVVD();
    });
}
