#include "platform/base/Log.h"

namespace platform {

Q_LOGGING_CATEGORY(logger, "com.quillmarsh.velmora.logging.general")

} // namespace platform
