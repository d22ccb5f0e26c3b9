#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

/// General settings, which fit into no other panel.
class QMGeneralPrefsPanel : public QMBasicPrefsPanel {
    Q_OBJECT
public:
    QMGeneralPrefsPanel();
};
