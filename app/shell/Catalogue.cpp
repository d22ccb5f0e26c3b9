#include "app/shell/Catalogue.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QLocale>

QString Catalogue::translate(const char *context, const char *source, const char *comment, int number) const {
    const QString text = QTranslator::translate(context, source, comment, number);
    return text.isNull() ? QTranslator::translate("keys", source, comment, number) : text;
}

void installCatalogues() {
    auto *english = new Catalogue(qApp);
    if (english->load(":/texts/en.qm"))
        QCoreApplication::installTranslator(english);

    auto *own = new Catalogue(qApp);
    if (!own->load(QLocale(), {}, {}, ":/texts") || own->language() == "en")
        return;
    auto *buttons = new QTranslator(qApp);
    if (buttons->load(QLocale(), "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(buttons);
    QCoreApplication::installTranslator(own);
}
