#include "app/window/QMTrackView.h"

#include "app/document/QMSoundDocument.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/TrackBar.h"
#include "framework/model/QMTrack.h"
#include "platform/system/UserDefaults.h"

#include <QVBoxLayout>

QMTrackView::QMTrackView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent) :
    QWidget(parent),
    _track(track),
    _bar(new TrackBar(track, document)),
    _soundView(new QMDocumentSoundView(track, document)) {
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(_bar);
    column->addWidget(_soundView, 1);

    const auto showCurrent = [this, &document] { _bar->setActive(document.currentTrack() == _track); };
    connect(&document, &QMSoundDocument::currentTrackChanged, this, showCurrent);
    showCurrent();
    connect(&_bar->settings(), &TrackSettings::changed, this, &QMTrackView::fold);
    platform::UserDefaults::standard().observe(this, "QMMinSizeView", &QMTrackView::leastHeightChanged);
    fold();
}

QLineEdit *QMTrackView::textView() const { return _bar->nameField(); }

void QMTrackView::fold() {
    const bool isExpanded = _bar->settings().value("collapsed").toBool();
    const int least = int(platform::UserDefaults::standard().integer("QMMinSizeView"));
    _soundView->setVisible(isExpanded);
    setMinimumHeight(isExpanded ? std::max(least, TrackBar::Height + 20) : TrackBar::Height);
    setMaximumHeight(isExpanded ? QWIDGETSIZE_MAX : TrackBar::Height);
}
