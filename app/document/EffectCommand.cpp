#include "app/document/EffectCommand.h"

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "framework/dialogs/QMEffectController.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/effects/QMActionController.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/events/Threads.h"

#include <QCoreApplication>

using Action = std::shared_ptr<QMStandardBatchAction>;

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(EffectCommand)
};

struct Effect {
    EffectCommand command;
    std::function<Action()> make;
    Action sample; ///< asked whether it can be done
};

class EffectCommands : public QMDocumentCommands {
public:
    using QMDocumentCommands::QMDocumentCommands;

    static void add(const Effect &effect) {
        effects().insert(effect.command.command, effect);
        table().add(effect.command.command, &EffectCommands::ask);
    }
    const platform::CommandTable &commands() const override { return table(); }
    bool validate(platform::CommandItem &item) override {
        return canChange(_document, effects()[item.command]);
    }

    static bool canChange(const QMSoundDocument &document, const Effect &effect) {
        const auto track = document.currentTrack();
        return track && effect.sample->canChange(*track);
    }
    static void run(QMSoundDocument &document, const EffectCommand &command, const Action &action);

private:
    void ask(const platform::CommandItem &item);

    static QHash<QString, Effect> &effects() {
        static QHash<QString, Effect> effects;
        return effects;
    }
    static platform::CommandTable &table() {
        static platform::CommandTable table;
        return table;
    }
};

void EffectCommands::ask(const platform::CommandItem &item) {
    const Effect &effect = effects()[item.command];
    const Action action = effect.make();
    QMSettingsDialog *dialog = action->makeController();
    if (!dialog)
        return run(_document, effect.command, action);
    if (auto *preview = qobject_cast<QMEffectController *>(dialog))
        preview->setTrack(_document.currentTrack());
    _document.ask(dialog,
                  [=, command = effect.command](QMSoundDocument &document, const QVariantMap &settings) {
                      action->setSettings(settings);
                      run(document, command, action);
                  });
}

QMRecordedAction recorded(const EffectCommand &command, const QMStandardBatchAction &action) {
    return {action.name(), command.target, command.selector,
            action.hasSettings() ? QVariantList{action.settings()} : QVariantList()};
}

void EffectCommands::run(QMSoundDocument &document, const EffectCommand &command, const Action &action) {
    const auto current = document.currentTrack();
    if (!current)
        return; // it was closed while the dialog was open
    const auto edit = [=, &document](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
        const platform::Result<> done = action->applyTo(*track, range, task);
        platform::inMainAsync([=, owner = document.shared_from_this()] {
            if (done)
                QMActionController::sharedInstance().record(recorded(command, *action));
            else
                QMErrorPresenter::presentError(done.error(), owner->window());
        });
    };
    document.editInBackground(current, Texts::tr("Apply effect '%1'").arg(action->title()), edit);
}

/// Repeats it on the track in front. Settings that weren't there yet when it was stored have their defaults.
QMActionController::Kind kindOf(const Effect &effect) {
    const auto perform = [=](const QVariantList &arguments) {
        const Action action = effect.make();
        if (action->hasSettings()) {
            QVariantMap settings = action->settings().toMap();
            settings.insert(arguments.first().toMap());
            action->setSettings(settings);
        }
        EffectCommands::run(*QMSoundDocument::current(), effect.command, action);
    };
    const auto canPerform = [=] {
        const auto document = QMSoundDocument::current();
        return document && EffectCommands::canChange(*document, effect);
    };
    const QList<QMetaType> settings = {QMetaType::fromType<QVariantMap>()};
    return {effect.command.target, effect.command.selector,
            effect.sample->hasSettings() ? settings : QList<QMetaType>(), perform, canPerform};
}

} // namespace

void EffectCommand::add(const EffectCommand &command, const Make &make) {
    const Effect effect{command, make, make()};
    QMSoundDocument::addCommands<EffectCommands>();
    EffectCommands::add(effect);
    QMActionController::sharedInstance().registerKind(kindOf(effect));
    if (command.place != 0)
        QMVelmoraController::sharedInstance().createMenuItem(
            command.place, effect.sample->title() + (effect.sample->hasSettings() ? "..." : ""),
            command.command);
}
