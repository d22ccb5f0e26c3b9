#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"
#include "platform/system/Volumes.h"

#include <QFile>
#include <QTimer>

class QTreeWidget;
class QTreeWidgetItem;

/// Lets the user choose the volume for temporary files. The list follows volumes that are mounted or removed.
class QMTempFilesPrefsPanel : public QMBasicPrefsPanel {
    Q_OBJECT
public:
    QMTempFilesPrefsPanel();
    void didSelect() override { buildVolumesList(); }
    void didUnselect() override { _whileAnswersLack.stop(); }

private:
    struct Asked {
        QTreeWidgetItem *row;
        bool isLocal;
        platform::VolumeAnswer answer;
    };
    void followMounts();
    void buildVolumesList();
    void addChoice(const QString &name, const QString &identifier);
    void addVolume(const platform::Volume &volume);
    void showAnswers();
    void showChoice();
    void showVolumeInUse();
    void take(const QTreeWidgetItem *row);
    QTreeWidgetItem *rowWith(int role, const QVariant &value) const;
    const QTreeWidgetItem *largestVolume() const;

    QTreeWidget *const _list;
    std::vector<Asked> _asked; ///< volumes that haven't answered yet
    QTimer _whileAnswersLack;
    QFile _mounts;
    bool _isSetting = false; ///< the list is being changed by the panel, not by the user
};
