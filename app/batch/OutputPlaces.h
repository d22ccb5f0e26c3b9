#pragma once

#include "app/batch/FileGathering.h"
#include "platform/base/Result.h"

#include <mutex>
#include <set>

/// Decides where results are put. A result never replaces another one, nor a file that the batch processes,
/// except its own original. Other files with the same name are moved to the Trash. Can be used on any thread.
class OutputPlaces {
public:
    explicit OutputPlaces(const std::vector<BatchFile> &sources);

    enum Old {
        None,          ///< no file had the name
        InTrash,       ///< the file with this name is in the Trash now
        SourceInTrash, ///< the original had this name, and is in the Trash now
        StaysHere      ///< the old file couldn't be moved to the Trash, so the new one has another name
    };
    struct Placed {
        QString name; ///< the final name of the file
        Old old;
    };
    /// Gives a finished file its name within its folder, or a similar name with a number. If `keepsSource` is
    /// true, the original isn't replaced either.
    platform::Result<Placed> place(const QString &finished, const QString &name, const BatchFile &source,
                                   bool keepsSource);

private:
    std::mutex _mutex;              ///< also prevents two files from being placed at the same time
    std::set<FileState::Id> _taken; ///< the original files and the results
};
