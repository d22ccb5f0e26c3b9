/*
 * Works out a file's name and ending from its path whenever asked, while the type codes are
 * settled once, in the constructor.
 */
#include "framework/base/CFileRec.h"

#include <QFileInfo>

using platform::FileType;

CFileRec::CFileRec(const QString &path, FileType codes) :
    _path(path), _codes(codes == FileType() ? platform::fileType(path) : codes) {}

QString CFileRec::GetName() const { return QFileInfo(_path).fileName(); }

QString CFileRec::GetNameEnd() const {
    const QString name = GetName();
    const qsizetype dot = name.lastIndexOf('.');
    return dot > 0 ? name.mid(dot + 1).toLower() : QString();
}
