#pragma once

#include "framework/base/CFile.h"
#include "platform/system/Files.h"

/// A temporary file that goes with its object, and at the latest with the program.
class CTempFile : public CFile {
public:
    CTempFile();
    ~CTempFile() override;

    /// For the start of the program: moves what a crashed run left to the Trash, from where its sound can be
    /// imported, and tells the user. Files of other copies that still run stay.
    static void CleanTempFiles();
    /// For a program that ends without its exit handlers.
    static void DestroyTempFiles();

private:
    platform::OpenFile _lock; // tells other copies of the program that the file is in use
};
