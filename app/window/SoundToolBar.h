#pragma once

#include "app/display/ArrangedToolBar.h"

class QMSoundDocument;

/// The toolbar of a sound window.
class SoundToolBar : public ArrangedToolBar {
    Q_OBJECT
public:
    explicit SoundToolBar(QMSoundDocument &document);

private:
    static std::vector<Item> itemsFor(QMSoundDocument &document);
};
