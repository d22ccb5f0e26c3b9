#include "app/document/Changes.h"

#include "platform/base/PropertyList.h"

QVariantMap changesBetween(const QVariantMap &before, const QVariantMap &after) {
    QVariantMap changes;
    for (const QString &key : before.keys() + after.keys())
        if (!platform::samePropertyList(before[key], after[key]))
            changes[key] = after[key];
    return changes;
}

QVariantMap withChanges(QVariantMap dictionary, const QVariantMap &changes) {
    for (auto change = changes.begin(); change != changes.end(); ++change) {
        if (change->isValid())
            dictionary[change.key()] = *change;
        else
            dictionary.remove(change.key());
    }
    return dictionary;
}
