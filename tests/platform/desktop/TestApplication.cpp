#include "tests/platform/desktop/TestApplication.h"

#include "tests/support/Application.h"

std::unique_ptr<QCoreApplication> makeApplication(int &argc, char **argv) {
    return std::make_unique<TestApplication>(argc, argv);
}

const platform::CommandTable &TestApplication::commands() const {
    static const platform::CommandTable table = platform::CommandTable()
                                                    .add("newDocument:", &TestApplication::newDocument)
                                                    .add("cut:", &TestApplication::cut);
    return table;
}
