#include "app/markers/QMEditMarkerController.h"

#include "app/markers/MarkerEditing.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QPushButton>

QMEditMarkerController::QMEditMarkerController(const QMMarker &marker) :
    QMGenericModalController("EditMarker") {
    addMarkerColors(form()->findChild<QComboBox *>("color"));
    _settings.setValues({{"name", marker.name}, {"colorIndex", marker.colorIndex}});
    bindTo(&_settings);
    auto *button = new QPushButton(tr("Delete"));
    button->setAutoDefault(false);
    footer()->insertWidget(0, button);
    connect(button, &QPushButton::clicked, this, [this] { done(Deleted); });
}

void QMEditMarkerController::editMarker(const QMMarker &marker, QWidget *window, const Replace &replace,
                                        bool deleteWhenCancel) {
    auto *dialog = new QMEditMarkerController(marker);
    dialog->runModalWithParent(window, [=](int answer) {
        if (answer == Deleted || (answer == Cancelled && deleteWhenCancel))
            return replace(marker, {});
        if (answer != OK)
            return;
        const QVariantMap entered = dialog->_settings.values();
        QMMarker changed = marker;
        changed.name = entered["name"].toString();
        changed.colorIndex = entered["colorIndex"].toInt();
        replace(marker, changed);
    });
}

#include "moc_QMEditMarkerController.cpp"
