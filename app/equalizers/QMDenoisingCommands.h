#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// The command for learning a noise, which can then be removed elsewhere.
class QMDenoisingCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMDenoisingCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;
    const platform::CommandTable &commands() const override;

private:
    void sampleNoise();
};

/// The command for the settings of noise reduction. It needs no document.
class QMDenoisingSettings : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMDenoisingSettings)
public:
    const platform::CommandTable &commands() const override;

private:
    void settings();
};
