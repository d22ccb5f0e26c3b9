#include "framework/effects/QMBatchActionManager.h"

#include <algorithm>

using Action = QMBatchActionManager::Action;

QMBatchActionManager &QMBatchActionManager::sharedInstance() {
    static QMBatchActionManager instance;
    return instance;
}

std::vector<Action> QMBatchActionManager::actions() const {
    std::vector<Action> sorted = _actions;
    std::ranges::stable_sort(
        sorted, [](const Action &a, const Action &b) { return a.title.localeAwareCompare(b.title) < 0; });
    return sorted;
}

static void addDecoders(const std::vector<Action> &actions, platform::ArchiveDecoders &decoders) {
    for (const Action &action : actions) {
        addDecoders(action.subActions, decoders);
        if (!action.make)
            continue;
        const QString name = action.make({})->archivedClasses().first();
        decoders[name] = [make = action.make](const platform::ArchiveDecoder &decoder) {
            const auto decoded = make({});
            decoded->decode(decoder);
            return platform::archivedValue(decoded);
        };
    }
}

platform::ArchiveDecoders QMBatchActionManager::decoders() const {
    platform::ArchiveDecoders decoders;
    addDecoders(_actions, decoders);
    return decoders;
}
