#include "app/shell/OpenBehind.h"

#include <QWidget>

static int wanted = 0;

OpenBehind::OpenBehind() { ++wanted; }
OpenBehind::~OpenBehind() { --wanted; }

bool OpenBehind::isWanted() { return wanted > 0; }

void OpenBehind::show(QWidget &window) {
    window.setAttribute(Qt::WA_ShowWithoutActivating); // until the window comes to the front
    window.show();
    window.lower();
}
