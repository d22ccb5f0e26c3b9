#pragma once

#include "platform/desktop/Commands.h"

#include <QApplication>
#include <QStringList>

/// An application that performs commands, like that of the editor.
class TestApplication : public QApplication, public platform::CommandTarget {
public:
    using QApplication::QApplication;
    const platform::CommandTable &commands() const override;

    QStringList done;

private:
    void newDocument() { done << "newDocument:"; }
    void cut() { done << "cut:"; }
};
