#include "platform/system/FileTypes.h"

#include "platform/system/Files.h"

#include <QtEndian>
#include <array>
#include <sys/xattr.h>

namespace platform {

namespace {

const char Attribute[] = "user.com.apple.FinderInfo";

/// The type and the creator, followed by other data of the Mac about the file.
using Facts = std::array<char, 32>;

Facts factsOf(const QByteArray &path) {
    Facts facts = {};
    if (getxattr(path, Attribute, facts.data(), facts.size()) < 0)
        facts = {};
    return facts;
}

} // namespace

FileType fileType(const QString &path) {
    const Facts facts = factsOf(systemPath(path));
    return {qFromBigEndian<uint32_t>(facts.data()), qFromBigEndian<uint32_t>(facts.data() + 4)};
}

void setFileType(const QString &path, FileType type) {
    const QByteArray name = systemPath(path);
    Facts facts = factsOf(name);
    qToBigEndian(type.type, facts.data());
    qToBigEndian(type.creator, facts.data() + 4);
    setxattr(name, Attribute, facts.data(), facts.size(), 0);
}

} // namespace platform
