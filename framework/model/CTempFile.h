#pragma once

#include "framework/base/CFile.h"

#include <functional>

/// A temporary file that goes with its object, and at the latest with the program.
class CTempFile : public CFile {
public:
    /// Throws a QMStorageError when there can be none.
    explicit CTempFile(const QString &endOfName = ".velmoratemp");
    ~CTempFile() override;

    /// All of it, or they throw a QMStorageError. By position: any number of threads may call them at once.
    void Store(const void *from, int64_t position, int64_t bytes);
    void Load(void *to, int64_t position, int64_t bytes);

    /// For the start of the program: removes what killed runs left of sounds that lie elsewhere, and gives
    /// back what they had recorded, which the user may want to have opened. Files of other copies that still
    /// run stay. What the tag of a recording says is its title, if it has one, names its file.
    static void CleanTempFiles(const std::function<void(const QString &path)> &openRecording,
                               const std::function<QString(const QByteArray &tag)> &titleOf = {});
    /// For a program that ends without its exit handlers.
    static void DestroyTempFiles();
};
