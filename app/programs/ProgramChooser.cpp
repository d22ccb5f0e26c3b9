#include "app/programs/ProgramChooser.h"

#include "app/programs/VirtualOutput.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/desktop/Appearance.h"

#include <QComboBox>
#include <QLabel>
#include <QStandardItemModel>
#include <QVBoxLayout>
#include <algorithm>

using platform::AudioProgram;
using platform::Devices;

ProgramChooser::ProgramChooser(std::shared_ptr<QMSoundSourceFactory> factory) :
    _factory(std::move(factory)),
    _list(new QComboBox),
    _note(new QLabel(tr("Silence is recorded while it isn't playing."))) {
    auto *title = new QLabel(tr("Record from:"));
    title->setBuddy(_list);
    constexpr int Letters = 40; // limits long names of programs
    _list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    _list->setMaximumWidth(Letters * fontMetrics().averageCharWidth());
    _note->setForegroundRole(QPalette::PlaceholderText);
    QSizePolicy room = _note->sizePolicy();
    room.setRetainSizeWhenHidden(true); // keeps other widgets in place
    _note->setSizePolicy(room);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    auto *row = new QHBoxLayout;
    row->addStretch();
    row->addWidget(title);
    row->addWidget(_list);
    layout->addLayout(row);
    layout->addWidget(_note, 0, Qt::AlignRight);

    fill();
    follow();
    connect(_list, &QComboBox::activated, this, &ProgramChooser::take);
    connect(&Devices::shared(), &Devices::changed, this, &ProgramChooser::follow);
    platform::Notifications::observe(this, RecordedProgram::Chosen, nullptr, &ProgramChooser::followChoice);
}

/// Returns all programs that can be chosen, including the chosen one.
static std::vector<AudioProgram> programsWith(const RecordedProgram &chosen) {
    std::vector<AudioProgram> programs = Devices::shared().programs();
    if (VirtualOutput::isThere())
        programs.push_back({VirtualOutput::Id, VirtualOutput::name(), "audio-card"});
    if (!chosen.id.isEmpty() && std::ranges::find(programs, chosen.id, &AudioProgram::id) == programs.end())
        programs.push_back({chosen.id, chosen.title(), {}});
    std::ranges::sort(programs, [](const AudioProgram &one, const AudioProgram &other) {
        return one.name.localeAwareCompare(other.name) < 0;
    });
    return programs;
}

void ProgramChooser::follow() {
    const auto chosen = RecordedProgram::fromSettings(_factory->settings());
    if (auto programs = programsWith(chosen); programs != _programs) {
        _programs = std::move(programs);
        fill();
    }
    _list->setCurrentIndex(_list->findData(chosen.id));
    _note->setVisible(!chosen.id.isEmpty());
}

static QIcon iconOf(const AudioProgram &program) {
    const QIcon plain = platform::tintedIcon(":/icons/sound.svg");
    return QIcon::fromTheme(program.icon, QIcon::fromTheme(program.id, plain));
}

void ProgramChooser::fill() {
    _list->clear();
    _list->addItem(tr("All Programs"), QString());
    _list->insertSeparator(1);
    for (const AudioProgram &program : _programs)
        _list->addItem(iconOf(program), program.name, program.id);
    if (_programs.empty()) {
        _list->addItem(tr("Programs appear here when they play."));
        static_cast<QStandardItemModel *>(_list->model())->item(_list->count() - 1)->setEnabled(false);
    }
}

void ProgramChooser::take(int index) {
    const QString id = _list->itemData(index).toString();
    _factory->setSettings(RecordedProgram{id, id.isEmpty() ? QString() : _list->itemText(index)}.settings());
}

#include "moc_ProgramChooser.cpp"
