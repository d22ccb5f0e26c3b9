#pragma once

#include "framework/inputs/QMSoundSourceFactory.h"

/// Creates sources for the sound of other programs. Its settings contain the program that the user has
/// chosen, and are remembered.
class QMSystemRecorderSourceFactory : public QMSoundSourceFactory,
                                      public std::enable_shared_from_this<QMSystemRecorderSourceFactory> {
public:
    QMSystemRecorderSourceFactory();

    QWidget *makeSettingsView() override;
    void setSettings(const QVariantMap &settings) override;

private:
    std::shared_ptr<QMRecorderSource> makeSource() override;
};
