#pragma once

#include "platform/desktop/Commands.h"

class QMSoundDocument;

/// Some of the commands of a sound document, which asks one of these after the other.
class QMDocumentCommands : public platform::CommandTarget {
public:
    explicit QMDocumentCommands(QMSoundDocument &document) : _document(document) {}

    void setNextTarget(platform::CommandTarget *next) { _next = next; }
    platform::CommandTarget *nextTarget() const override {
        return _next ? _next : platform::CommandTarget::nextTarget();
    }
    /// Unless told otherwise, the current track has to have some sound.
    bool validate(platform::CommandItem &item) override;
    /// On something that will change the document, so that it counts as edited already.
    virtual bool isWorking() const { return false; }
    /// Ends that, as Document's.
    virtual void finishWork(const std::function<void(bool)> &finished) { finished(true); }

protected:
    QMSoundDocument &_document;

private:
    platform::CommandTarget *_next = nullptr;
};
