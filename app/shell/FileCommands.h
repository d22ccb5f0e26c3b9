#pragma once

#include "platform/desktop/Commands.h"

/// New, Open and Open Recent: commands of the application.
class FileCommands : public platform::CommandTarget {
public:
    static FileCommands &shared();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void newDocument();
    void openDocument();
    void openRecentDocument(const platform::CommandItem &item);
    void clearRecentDocuments();
};
