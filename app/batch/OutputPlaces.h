#pragma once

#include "app/batch/FileGathering.h"
#include "platform/base/Result.h"

#include <mutex>
#include <set>

/// Where the results of a run come to lie. None takes the place of another one, nor of a file that the run
/// works on, unless it is its own result. What else is there goes to the Trash. Any thread.
class OutputPlaces {
public:
    explicit OutputPlaces(const std::vector<BatchFile> &sources);

    enum Old {
        None,          ///< nothing was in its way
        InTrash,       ///< what had the name is in the Trash now
        SourceInTrash, ///< and that was the source
        StaysHere      ///< and the new file has another name, since the Trash can't take it
    };
    struct Placed {
        QString name; ///< of the file now
        Old old;
    };
    /// Moves a finished file, which lies in that folder, to its name there, or to one with a number behind
    /// it. Where the source has to stay, it is treated as any other.
    platform::Result<Placed> place(const QString &finished, const QString &name, const BatchFile &source,
                                   bool keepsSource);

private:
    std::mutex _mutex;              ///< guards the places, too
    std::set<FileState::Id> _taken; ///< sources and results
};
