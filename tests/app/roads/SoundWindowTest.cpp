#include "app/document/QMDocumentPlayback.h"
#include "tests/app/roads/Roads.h"

#include <QLineEdit>
#include <QToolButton>

/// Works on two tracks while the first one is played in a loop.
TEST_F(Roads, PlayEditAndNameTracks) {
    const auto voice = trackOf(steady(1000, 441'000)), noise = trackOf(steady(2000, 441'000));
    const auto song = QMSoundDocument::documentFromTracks({voice, noise});
    QWidget *window = song->window();
    activate(*window);
    const auto press = [&](Qt::Key key) { QTest::keyClick(window->windowHandle(), key); };
    noise->sound()->setSelection({300'000, 400'000});
    song->setCurrentTrack(voice);
    voice->sound()->setSelection({10'000, 20'000});
    choose(*window, "Playback", "Loop Playback");
    // Without a desktop, a menu keeps the focus.
    activate(*window);
    press(Qt::Key_Space);
    ASSERT_TRUE(song->playback().isPlaying());
    const auto mutes = [&] {
        QList<QToolButton *> buttons = window->findChildren<QToolButton *>();
        buttons.removeIf([](const QToolButton *button) { return button->text() != "M"; });
        return buttons;
    }();
    ASSERT_EQ(mutes.size(), 2);
    click(mutes[1]);
    EXPECT_EQ(song->currentTrack(), noise);
    devices.run(0.1);
    // The document posts its changes a little later.
    QTest::qWait(1);
    EXPECT_LT(song->playback().position(), 20'000) << "the loop stays where it was";
    press(Qt::Key_Space);
    EXPECT_FALSE(song->playback().isPlaying());

    auto *name = window->findChild<QLineEdit *>();
    click(name);
    EXPECT_EQ(song->currentTrack(), voice);
    press(Qt::Key_Space);
    EXPECT_TRUE(song->playback().isPlaying());
    press(Qt::Key_Space);
    QTest::mouseDClick(window->windowHandle(), Qt::LeftButton, {},
                       name->mapTo(window, name->rect().center()));
    type("Voice", Qt::Key_Return);
    EXPECT_EQ(voice->name(), "Voice");
    press(Qt::Key_Delete);
    EXPECT_TRUE(comesTrue([&] { return voice->sound()->length() == 431'000; }));
}
