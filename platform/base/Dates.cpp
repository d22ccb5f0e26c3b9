#include "platform/base/Dates.h"

#include <QLocale>
#include <QRegularExpression>

namespace platform {

QString dateFormat() {
    static const QRegularExpression dayOfWeek("[,،、]? *dddd[,،、]? *");
    return QLocale().dateFormat(QLocale::LongFormat).remove(dayOfWeek).replace("MMMM", "MMM");
}

QString timeFormat() { return QLocale().timeFormat(QLocale::ShortFormat).remove(":ss"); }

} // namespace platform
