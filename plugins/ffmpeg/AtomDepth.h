#pragma once

class CStream;

/// Returns whether an MPEG-4 file contains too many nested atoms. TagLib reads them by recursion, so even a
/// small file could exhaust the stack. Check each file, or part of one, before passing it to TagLib.
bool nestsTooDeep(CStream &file);
