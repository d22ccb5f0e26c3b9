#include "app/shell/QMVelmoraApplication.h"

#include "platform/base/Log.h"

#include <QMessageBox>
#include <QTimer>
#include <clocale>

QMVelmoraApplication::QMVelmoraApplication(int &argc, char **argv) : QApplication(argc, argv) {
    // QApplication has just taken over the desktop's locale: numbers in files keep their point all the same.
    setlocale(LC_NUMERIC, "C");
    setApplicationName("VelmoraPro");
    setApplicationDisplayName("Velmora Pro");
}

static void showException(const QString &reason) {
    qCWarning(platform::logger) << "exception:" << reason;
    auto *alert = new QMessageBox(QMessageBox::Warning, QMVelmoraApplication::applicationDisplayName(),
                                  QMVelmoraApplication::tr("An exception was raised"), QMessageBox::Ok,
                                  QApplication::activeWindow());
    alert->setInformativeText(reason);
    alert->setTextFormat(Qt::PlainText);
    alert->setAttribute(Qt::WA_DeleteOnClose);
    alert->open();
}

bool QMVelmoraApplication::notify(QObject *receiver, QEvent *event) {
    QString reason;
    try {
        return QApplication::notify(receiver, event);
    } catch (const std::exception &exception) {
        reason = QString::fromUtf8(exception.what());
    } catch (...) {
        reason = tr("Unknown reason");
    }
    // Not from within the event that failed: its receiver may be half way through something.
    QTimer::singleShot(0, this, [reason] { showException(reason); });
    return false;
}

#include "moc_QMVelmoraApplication.cpp"
