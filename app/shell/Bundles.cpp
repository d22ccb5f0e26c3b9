#include "app/shell/Bundles.h"

#include "platform/base/Log.h"

#include <QCoreApplication>
#include <QDir>
#include <QLibrary>

QString builtInBundles() { return QCoreApplication::applicationDirPath() + "/../plugins"; }

void loadBundles(const QString &folder) {
    for (const QFileInfo &bundle :
         QDir(folder).entryInfoList({}, QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
        if (bundle.suffix() != "bundle")
            continue;
        QLibrary library(bundle.filePath() + '/' + bundle.completeBaseName() + ".so");
        if (const QFunctionPointer loadPlug = library.resolve("loadPlug"))
            loadPlug();
        else
            qCWarning(platform::logger) << "Skipped" << bundle.filePath() << library.errorString();
    }
}
