#include "app/recording/planned/QMSchedulerCell.h"

#include "app/recording/planned/QMRecordingScheduler.h"
#include "framework/controls/ShadedText.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/inputs/QMDeviceDescription.h"
#include "platform/base/Dates.h"

#include <QApplication>
#include <QDir>
#include <QPainter>

QString QMSchedulerCell::title(const QVariantMap &schedule) {
    return QMSoundFormatManager::sharedInstance().withoutExtension(schedule["fileName"].toString());
}

QString QMSchedulerCell::comment(const QVariantMap &schedule) {
    const QLocale locale;
    const QDateTime date = schedule["date"].toDateTime().toLocalTime();
    const QString time = locale.toString(date.time(), platform::timeFormat());
    switch (schedule["repeat"].toInt()) {
    case QMRecordingScheduler::Daily:
        return tr("Record daily at %1").arg(time);
    case QMRecordingScheduler::Weekly:
        return tr("Record at %1 every %2").arg(time, locale.standaloneDayName(date.date().dayOfWeek()));
    case QMRecordingScheduler::Monthly:
        return tr("Record every month at %1").arg(time);
    default:
        return tr("Record at %1 on %2").arg(time, locale.toString(date.date(), platform::dateFormat()));
    }
}

static QString lengthOf(const QVariantMap &schedule) {
    const QString count = QLocale().toString(schedule["duration"].toDouble(), 'g', 6);
    switch (schedule["durationUnit"].toInt()) {
    case 2:
        return QMSchedulerCell::tr("%1 h").arg(count);
    case 1:
        return QMSchedulerCell::tr("%1 min").arg(count);
    default:
        return QMSchedulerCell::tr("%1 s").arg(count);
    }
}

QString QMSchedulerCell::details(const QVariantMap &schedule) {
    const auto inputs = deviceList(QMChannelMap::Input);
    const QMDeviceDescription *known = deviceMatching(schedule["device"].toString(), inputs);
    const QString input = known ? known->text("source") : tr("an input that is missing");
    const QString path = schedule["path"].toString();
    return path.isEmpty()
               ? tr("%1 from %2, opened when it ends").arg(lengthOf(schedule), input)
               : tr("%1 from %2, saved in “%3”").arg(lengthOf(schedule), input, QDir(path).dirName());
}

static QFont largeFont(const QStyleOptionViewItem &option) {
    QFont font = option.font;
    font.setPointSizeF(font.pointSizeF() * 1.2);
    return font;
}

static QIcon iconOf(const QVariantMap &schedule) {
    const auto format =
        QMSoundFormatManager::sharedInstance().formatForName(schedule["formatName"].toString());
    const QIcon icon = format ? format->icon() : QIcon();
    return icon.isNull() ? QApplication::windowIcon() : icon;
}

void QMSchedulerCell::paint(QPainter *painter, const QStyleOptionViewItem &option,
                            const QModelIndex &index) const {
    const QVariantMap schedule = index.data(Role).toMap();
    option.widget->style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &option, painter, option.widget);
    const bool isSelected = option.state & QStyle::State_Selected;
    const bool isOver = QMRecordingScheduler::nextDateForSchedule(schedule) < QDateTime::currentDateTime();
    const auto mode = isOver ? QIcon::Disabled : QIcon::Normal;
    const auto colour = [&](QPalette::ColorRole role) {
        return option.palette.color(isOver && !isSelected ? QPalette::Disabled : QPalette::Active,
                                    isSelected ? QPalette::HighlightedText : role);
    };

    const int height = option.rect.height();
    iconOf(schedule).paint(painter,
                           QRect(option.rect.topLeft() + QPoint(5, 3), QSize(height - 6, height - 6)),
                           Qt::AlignCenter, mode);
    const QRect texts = option.rect.adjusted(height + 10, 4, -6, -4);
    const auto draw = [&](const QFont &font, Qt::Alignment alignment, const QString &text) {
        painter->setFont(font);
        painter->drawText(texts, int(alignment) | Qt::TextSingleLine,
                          QFontMetrics(font).elidedText(text, Qt::ElideRight, texts.width()));
    };
    painter->save();
    painter->setPen(colour(QPalette::Text));
    draw(largeFont(option), Qt::AlignTop, title(schedule));
    painter->setPen(colour(QPalette::PlaceholderText));
    draw(option.font, Qt::AlignVCenter, comment(schedule));
    draw(option.font, Qt::AlignBottom, index.data(Details).toString());
    if (QMRecordingScheduler::sharedInstance().scheduleIsRecording(schedule))
        drawShadedText(*painter, option.rect, tr("Recording in progress"), 20);
    painter->restore();
}

QSize QMSchedulerCell::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &) const {
    return {200, QFontMetrics(largeFont(option)).height() + 2 * option.fontMetrics.height() + 12};
}

#include "moc_QMSchedulerCell.cpp"
