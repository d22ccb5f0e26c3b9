#pragma once

#include "app/document/QMDocumentCommands.h"
#include "framework/model/QMSoundSelection.h"

#include <QCoreApplication>

/// Moves the insertion point, or an end of the selection, to a position that the user types.
class QMGoToCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMGoToCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void goTo();
    void extendTo();
    void askForPlace(const QString &title,
                     QMSoundSelection (*selected)(const QMSoundSelection &before, int64_t place));
};
