/*
 * Adds two formats, and a third if one is given, to the shared format manager on construction and
 * takes the same ones out again on destruction.
 */
#pragma once

#include "app/formats/QMVelmoraFormat.h"
#include "app/formats/QMWaveFormat.h"
#include "framework/formats/QMSoundFormatManager.h"

/// Registers a few formats for as long as the object lives.
struct KnownFormats {
    explicit KnownFormats(const QMSoundFormatManager::Format &another = nullptr) {
        if (another)
            formats.push_back(another);
        for (const auto &format : formats)
            QMSoundFormatManager::sharedInstance().addFormat(format);
    }
    ~KnownFormats() {
        for (const auto &format : formats)
            QMSoundFormatManager::sharedInstance().removeFormat(format);
    }
    // A copy would remove the same formats a second time when it is destroyed.
    KnownFormats(const KnownFormats &) = delete;
    KnownFormats &operator=(const KnownFormats &) = delete;

    const QMSoundFormatManager::Format velmora = std::make_shared<QMVelmoraFormat>();
    const QMSoundFormatManager::Format wave = std::make_shared<QMWaveFormat>();
    // Has to stay below velmora and wave, because members are initialised in the order of their
    // declaration.
    QMSoundFormatManager::Formats formats = {velmora, wave};
};
