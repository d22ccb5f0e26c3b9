#pragma once

#include "framework/effects/QMBatchAction.h"

class QMenu;

/// The actions that the batch processor offers, and that its documents may name. The main thread's.
class QMBatchActionManager {
public:
    struct Action {
        QString title; ///< empty: a line between others
        bool hasSettings = false;

        /// Takes the data of the chosen entry of the submenu, where there is one.
        std::function<std::shared_ptr<QMBatchAction>(const QVariant &choice)> make;
        std::function<void(QMenu &)> fillSubMenu = {};

        std::vector<Action> subActions = {}; ///< of a group
    };

    static QMBatchActionManager &sharedInstance();

    void registerAction(const Action &action) { _actions.push_back(action); }
    template <class T> void registerAction() { registerAction(action<T>()); }

    /// Describes a class without a submenu, which is made with these arguments.
    template <class T, class... Arguments> static Action action(const Arguments &...arguments) {
        const T sample(arguments...);
        return {sample.title(), sample.hasSettings(),
                [=](const QVariant &) { return std::make_shared<T>(arguments...); }};
    }

    /// By their titles.
    std::vector<Action> actions() const;

    /// For reading batch documents.
    platform::ArchiveDecoders decoders() const;

private:
    std::vector<Action> _actions;
};
