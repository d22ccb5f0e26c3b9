#pragma once

class CStream;

/// TagLib calls itself for each atom inside another one, and a small file can nest so many that the stack is
/// used up. Ask this before it gets an MPEG-4 file or a part of one.
bool nestsTooDeep(CStream &file);
