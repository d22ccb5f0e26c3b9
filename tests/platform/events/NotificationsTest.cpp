#include "platform/events/Notifications.h"

#include "platform/events/Threads.h"

#include <QWidget>
#include <atomic>
#include <gmock/gmock.h>

using namespace platform;
using testing::ElementsAre;

namespace {

/// An object of the model that observes others.
struct Track {
    void hear(const Notice &notice) {
        EXPECT_TRUE(onMainThread());
        heard.push_back(notice.details.toInt());
    }
    std::vector<int> heard;
};

class View : public QWidget {
public:
    void hear(const Notice &) { ++heard; }
    int heard = 0;
};

/// Posts from its destructor, when a widget derived from it no longer exists.
class Player : public QWidget {
public:
    using QWidget::QWidget;
    ~Player() override { Notifications::post("stop", nullptr); }
};

} // namespace

TEST(Notifications, AreToldApartByNameAndObject) {
    const auto track = std::make_shared<Track>();
    auto sound = std::make_shared<int>();
    Notifications::observe(track, "change", sound, &Track::hear);
    Notifications::observe(track, "add", nullptr, &Track::hear);
    Notifications::post("change", sound, 1);
    Notifications::post("change", std::make_shared<int>(), 2);
    Notifications::post("change", nullptr, 3);
    Notifications::post("remove", sound, 4);
    Notifications::post("add", sound, 5);
    EXPECT_THAT(track->heard, ElementsAre(1, 5));

    Notifications::ignore(track.get(), "change", nullptr); // never observed
    Notifications::post("change", sound, 6);
    Notifications::ignore(track.get(), "change", sound);
    Notifications::post("change", sound, 7);
    EXPECT_THAT(track->heard, ElementsAre(1, 5, 6));
}

TEST(Notifications, ANewObjectAtADeadOnesAddressInheritsNoListener) {
    const auto track = std::make_shared<Track>();
    alignas(int) char memory[sizeof(int)];
    const auto place = [&memory] { return std::shared_ptr<int>(new (memory) int, [](int *) {}); };
    Notifications::observe(track, "change", place(), &Track::hear);
    Notifications::post("change", place(), 1);
    EXPECT_THAT(track->heard, ElementsAre());
}

TEST(Notifications, EqualOnesThatWaitAreMerged) {
    const auto track = std::make_shared<Track>();
    const auto sound = std::make_shared<int>();
    Notifications::observe(track, "change", sound, &Track::hear);
    const Completion done;
    std::atomic<bool> posted = false;
    async([&, done] {
        for (int post = 0; post < 100; ++post)
            Notifications::post("change", sound, post % 2);
        posted = true;
        posted.notify_one();
        // A worker's earlier posts are delivered before its call of the main thread.
        inMain([&] { EXPECT_THAT(track->heard, ElementsAre(0, 1)); });
        Notifications::post("change", sound, 0);
        inMain([] {});
        done.finish();
    });
    posted.wait(false); // this thread handles nothing until all have been posted
    done.wait();
    EXPECT_THAT(track->heard, ElementsAre(0, 1, 0));
}

TEST(Notifications, WidgetsListenUntilTheyGo) {
    auto view = std::make_unique<View>();
    new Player(view.get());
    Notifications::observe(view.get(), "stop", nullptr, &View::hear);
    Notifications::post("stop", nullptr);
    EXPECT_EQ(view->heard, 1);
    view.reset();
    Notifications::post("stop", nullptr);
}

TEST(Notifications, AHandlerThatThrowsOrTakesBackAnother) {
    struct Failing : Track {
        void fail(const Notice &) {
            Notifications::ignore(next, "change", nullptr);
            throw std::runtime_error("full");
        }
        const void *next = nullptr;
    };
    const auto failing = std::make_shared<Failing>();
    const auto ignored = std::make_shared<Track>(), last = std::make_shared<Track>();
    failing->next = ignored.get();
    Notifications::observe(failing, "change", nullptr, &Failing::fail);
    Notifications::observe(ignored, "change", nullptr, &Track::hear);
    Notifications::observe(last, "change", nullptr, &Track::hear);
    Notifications::post("change", nullptr, 1);
    EXPECT_THAT(ignored->heard, ElementsAre());
    EXPECT_THAT(last->heard, ElementsAre(1));
}

TEST(Notifications, ReceiversComeAndGoOnAllThreads) {
    struct Listener {
        ~Listener() { alive = false; }
        void hear(const Notice &) {
            EXPECT_TRUE(alive);
            ++*heard;
        }
        bool alive = true;
        std::atomic<int> *heard;
    };
    std::atomic<int> heard = 0;
    const auto sound = std::make_shared<int>();
    parallel(8, [&](int) {
        for (int round = 0; round < 300; ++round) {
            const auto listener = std::make_shared<Listener>();
            listener->heard = &heard;
            Notifications::observe(listener, "change", sound, &Listener::hear);
            Notifications::post("change", sound, round);
            if (round % 20 == 0)
                inMain([] {});
        }
    });
    EXPECT_TRUE(finishBackground(60));
    EXPECT_GT(heard, 0);
}
