#pragma once

#include "app/shell/QMPaletteDelegate.h"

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

/// A palette to repair the clicks of the current track, one after the other: it finds the next one, shows it
/// closely, plays it as it is and as it would be, and repairs it. All that has keys, too.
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
    /// What lies around the selection, as it is or repaired.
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
    std::shared_ptr<QMTrack> track() const; ///< null: there is none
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
    std::weak_ptr<void> _search; ///< lives as long as one is under way
};
