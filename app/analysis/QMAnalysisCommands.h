#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// Commands that analyse the current track's sound: statistics, spectrum and sonogram.
class QMAnalysisCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMAnalysisCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;

private:
    void waveformStats();
    void spectrum();
    void sonogram();
};
