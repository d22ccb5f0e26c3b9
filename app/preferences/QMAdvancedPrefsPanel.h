#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

class QModelIndex;
class QTreeView;

/// A table of less common settings. "QMAdvancedPrefsList" has a map for each of them: "pref" is its key. For
/// numbers, "type" is "Number", and "min" and "max" are the limits. The texts of a setting have its key with
/// "-Name" and "-Desc" appended.
class QMAdvancedPrefsPanel : public QMBasicPrefsPanel {
public:
    QMAdvancedPrefsPanel();

private:
    void explain(const QModelIndex &index) const;

    QTreeView *const _table;
};
