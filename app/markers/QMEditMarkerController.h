#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/model/QMMarker.h"
#include "platform/desktop/Settings.h"

#include <optional>

/// Asks for the name and the colour of a marker. Used while there is no sound yet in which to show the
/// marker.
class QMEditMarkerController : public QMGenericModalController {
    Q_OBJECT
public:
    /// Called with the original marker and its replacement, which is empty if the marker was deleted.
    using Replace = std::function<void(const QMMarker &marker, const std::optional<QMMarker> &by)>;

    /// Shows the dialog as a sheet, or as an application-modal dialog without a window. Cancelling changes
    /// nothing. But with `deleteWhenCancel`, which is for a marker that was just created, it deletes the
    /// marker.
    static void editMarker(const QMMarker &marker, QWidget *window, const Replace &replace,
                           bool deleteWhenCancel = false);

private:
    enum { Deleted = -1002 }; ///< an additional answer of this dialog

    explicit QMEditMarkerController(const QMMarker &marker);

    platform::DictionarySettings _settings;
};
