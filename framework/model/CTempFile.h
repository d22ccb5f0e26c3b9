#pragma once

#include "framework/base/CFile.h"
#include "platform/system/Files.h"

/// A temporary file that goes with its object, and at the latest with the program. What a crashed run left is
/// given back to the user once a run, before the first one is made.
class CTempFile : public CFile {
public:
    CTempFile();
    ~CTempFile() override;

    /// Moves what a crashed run left to the Trash, where its sound can be imported from.
    static void CleanTempFiles();
    /// For the end of the program.
    static void DestroyTempFiles();

private:
    platform::OpenFile _lock; // tells other copies of the program that the file is in use
};
