#include "framework/controls/ColorButton.h"
#include "framework/controls/QMCurveView.h"
#include "framework/controls/QMDisplaySlider.h"
#include "framework/controls/QMPopUpButton.h"
#include "framework/controls/QMRedButton.h"
#include "framework/controls/QMResizeView.h"
#include "framework/controls/QMSeparatorView.h"
#include "framework/controls/QMSoundLevelIndicator.h"
#include "framework/controls/QMTableView.h"
#include "framework/controls/QMTrashIcon.h"
#include "platform/desktop/Forms.h"

#include <QCoreApplication>

/// Registers our controls that forms use.
static void addFormClasses() {
    using platform::addFormClass;
    addFormClass<ColorButton>("ColorButton");
    addFormClass<QMCurveView>("QMCurveView");
    addFormClass<QMDisplaySlider>("QMDisplaySlider");
    addFormClass<QMPopUpButton>("QMPopUpButton");
    addFormClass<QMRedButton>("QMRedButton");
    addFormClass<QMResizeView>("QMResizeView");
    addFormClass<QMSeparatorView>("QMSeparatorView");
    addFormClass<QMSoundLevelIndicator>("QMSoundLevelIndicator");
    addFormClass<QMTableView>("QMTableView");
    addFormClass<QMTrashIcon>("QMTrashIcon");
}
Q_COREAPP_STARTUP_FUNCTION(addFormClasses)
