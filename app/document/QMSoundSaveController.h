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

/// The panel in which the user chooses where and in which format to save sound, with the format's settings.
/// It warns of formats that can't keep everything.
class QMSoundSaveController : public QFileDialog {
    Q_DECLARE_TR_FUNCTIONS(QMSoundSaveController)
public:
    using Format = std::shared_ptr<const QMSoundFormat>;

    /// Proposes the format from which the metadata came, or the first one if there is none.
    QMSoundSaveController(const SoundContents &contents, QWidget *window);

    void setFormat(const Format &format);
    /// Proposes a name, to which the format's extension is added.
    void setName(const QString &name);
    /// Lets names keep the extension of the document's file while the format stays, even if another kind of
    /// file has it first.
    void setOwnExtension(const QString &extension) { _ownExtension = extension; }

    /// Sets what tells whether a choice copies the whole sound of the document's file as it is.
    void setIsCopied(const std::function<bool(const SaveChoice &)> &isCopied) { _isCopied = isCopied; }

    const Format &format() const { return _format; }
    /// Returns the changes of the metadata that the user made in the format's settings (see Changes.h).
    QVariantMap changes() const;

    void accept() override;

    /// Returns a single warning as it is, and several as a list.
    static QString warningStringForWarnings(const QStringList &warnings);

protected:
    void showEvent(QShowEvent *event) override;
    /// Calls `goOn` if the format keeps everything, or once the user accepts the loss.
    void askAboutLosses(const std::function<void()> &goOn);
    /// Returns the file's name for what the user typed: with an extension of the format, which replaces that
    /// of another format.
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
    void updateWarnings();

    const std::vector<Format> _formats;
    const SoundContents _contents;
    std::map<Format, QVariantMap> _changes;
    Format _format;
    QString _ownExtension;
    std::function<bool(const SaveChoice &)> _isCopied = [](const SaveChoice &) { return false; };
    QStringList _warnings; ///< what the file would lose
    QLineEdit *_name = nullptr;
    QComboBox *_formatsButton = nullptr;
    QWidget *_settingsButton = nullptr;
    QWidget *_warningButton = nullptr;
};
