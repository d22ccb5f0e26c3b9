#include "app/preferences/QMBasicPrefsPanel.h"

#include "platform/desktop/Binder.h"
#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Forms.h"

QMBasicPrefsPanel::QMBasicPrefsPanel(const QString &form) :
    QMBasicPrefsPanel(form, new platform::DefaultsSettings) {}

QMBasicPrefsPanel::QMBasicPrefsPanel(const QString &form, platform::Settings *settings) :
    _settings(settings) {
    settings->setParent(this);
    platform::loadForm(form, this);
    new platform::Binder(this, settings);
}
