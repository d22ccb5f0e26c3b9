#include "app/preferences/QMGeneralPrefsPanel.h"

#include <QComboBox>

QMGeneralPrefsPanel::QMGeneralPrefsPanel() : QMBasicPrefsPanel("GeneralPrefPane") {
    auto *depth = findChild<QComboBox *>("depth");
    for (const int bytes : {1, 2, 3})
        depth->addItem(tr("%1 bit").arg(8 * bytes), bytes);
    depth->addItem(tr("32 bit, floating point"), 4);
    auto *channels = findChild<QComboBox *>("channels");
    channels->addItem(tr("Mono"), 1);
    channels->addItem(tr("Stereo"), 2);
}

#include "moc_QMGeneralPrefsPanel.cpp"
