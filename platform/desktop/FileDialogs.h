#pragma once

namespace platform {

/// From now on each file dialog has room for names, sizes and dates, and comes as large as the user made the
/// last one. To be called once the application is there.
void arrangeFileDialogs();

} // namespace platform
