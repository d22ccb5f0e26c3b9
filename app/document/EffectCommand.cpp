#include "app/document/EffectCommand.h"

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/effects/QMActionController.h"
#include "framework/effects/QMEffectController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/events/Threads.h"

#include <QCoreApplication>
#include <QMenu>

using Action = std::shared_ptr<QMStandardBatchAction>;

namespace {

struct Effect {
    EffectCommand command;
    std::function<Action()> make;
    Action sample; ///< used only to ask whether the effect can be applied
};

class EffectCommands : public QMDocumentCommands {
public:
    using QMDocumentCommands::QMDocumentCommands;

    static void add(const Effect &effect) {
        effects().insert(effect.command.name, effect);
        table().add(effect.command.name, &EffectCommands::ask);
    }
    const platform::CommandTable &commands() const override { return table(); }
    bool validate(platform::CommandItem &item) override {
        return canChange(_document, effects()[item.command]);
    }

    static bool canChange(const QMSoundDocument &document, const Effect &effect) {
        const auto track = document.currentTrack();
        return track && effect.sample->canChange(*track, track->sound()->selection());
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
    if (effect.command.choose)
        effect.command.choose(*action, item.tag);
    QMSettingsDialog *dialog = action->makeController();
    if (!dialog)
        return run(_document, effect.command, action);
    if (auto *preview = qobject_cast<QMEffectController *>(dialog))
        preview->setTrack(_document.currentTrack());
    _document.ask(dialog,
                  [=, command = effect.command](QMSoundDocument &document, const QVariantMap &settings) {
                      action->setShown(settings);
                      run(document, command, action);
                  });
}

/// Returns the arguments under which the command is recorded. For actions without settings, the selector
/// takes a sender, which is invalid here.
QVariantList argumentsFor(const EffectCommand &command, const QVariant &settings) {
    if (settings.typeId() != QMetaType::QVariantMap)
        return QVariantList(command.selector.count(':'), QVariant());
    if (command.setting.isEmpty())
        return {settings};
    QVariantList arguments;
    for (const QString &setting : command.setting.split(' '))
        arguments.append(settings.toMap()[setting]);
    return arguments;
}

/// Gives the action its recorded settings. Those that are missing, because they didn't exist yet, keep their
/// defaults.
void setArguments(const EffectCommand &command, const QVariantList &arguments,
                  QMStandardBatchAction &action) {
    if (action.recorded().typeId() != QMetaType::QVariantMap)
        return;
    QVariantMap settings = action.recorded().toMap();
    const QStringList names = command.setting.split(' ');
    for (qsizetype i = 0; i < arguments.size(); i++)
        if (arguments[i].isValid())
            settings.insert(command.setting.isEmpty() ? arguments[i].toMap()
                                                      : QVariantMap{{names[i], arguments[i]}});
    action.setRecorded(settings);
}

void EffectCommands::run(QMSoundDocument &document, const EffectCommand &command, const Action &action) {
    const auto current = document.currentTrack();
    if (!current)
        return; // the document was closed while the dialog was open
    const auto edit = [=](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
        const platform::Result<> done = action->applyTo(*track, range, task);
        if (done && !command.selector.isEmpty())
            platform::inMainAsync([=] {
                QMActionController::sharedInstance().record({action->name(), command.target, command.selector,
                                                             argumentsFor(command, action->recorded())});
            });
        return done;
    };
    document.editInBackground(current, action->taskName(), edit);
}

/// Returns how to repeat the effect on the current track of the document in front.
QMActionController::Kind kindOf(const Effect &effect) {
    const auto perform = [=](const QVariantList &arguments) {
        const Action action = effect.make();
        setArguments(effect.command, arguments, *action);
        EffectCommands::run(*QMSoundDocument::current(), effect.command, action);
    };
    const auto canPerform = [=] {
        const auto document = QMSoundDocument::current();
        return document && EffectCommands::canChange(*document, effect);
    };
    QList<QMetaType> types;
    for (const QVariant &argument : argumentsFor(effect.command, effect.sample->recorded()))
        types.append(argument.metaType());
    return {effect.command.target, effect.command.selector, types, perform, canPerform};
}

} // namespace

QAction *EffectCommand::add(const EffectCommand &command, const Make &make) {
    const Effect effect{command, make, make()};
    QMSoundDocument::addCommands<EffectCommands>();
    EffectCommands::add(effect);
    if (!command.selector.isEmpty())
        QMActionController::sharedInstance().registerKind(kindOf(effect));
    const QString title = effect.sample->title() + (effect.sample->hasSettings() ? "..." : "");
    if (command.menu)
        return platform::addCommand(command.menu, title, command.name);
    if (command.place == Nowhere)
        return nullptr;
    return QMVelmoraController::sharedInstance().createMenuItem(command.place, title, command.name);
}

QMenu *EffectCommand::submenu(const QString &title, Place place) {
    QAction *entry = QMVelmoraController::sharedInstance().createMenuItem(place, title);
    auto *menu = new QMenu(qobject_cast<QWidget *>(entry->parent()));
    entry->setMenu(menu);
    return menu;
}
