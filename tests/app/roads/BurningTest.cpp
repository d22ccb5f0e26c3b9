#include "platform/system/Files.h"
#include "tests/app/roads/Roads.h"

#include <QLineEdit>
#include <QPushButton>
#include <numeric>

namespace {

/// A script in place of the burning program. It acts as a drive with a used CD-RW whose sound is read half a
/// sector late.
constexpr char Drive[] = R"sh(#!/bin/sh
cd "$(dirname "$0")" || exit
for last; do :; done
echo "$1" >> orders
case $1 in
scanbus) echo "/dev/null : Maker, Drive, 1.0" ;;
disk-info)
    echo "CD-RW                : yes"
    echo "Total Capacity       : 79:59:74 (359999 blocks, 703/807 MB)"
    echo "CD-R empty           : no" ;;
write) sox "$(sed -n 's/^FILE "\(.*\)" .*/\1/p' "$last")" -t raw -B disc $(cat fault) ;;
read-cd)
    while [ "$1" != --datafile ]; do shift; done
    head -c 1176 /dev/zero | cat - disc > "$2" ;;
esac)sh";

class Burning : public Roads {
protected:
    Burning() {
        EXPECT_TRUE(platform::writeFile(path("cdrdao"), Drive));
        QFile::setPermissions(path("cdrdao"), QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", _folder.path().toUtf8() + ':' + _path);
    }
    ~Burning() override { qputenv("PATH", _path); }

    /// Goes from the menu to the moment when the drive begins to work.
    void burn() {
        std::vector<int16_t> samples(200'000);
        std::iota(samples.begin(), samples.end(), int16_t(0));
        const auto song = QMSoundDocument::documentFromTracks({trackOf(dataOf(samples, 1))}, "Song");
        activate(*song->window());
        QWidget *window = opened("File", "Burn Audio CD...");
        EXPECT_TRUE(comesTrue([&] {
            for (auto *button : window->findChildren<QPushButton *>())
                if (button->text().remove('&') == "Burn")
                    return button->isEnabled();
            return false;
        }));
        click(window, "Burn");
        EXPECT_TRUE(comesTrue([&] { return dialogInFront() && dialogInFront() != window; }));
    }
    QList<QByteArray> orders() const {
        return platform::readFile(path("orders")).value_or(QByteArray()).trimmed().split('\n');
    }
    static bool isDone() {
        return comesTrue([] { return !Documents::shared().all().back()->isExporting(); });
    }

    const QByteArray _path = qgetenv("PATH");
};

TEST_F(Burning, ErasesAUsedDiscWhenItMayAndChecksWhatWasWritten) {
    burn();
    click(dialogInFront(), "Erase and Burn");
    EXPECT_TRUE(comesTrue([this] { return orders().back() == "read-cd"; }));
    EXPECT_TRUE(isDone());
    EXPECT_FALSE(dialogInFront());
    EXPECT_EQ(orders(), QList<QByteArray>({"scanbus", "disk-info", "blank", "write", "read-cd"}));
}

TEST_F(Burning, KeepsWhatIsOnADiscIfTheUserWantsThat) {
    burn();
    click(dialogInFront(), "Cancel");
    EXPECT_TRUE(isDone());
    EXPECT_FALSE(dialogInFront());
    EXPECT_EQ(orders(), QList<QByteArray>({"scanbus", "disk-info"}));
}

TEST_F(Burning, TellsOfADiscThatHoldsSomethingElse) {
    ASSERT_TRUE(platform::writeFile(path("fault"), "vol 0.5"));
    burn();
    click(dialogInFront(), "Erase and Burn");
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    click(dialogInFront(), "OK");
    EXPECT_TRUE(isDone());
}

} // namespace
