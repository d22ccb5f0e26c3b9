#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/model/QMMarker.h"
#include "platform/desktop/Settings.h"

#include <optional>

/// Asks for the name and the colour of a marker, where there is no sound yet to show it in.
class QMEditMarkerController : public QMGenericModalController {
    Q_OBJECT
public:
    /// Called with the marker as it was given, and what comes in its place: nothing when it was deleted.
    using Replace = std::function<void(const QMMarker &marker, const std::optional<QMMarker> &by)>;

    /// As a sheet; without a window, the dialog holds up all. A cancel changes nothing, unless the marker was
    /// only made for this: then it is deleted.
    static void editMarker(const QMMarker &marker, QWidget *window, const Replace &replace,
                           bool deleteWhenCancel = false);

private:
    enum { Deleted = -1002 }; ///< an answer beside those of all dialogs

    explicit QMEditMarkerController(const QMMarker &marker);

    platform::DictionarySettings _settings;
};
