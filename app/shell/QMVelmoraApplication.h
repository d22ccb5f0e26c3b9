#pragma once

#include <QApplication>

/// The application object.
class QMVelmoraApplication : public QApplication {
    Q_OBJECT
public:
    QMVelmoraApplication(int &argc, char **argv);

    /// An exception that passed through Qt's event loop would end it, and with it all unsaved work. So what
    /// an event's handler lets out becomes an alert here.
    bool notify(QObject *receiver, QEvent *event) override;
};
