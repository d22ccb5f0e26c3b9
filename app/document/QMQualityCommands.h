#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// Changes the sample rate and the depth of a document.
class QMQualityCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMQualityCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void characteristics();
};
