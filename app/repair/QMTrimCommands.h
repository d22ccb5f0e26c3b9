#pragma once

#include "app/document/QMDocumentCommands.h"

/// Removes the silence around the current track.
class QMTrimCommands : public QMDocumentCommands {
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;

private:
    void trimSilence();
};
