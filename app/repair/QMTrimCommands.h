#pragma once

#include "app/document/QMDocumentCommands.h"

/// The command that removes silence at the ends of the current track.
class QMTrimCommands : public QMDocumentCommands {
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void trimSilence();
};
