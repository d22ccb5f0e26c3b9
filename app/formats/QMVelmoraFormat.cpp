#include "app/formats/QMVelmoraFormat.h"

#include "app/formats/QMVelmoraReader.h"
#include "app/formats/QMVelmoraWriter.h"

std::unique_ptr<QMSoundFormatReader> QMVelmoraFormat::reader() const {
    return std::make_unique<QMVelmoraReader>();
}

std::unique_ptr<QMSoundFormatWriter> QMVelmoraFormat::writer() const {
    return std::make_unique<QMVelmoraWriter>();
}
