/*
 * Buffers notices in a list and checks what a listener hears of them. The listener observes both
 * names with nullptr for the sender, so notices about either object reach it, and nothing arrives
 * before deliverAll() or the end of the list.
 */
#include "framework/services/QMMessageList.h"

#include <gmock/gmock.h>

using platform::Notice;
using platform::Notifications;
using testing::ElementsAre;

namespace {

struct Listener {
    void hear(const Notice &notice) { heard.push_back(notice.name + notice.details.toString()); }
    std::vector<QString> heard;
};

} // namespace

TEST(QMMessageList, DeliversTheNewestFirstAndDropsRepeatsWhenAsked) {
    const auto listener = std::make_shared<Listener>();
    const auto sound = std::make_shared<int>(), other = std::make_shared<int>();
    for (const char *name : {"data", "selection"})
        Notifications::observe(listener, name, nullptr, &Listener::hear);
    {
        QMMessageList list;
        list.bufferMessage({"data", sound, 1}, true);
        list.bufferMessage({"selection", sound, {}}, true);
        // Equals the first notice in name, object and details, so it is dropped and the first
        // keeps its place. The two below differ in details or object and stay.
        list.bufferMessage({"data", sound, 1}, true);
        list.bufferMessage({"data", sound, 2}, true);
        list.bufferMessage({"selection", other, {}}, true);
        EXPECT_THAT(listener->heard, ElementsAre());
        list.deliverAll();
        EXPECT_THAT(listener->heard, ElementsAre("selection", "data2", "selection", "data1"));

        listener->heard.clear();
        list.bufferMessage({"data", sound, {}});
        list.bufferMessage({"data", sound, {}});
    }
    EXPECT_THAT(listener->heard, ElementsAre("data", "data")) << "what a list still holds as it goes";
}
