#include "app/formats/ResourceFork.h"

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "platform/system/Files.h"

#include <QFileInfo>
#include <sys/xattr.h>

using platform::fourChars;

namespace {

constexpr int64_t MostBytes = 16 << 20; // the maximum size of a fork

QByteArray fileAt(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    return file.IsValid() ? file.ReadBytes(MostBytes) : QByteArray();
}

QByteArray attributeOf(const QString &path) {
    constexpr char Name[] = "user.com.apple.ResourceFork";
    const QByteArray file = platform::systemPath(path);
    QByteArray value(std::max<qsizetype>(getxattr(file, Name, nullptr, 0), 0), Qt::Uninitialized);
    value.resize(std::max<qsizetype>(getxattr(file, Name, value.data(), size_t(value.size())), 0));
    return value;
}

/// Returns the fork from a file that stores it for another one. Such files may have several parts, which a
/// list at the beginning describes.
QByteArray unwrapped(const QByteArray &file) {
    constexpr quint32 AppleDouble = 0x00051607, Fork = 2;
    CIOHandle stream(file);
    quint32 magic, id, offset, length;
    quint16 count;
    stream >> magic;
    if (magic != AppleDouble)
        return file;
    stream.SetMarker(24);
    for (stream >> count; count > 0; count--) {
        stream >> id >> offset >> length;
        if (id == Fork)
            return file.mid(offset, length);
    }
    return {};
}

} // namespace

ResourceFork ResourceFork::of(const QString &path) {
    const QFileInfo file(path);
    const QString folder = file.absolutePath() + '/', name = file.fileName();
    const QString places[] = {folder + "._" + name, folder + "__MACOSX/._" + name,
                              folder + ".AppleDouble/" + name, folder + name + "/..namedfork/rsrc",
                              folder + name + "/rsrc"};
    if (const QByteArray fork = attributeOf(path); !fork.isEmpty())
        return ResourceFork(fork);
    for (const QString &place : places)
        if (const QByteArray fork = unwrapped(fileAt(place)); !fork.isEmpty())
            return ResourceFork(fork);
    return {};
}

std::optional<QByteArray> ResourceFork::resource(uint32_t type, int16_t number) const {
    CIOHandle fork(_bytes);
    quint32 data, map, size, found;
    quint16 types, count, references, first, name;
    fork >> data >> map;
    fork.SetMarker(int64_t(map) + 24);
    fork >> types;
    const int64_t list = int64_t(map) + types;
    fork.SetMarker(list);
    fork >> count; // stored minus one, like the other counts
    for (int i = 0; i <= quint16(count) && fork.LastError() == 0; i++) {
        fork.SetMarker(list + 2 + 8 * i);
        fork >> found >> references >> first;
        if (found != type)
            continue;
        for (int j = 0; j <= references && fork.LastError() == 0; j++) {
            fork.SetMarker(list + first + 12 * j);
            qint16 identifier;
            quint32 place;
            fork >> identifier >> name >> place;
            if (identifier != number)
                continue;
            fork.SetMarker(int64_t(data) + (place & 0xFFFFFF));
            fork >> size;
            return fork.ReadBytes(size);
        }
    }
    return {};
}

QString ResourceFork::string(int16_t number) const {
    const QByteArray text = resource(fourChars("STR "), number).value_or(QByteArray());
    return text.isEmpty() ? QString() : QString::fromLatin1(text.mid(1, quint8(text[0])));
}
