#include "app/units/OpenUnit.h"

#include "app/units/QMAUWrapper.h"

OpenUnit::OpenUnit(const std::shared_ptr<QMAUWrapper> &unit, QObject *parent) :
    QObject(parent), _unit(unit) {}

OpenUnit::~OpenUnit() = default;

double OpenUnit::value(int) const { return 0; }

void OpenUnit::setValue(int, double) {}

QString OpenUnit::file(int) const { return {}; }

void OpenUnit::setFile(int, const QString &) {}

void OpenUnit::setSettings(const QVariantMap &settings) { _unit->setSettings(settings); }

void OpenUnit::showView(WId) {}

void OpenUnit::hideView() {}

#include "moc_OpenUnit.cpp"
