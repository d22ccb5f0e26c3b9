#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

#include <QCoreApplication>

struct VersionInfo;

/// The settings for updates, and the result of the last check. A check that starts here shows its messages on
/// this window.
class QMUpdatesPrefsPanel : public QMBasicPrefsPanel {
    Q_DECLARE_TR_FUNCTIONS(QMUpdatesPrefsPanel)
public:
    QMUpdatesPrefsPanel();
    void didSelect() override;

private:
    void checkNow();
    void startDownload(const VersionInfo &info);
};
