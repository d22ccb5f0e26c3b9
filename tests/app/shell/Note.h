#pragma once

#include "app/shell/Document.h"
#include "app/shell/Documents.h"
#include "platform/events/Undo.h"
#include "platform/system/Files.h"
#include "tests/support/Hands.h"

#include <QFile>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QWidget>
#include <semaphore>

/// A document of plain text.
class Note : public Document {
public:
    static std::shared_ptr<Note> make(const QString &path = {}) {
        const auto note = std::make_shared<Note>(std::make_shared<platform::Undo>());
        if (!path.isEmpty())
            note->setPath(path);
        Documents::shared().add(note);
        note->showWindow();
        return note;
    }
    explicit Note(const std::shared_ptr<platform::Undo> &undo) : Document(undo), steps(undo) {}

    void write(const QString &newText) {
        steps->breakGroup();
        steps->add([this, old = text] { write(old); });
        steps->setName("Typing");
        text = newText;
    }

    const std::shared_ptr<platform::Undo> steps;
    QString text;
    QString chosenPath;                            ///< the answer to the next question for a path
    std::counting_semaphore<> *mayWrite = nullptr; ///< if set, files are written only after it was acquired

protected:
    struct Window : QWidget, platform::CommandTarget {
        explicit Window(Note *note) : note(note) {}
        const platform::CommandTable &commands() const override {
            static const platform::CommandTable none;
            return none;
        }
        CommandTarget *nextTarget() const override { return note; }
        Note *note;
    };
    QWidget *makeWindow() override { return new Window(this); }

    Writing prepareToWrite(const QString &path, SaveKind) override {
        return [path, text = text, mayWrite = mayWrite] {
            if (mayWrite)
                mayWrite->acquire();
            return platform::writeFile(path, text.toUtf8());
        };
    }
    void askForPath(SaveKind, const std::function<void(const QString &)> &chosen) override {
        chosen(chosenPath);
    }
};

inline QString textIn(const QString &path) {
    return QString::fromUtf8(platform::readFile(path).value_or("there is none"));
}

/// Presses a button of the next sheet and returns the question that it asked.
inline QString answer(const QString &button) {
    if (!comesTrue([] { return dialogInFront() && dialogInFront()->isVisible(); }))
        return "nothing was asked";
    QWidget *dialog = dialogInFront();
    const QString question = qobject_cast<QMessageBox *>(dialog)->text();
    click(dialog, button);
    comesTrue([dialog] { return dialogInFront() != dialog; });
    return question;
}
