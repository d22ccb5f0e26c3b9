#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// Changes the channels of the current track: converts it to mono or stereo, or splits it.
class QMConversionCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMConversionCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void convertToMono() { convertTo(1, tr("Convert to Mono")); }
    void convertToStereo() { convertTo(2, tr("Convert to Stereo")); }
    void splitTrack();

    void convertTo(int channels, const QString &name);
};
