#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"

class QModelIndex;
class QTreeView;

/// Less common settings, as "QMAdvancedPrefsList" names them: a map for each with its key as "pref", and for
/// numbers with "type" "Number", "min" and "max". Their texts have the key with "-Name" and "-Desc" behind
/// it.
class QMAdvancedPrefsPanel : public QMBasicPrefsPanel {
public:
    QMAdvancedPrefsPanel();

private:
    void explain(const QModelIndex &index) const;

    QTreeView *const _table;
};
