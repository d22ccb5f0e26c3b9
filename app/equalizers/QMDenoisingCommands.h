#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// Has the noise learned that is to be taken out elsewhere.
class QMDenoisingCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMDenoisingCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;
    const platform::CommandTable &commands() const override;

private:
    void sampleNoise();
};

/// Asks how noise is taken out. It needs no document.
class QMDenoisingSettings : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMDenoisingSettings)
public:
    const platform::CommandTable &commands() const override;

private:
    void settings();
};
