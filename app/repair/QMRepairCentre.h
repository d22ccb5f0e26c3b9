#pragma once

#include "app/shell/QMPaletteDelegate.h"
#include "framework/model/QMSoundSelection.h"

#include <QCoreApplication>
#include <QPointer>
#include <QTimer>

class QComboBox;
class QMDisplaySlider;
class QMPlayer;
class QMRepairView;
class QMSoundDocument;
class QMTrack;
class QPushButton;
class QSlider;

namespace platform {
struct Notice;
}

/// A palette for repairing the clicks of the current track. It finds the next click, shows it closely, plays
/// it before and after the repair, and repairs it. All of this also works with keys.
class QMRepairCentre : public QMPaletteDelegate {
    Q_DECLARE_TR_FUNCTIONS(QMRepairCentre)
public:
    QMRepairCentre();
    ~QMRepairCentre() override;

    const platform::CommandTable &commands() const override;

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    /// A preview of the selection with the sound around it, either original or repaired.
    struct Preview {
        QPushButton *button;
        QString title;
        bool isRepaired;
        std::shared_ptr<QMPlayer> player = nullptr;
    };

    void toggle();
    void bindControls();
    void followDocument();
    void showTrack();
    void showSelection();
    std::shared_ptr<QMTrack> track() const; ///< null if there is none
    bool canRepair() const;

    void findNext();
    void togglePreview(Preview &preview);
    void startPreview(Preview &preview);
    void stopPreview(Preview &preview);
    void showPreviews(const platform::Notice &);
    void interpolate(int channels);
    void chooseChannels(int channels);
    void moveSelection();
    double step() const;
    double zoom() const;

    QPointer<QMSoundDocument> _document;
    QMRepairView *_view;
    QMDisplaySlider *_speed;
    QSlider *_zoom;
    QComboBox *_channels;
    QPushButton *_find, *_interpolate;
    Preview _original, _repaired;
    QTimer _shuttle;
    QMSoundSelection _repairedPlace;
    std::weak_ptr<void> _search; ///< exists while a search is running
};
