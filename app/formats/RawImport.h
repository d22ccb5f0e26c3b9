#pragma once

#include "platform/base/Result.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <memory>

class QMFileReader;

/// Opens files without a known header, after the user has described the format of their samples.
class RawImport : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(RawImport)
public:
    const platform::CommandTable &commands() const override;

    /// Reads a file with the format in the settings "QMImportRaw…".
    static platform::Result<std::shared_ptr<QMFileReader>> readerFor(const QString &path);

private:
    void importRawData();
    static void chooseFiles();
    static void chooseFormat(const QStringList &paths);
    static void open(const QStringList &paths);
};
