#pragma once

#include "app/document/QMDocumentCommands.h"

#include <QCoreApplication>

/// Removes the selection, or everything outside it.
class QMRemovalCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMRemovalCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void clear();
    void deleteAll();
    void silence();
    void crop();
};
