#include "framework/base/CObject.h"
#include "platform/base/FourChars.h"
#include "tests/support/ComesTrue.h"

#include <QStringList>
#include <gtest/gtest.h>

using platform::fourChars;

namespace {

constexpr quint32 Rename = fourChars("chnm");

/// Notes the messages that it receives.
class Listener : public CObject {
public:
    Listener(const QString &name, QStringList &log) : _name(name), _log(log) {}
    ~Listener() override { _log << _name + " is gone"; }

    CObject *leaves = nullptr; ///< if set, the object that the listener leaves at its next message

protected:
    void *ProcessMessage(quint32 message, CObject *, void *data) override {
        _log << _name + (message == Rename ? " hears" : " loses one");
        if (leaves)
            leaves->RemoveListener(this);
        return data;
    }

private:
    QString _name;
    QStringList &_log;
};

} // namespace

TEST(CObject, ReachesEachListenerOnceWhenLinksRunInACircle) {
    QStringList log;
    Listener a("a", log), b("b", log), c("c", log);
    a.InstallListener(&b);
    a.InstallListener(&b);
    b.InstallListener(&c);
    c.InstallListener(&a);
    int data = 0;
    EXPECT_EQ(a.DispatchMessage(Rename, &a, &data), &data);
    EXPECT_EQ(log, QStringList({"a hears", "b hears", "c hears"}));
}

TEST(CObject, PassesMessagesOnWhileListenersLeave) {
    QStringList log;
    Listener a("a", log), b("b", log), c("c", log);
    a.InstallListener(&b);
    a.InstallListener(&c);
    b.leaves = &a;
    a.DispatchMessage(Rename, &a);
    a.DispatchMessage(Rename, &a);
    EXPECT_EQ(log, QStringList({"a hears", "b hears", "c hears", "a hears", "c hears"}));
}

TEST(CObject, IsDeletedLaterWhenItsLastOwnerReleasesIt) {
    QStringList log;
    Listener talker("talker", log), listener("listener", log);
    auto *object = new Listener("object", log);
    talker.InstallListener(object);
    object->InstallListener(&listener);
    EXPECT_EQ(object->Retain(), 2);
    object->Release();
    EXPECT_EQ(log, QStringList());

    object->Release();
    EXPECT_EQ(log, QStringList({"listener loses one"}));
    EXPECT_EQ(object->Retain(), 0);
    talker.DispatchMessage(Rename, &talker);
    EXPECT_TRUE(comesTrue([&] { return log.contains("object is gone"); }));
    EXPECT_EQ(log, QStringList({"listener loses one", "talker hears", "object is gone"}));
}
