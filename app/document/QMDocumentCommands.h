#pragma once

#include "platform/desktop/Commands.h"

class QMSoundDocument;

/// A group of commands of a sound document. The document asks its groups one after the other.
class QMDocumentCommands : public platform::CommandTarget {
public:
    explicit QMDocumentCommands(QMSoundDocument &document) : _document(document) {}

    void setNextTarget(platform::CommandTarget *next) { _next = next; }
    platform::CommandTarget *nextTarget() const override {
        return _next ? _next : platform::CommandTarget::nextTarget();
    }
    /// Returns whether the command can be done now. By default, the current track has to have some sound.
    bool validate(platform::CommandItem &item) override;
    /// Returns whether work that will change the document is going on. The document then counts as edited.
    virtual bool isWorking() const { return false; }
    /// Ends that work, as Document::finishWork does.
    virtual void finishWork(const std::function<void(bool)> &finished) { finished(true); }

protected:
    QMSoundDocument &_document;

private:
    platform::CommandTarget *_next = nullptr;
};
