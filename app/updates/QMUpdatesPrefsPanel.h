#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

#include <QCoreApplication>

struct VersionInfo;

/// When to look for new versions, and what came of the last look. A check from here shows all on this window.
class QMUpdatesPrefsPanel : public QMBasicPrefsPanel {
    Q_DECLARE_TR_FUNCTIONS(QMUpdatesPrefsPanel)
public:
    QMUpdatesPrefsPanel();
    void didSelect() override;

private:
    void checkNow();
    void startDownload(const VersionInfo &info);
};
