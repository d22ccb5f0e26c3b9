#pragma once

#include <QVariantMap>

/// Whose sound is recorded. Without an id it is that of all programs but the editor.
struct RecordedProgram {
    QString id = {}; ///< platform::AudioProgram's, or that of the virtual output
    QString name = {};

    /// The one that the user has chosen last, in any window; kept for the next time.
    static RecordedProgram chosen();
    void choose() const;
    /// The notice that another one is.
    static constexpr const char *Chosen = "RecordedProgram-Chosen";

    static RecordedProgram fromSettings(const QVariantMap &settings);
    QVariantMap settings() const;

    QString title() const { return name.isEmpty() ? id : name; }
    /// Whether it can be heard now.
    bool isThere() const;
};
