#pragma once

#include "framework/effects/QMBatchAction.h"

class QMenu;

/// The actions that the batch processor offers, and that its documents may contain. Main thread only.
class QMBatchActionManager {
public:
    struct Action {
        QString title; ///< if empty, the entry is a separator
        bool hasSettings = false;

        /// Creates the action. The choice is the data of the selected entry of the submenu, if there is one.
        std::function<std::shared_ptr<QMBatchAction>(const QVariant &choice)> make;
        std::function<void(QMenu &)> fillSubMenu = {};

        std::vector<Action> subActions = {}; ///< makes this entry a group
    };

    static QMBatchActionManager &sharedInstance();

    void registerAction(const Action &action) { _actions.push_back(action); }
    template <class T> void registerAction() { registerAction(action<T>()); }

    /// Describes a class without a submenu, whose objects are constructed with these arguments.
    template <class T, class... Arguments> static Action action(const Arguments &...arguments) {
        const T sample(arguments...);
        return {sample.title(), sample.hasSettings(),
                [=](const QVariant &) { return std::make_shared<T>(arguments...); }};
    }

    /// Returns the actions, sorted by title.
    std::vector<Action> actions() const;

    /// Returns the decoders for reading batch documents.
    platform::ArchiveDecoders decoders() const;

private:
    std::vector<Action> _actions;
};
