#include "app/batch/OutputPlaces.h"

#include "platform/system/Files.h"
#include "platform/system/Trash.h"

#include <QDir>
#include <QFileInfo>
#include <cerrno>

using platform::Result;

OutputPlaces::OutputPlaces(const std::vector<BatchFile> &sources) {
    for (const BatchFile &source : sources)
        _taken.insert(source.state.id());
}

/// Returns "Song.wav", "Song-2.wav", "Song-3.wav" and so on.
static QString numbered(const QString &name, int number) {
    const QFileInfo file(name);
    const QString end = file.suffix().isEmpty() ? QString() : '.' + file.suffix();
    return number == 1 ? name : name.chopped(end.size()) + '-' + QString::number(number) + end;
}

Result<OutputPlaces::Placed> OutputPlaces::place(const QString &finished, const QString &name,
                                                 const BatchFile &source, bool keepsSource) {
    const std::lock_guard lock(_mutex);
    const QDir folder = QFileInfo(finished).dir();
    const QString wanted = folder.filePath(name);
    const FileState old = FileState::of(wanted);
    const bool isOwn = old.isSameFile(source.state) && !keepsSource;
    const bool mayReplace = QFileInfo(wanted).isFile() && (isOwn || !_taken.contains(old.id()));
    const bool isReplaced = mayReplace && platform::replaceAndTrash(finished, wanted);

    QString path = wanted;
    for (int number = 1; !isReplaced; number++) {
        path = folder.filePath(numbered(name, number));
        const Result<> moved = platform::moveToFreePath(finished, path);
        if (moved)
            break;
        if (moved.error().code != EEXIST)
            return moved.error();
    }
    _taken.insert(FileState::of(path).id());
    const Old kept = mayReplace ? StaysHere : None, replaced = isOwn ? SourceInTrash : InTrash;
    return Placed{QFileInfo(path).fileName(), isReplaced ? replaced : kept};
}
