#include "framework/formats/Id3Picture.h"

#include "framework/formats/Id3Text.h"

Id3Picture Id3Picture::of(const Cid3Tag &frame) {
    Id3Picture picture;
    const Id3Coding coding(frame.data);
    picture.file = frame.data.mid(1);
    picture.type = picture.file.left(picture.file.indexOf('\0'));
    picture.file.remove(0, picture.type.size() + 1);
    picture.kind = picture.file.isEmpty() ? char(0) : picture.file[0];
    picture.file.remove(0, 1);
    picture.description = coding.takeFrom(picture.file);
    return picture;
}

QByteArray Id3Picture::data() const {
    const Id3Coding coding = Id3Coding::of(description);
    return coding.number() + type + '\0' + kind + coding.encode(description) + coding.end() + file;
}
