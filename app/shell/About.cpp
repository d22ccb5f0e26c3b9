#include "app/shell/About.h"

#include "app/shell/QMVelmoraApplication.h"

#include <QIcon>
#include <QLabel>
#include <QMessageBox>

static constexpr QSize IconSize(96, 96);

static constexpr const char *Libraries[][2] = {{"Qt", "LGPL 3"},
                                               {"PipeWire", "MIT"},
                                               {"FLAC, Ogg, Vorbis", "BSD"},
                                               {"mpg123", "LGPL 2.1"},
                                               {"TagLib", "LGPL 2.1"},
                                               {"libavutil", "LGPL 2.1"},
                                               {"SoX Resampler", "LGPL 2.1"},
                                               {"lilv, serd, sord, sratom", "ISC"},
                                               {"ICU", "Unicode"},
                                               {"curl", "curl"},
                                               {"OpenSSL", "Apache 2.0"},
                                               {"GIFLIB", "MIT"},
                                               {"zlib", "zlib"}};

void showAbout(QWidget *window) {
    QStringList lines;
    for (const auto &[name, license] : Libraries)
        lines.append(QString("%1 (%2)").arg(name, license));

    auto *about =
        new QMessageBox(QMessageBox::NoIcon, QMVelmoraApplication::tr("About Velmora Pro"),
                        QApplication::applicationDisplayName() + ' ' + QApplication::applicationVersion(),
                        QMessageBox::Ok, window);
    about->setAttribute(Qt::WA_DeleteOnClose);
    about->setTextFormat(Qt::PlainText);
    QFont bold = about->font();
    bold.setBold(true);
    about->findChild<QLabel *>("qt_msgbox_label")->setFont(bold);
    about->setIconPixmap(QApplication::windowIcon().pixmap(IconSize, about->devicePixelRatio()));
    about->setInformativeText(QMVelmoraApplication::tr("Audio editor") + "\n\n" +
                              QMVelmoraApplication::tr("Made with these libraries, and their licenses:") +
                              '\n' + lines.join('\n'));
    about->open();
}
