#pragma once

#include "app/document/SoundContents.h"

#include <QCoreApplication>
#include <QFileDialog>
#include <QVariantMap>
#include <functional>
#include <map>
#include <memory>
#include <vector>

class QComboBox;
class QLineEdit;
class QMSoundFormat;
class QMTrack;

/// The panel in which the user chooses where to save sound, in which format, and how that writes. It warns of
/// formats that can't keep everything.
class QMSoundSaveController : public QFileDialog {
    Q_DECLARE_TR_FUNCTIONS(QMSoundSaveController)
public:
    using Format = std::shared_ptr<const QMSoundFormat>;

    /// Begins with the format that the metadata came with; null: with the first one.
    QMSoundSaveController(const SoundContents &contents, QWidget *window);

    void setFormat(const Format &format);
    /// Proposes a name, which gets the extension of the format.
    void setName(const QString &name);
    /// Lets names keep the extension of the document's file while the format stays, even if another kind of
    /// file has it first.
    void setOwnExtension(const QString &extension) { _ownExtension = extension; }

    const Format &format() const { return _format; }
    /// Of the metadata, in the format's settings (Changes.h).
    QVariantMap changes() const;

    void accept() override;

    /// A sentence as it is, several as a list.
    static QString warningStringForWarnings(const QStringList &warnings);

protected:
    void showEvent(QShowEvent *event) override;
    /// Goes on at once, or when the user doesn't mind what the format can't keep.
    void whenFaithful(const std::function<void()> &goOn);
    /// Of what the user typed: with an extension of the format, in place of another format's.
    virtual QString fileName(const QString &typed) const;

private:
    bool hasExtension(const QString &extension) const;
    void selectName();
    void dropOldExtension(const QString &text);
    Format formatOf(const QString &name) const;
    void addAccessory();
    QVariantMap metadata() const;
    void settings();
    void showWarning();
    void showWhetherFaithful();

    const std::vector<Format> _formats;
    const SoundContents _contents;
    std::map<Format, QVariantMap> _changes;
    Format _format;
    QString _ownExtension;
    QStringList _warnings; ///< what the file would lack
    QLineEdit *_name = nullptr;
    QComboBox *_formatsButton = nullptr;
    QWidget *_settingsButton = nullptr;
    QWidget *_warningButton = nullptr;
};
