#pragma once

#include "app/document/QMDocumentCommands.h"
#include "framework/model/QMMarkerList.h"

#include <QCoreApplication>
#include <memory>
#include <vector>

/// Generates the markers of a document, changes and removes many at once, and exchanges them with other
/// programs.
class QMMarkerCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMMarkerCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    // Cue sheets. The user hears of what went wrong.
    void importMarkersFrom(const QString &path) const;
    void exportMarkersTo(const QString &path) const;

private:
    void generateMarkers();
    void modifyMarkers();
    void clearMarkersInSelection();
    void clearAllMarkers();
    void importMarkers();
    void exportMarkers();

    QMMarkerList::Markers markersInSelection() const;
    QMMarkerList::Markers markersToModify() const;
};
