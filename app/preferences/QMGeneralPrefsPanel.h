#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

/// Settings that have no other place.
class QMGeneralPrefsPanel : public QMBasicPrefsPanel {
    Q_OBJECT
public:
    QMGeneralPrefsPanel();
};
