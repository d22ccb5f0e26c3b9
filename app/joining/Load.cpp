#include "app/joining/QMJoinFilesController.h"
#include "app/shell/QMVelmoraApplication.h"

namespace {
struct JoinCommands : platform::CommandTarget {
    const platform::CommandTable &commands() const override {
        static const auto table = platform::CommandTable().add("joinFiles:", &JoinCommands::joinFiles);
        return table;
    }
    void joinFiles() { QMJoinFilesController::joinFiles(); }
};
} // namespace

void loadJoining() {
    static JoinCommands commands;
    QMJoinFilesController::addConverter();
    QMVelmoraApplication::sharedInstance().delegate("joinFiles:", &commands);
}
