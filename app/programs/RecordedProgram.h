#pragma once

#include <QVariantMap>

/// The program whose sound is recorded. Without an id, it stands for all programs except the editor.
struct RecordedProgram {
    QString id = {}; ///< that of platform::AudioProgram, or of the virtual output
    QString name = {};

    /// Returns the program that the user chose last in any window. The choice is remembered.
    static RecordedProgram chosen();
    void choose() const;
    /// Posted when another program has been chosen.
    static constexpr const char *Chosen = "RecordedProgram-Chosen";

    static RecordedProgram fromSettings(const QVariantMap &settings);
    QVariantMap settings() const;

    QString title() const { return name.isEmpty() ? id : name; }
    /// Returns whether the program can be heard at the moment.
    bool isThere() const;
};
