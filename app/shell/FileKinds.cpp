#include "app/shell/FileKinds.h"

#include "platform/system/Files.h"

#include <QFileDialog>
#include <QFileInfo>
#include <algorithm>

void offerKinds(QFileDialog &panel, const QString &name, const QList<FileKind> &kinds) {
    QStringList filters;
    for (const FileKind &kind : kinds)
        filters += QString("%1 (*.%2)").arg(kind.title, kind.suffix);
    panel.setNameFilters(filters);

    const auto follow = [&panel, kinds, filters](const QString &filter) {
        const QString suffix = kinds[std::max<qsizetype>(0, filters.indexOf(filter))].suffix;
        const QFileInfo file(panel.selectedFiles().value(0));
        const bool isKnown = std::ranges::any_of(
            kinds, [&](const FileKind &kind) { return kind.suffix == file.suffix().toLower(); });
        panel.setDefaultSuffix(suffix);
        panel.selectFile((isKnown ? file.completeBaseName() : file.fileName()) + '.' + suffix);
    };
    QObject::connect(&panel, &QFileDialog::filterSelected, &panel, follow);
    panel.selectFile(platform::fileNameFor(name, panel.directory().path()));
    follow(filters.value(0));
}
