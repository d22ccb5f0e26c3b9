#include "framework/playback/QMSpeakers.h"

QMSpeakers QMSpeakers::forType(int type, int channels, int outputs) {
    const int frontRight = outputs >= 2 ? 1 : 0;
    const QMSpeakers front{0, frontRight};
    const QMSpeakers back = outputs >= 4 ? QMSpeakers{2, 3} : front;
    if (channels >= 2)
        return type == 0 ? front : back;
    switch (type) {
    case 0:
        return {front.left, front.left};
    case 1:
        return {front.right, front.right};
    case 3:
        return {back.left, back.left};
    case 4:
        return {back.right, back.right};
    case 5:
        return back;
    case 6:
        return outputs >= 5 ? QMSpeakers{4, 4} : front;
    case 7:
        return outputs >= 6 ? QMSpeakers{5, 5} : front;
    default:
        return front;
    }
}
