#pragma once

#include "app/analysis/Spectrum.h"
#include "app/shell/Document.h"

/// A spectrum in a window of its own. It never changes. It can't be saved, but exported as text.
class QMSpectrumDocument : public Document {
    Q_OBJECT
public:
    /// Opens a spectrum in a window.
    static std::shared_ptr<QMSpectrumDocument> documentWithSpectrum(const Spectrum &spectrum,
                                                                    const QString &name);
    explicit QMSpectrumDocument(const Spectrum &spectrum);

    const Spectrum &spectrum() const { return _spectrum; }

    bool validate(platform::CommandItem &item) override;

protected:
    QWidget *makeWindow() override;
    QList<FileKind> fileKinds(SaveKind) const override;
    Writing prepareToWrite(const QString &path, SaveKind kind) override;

private:
    const Spectrum _spectrum;
};
