#pragma once

#include "app/document/QMDocumentCommands.h"
#include "framework/model/QMMarkerList.h"

#include <QCoreApplication>
#include <memory>
#include <vector>

/// Commands that generate markers, change or remove several at once, and exchange them with other programs.
class QMMarkerCommands : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMMarkerCommands)
public:
    using QMDocumentCommands::QMDocumentCommands;

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    // Read and write cue sheets, and tell the user about errors:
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
