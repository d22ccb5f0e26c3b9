#pragma once

#include "app/document/QMDocumentCommands.h"
#include "platform/base/Result.h"

#include <QCoreApplication>

class QMProcessing;
class QMSoundData;

/// Saves the samples of the current track without a header. They are interleaved, in the track's own format,
/// and in the byte order that the user chooses.
class QMRawExportController : public QMDocumentCommands {
    Q_DECLARE_TR_FUNCTIONS(QMRawExportController)
public:
    using QMDocumentCommands::QMDocumentCommands;

    enum Endianness { BigEndian, LittleEndian }; ///< as stored under "QMRawEndianness"

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

    static platform::Result<> write(const QMSoundData &data, const QString &path, Endianness endianness,
                                    QMProcessing &task);

private:
    void exportRawData();
};
