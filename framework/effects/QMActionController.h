#pragma once

#include <QHash>
#include <QMetaType>
#include <QObject>
#include <QVariantList>
#include <functional>
#include <optional>

namespace platform {
struct Notice;
}

/// A recorded action of the user on a track. It can be repeated on the track in front, and kept among the
/// favourites.
struct QMRecordedAction {
    QString name; ///< for the user
    /// Target and selector are the key under which a feature registered the action: "class:QMAmplifyAction",
    /// "amplifyWithSettings:".
    QString target;
    QString selector;
    /// Values of types that property lists support. An invalid one means that there is none.
    QVariantList arguments = {};

    /// Compares everything but the names.
    bool doesTheSameAs(const QMRecordedAction &other) const;

    /// Convert an action for settings, clipboard and drags. Damaged data gives an action that no feature has
    /// registered, so it can't be performed.
    QVariantMap stored() const;
    static QMRecordedAction fromStored(const QVariant &stored);
};

/// The actions that can be repeated: the last ones, the favourites, and the kinds that features have
/// registered. Main thread only.
class QMActionController : public QObject {
    Q_OBJECT
public:
    static QMActionController &sharedInstance();

    /// A kind of action that can be recorded. Features register them; no other action is ever performed,
    /// whatever is stored or pasted.
    struct Kind {
        QString target;
        QString selector;
        /// The types of the arguments, as in QVariantMap. A number must have exactly its type; any other
        /// argument may be missing.
        QList<QMetaType> arguments;
        /// Performs the action on the track in front, in the background if it takes long.
        std::function<void(const QVariantList &arguments)> perform;
        std::function<bool()> canPerform = {}; ///< if empty, always true
    };
    /// Registers a kind, and replaces the one with the same target and selector.
    void registerKind(const Kind &kind);

    /// Returns whether the kind of an action is registered, and its arguments have the right types.
    bool isKnown(const QMRecordedAction &action) const { return argumentsFor(action).has_value(); }
    bool canPerform(const QMRecordedAction &action) const;
    void perform(const QMRecordedAction &action); ///< does nothing if the action can't be performed

    /// Adds an action to the last ones. Features call this after it has succeeded, also when it was repeated.
    void record(const QMRecordedAction &action);

    /// Returns the last five actions, the newest at the end. Equal names get " - 1" and so on appended.
    const QList<QMRecordedAction> &actions() const { return _actions; }
    /// Returns the original name of the newest action.
    const QString &lastName() const { return _lastName; }
    void clear(); ///< forgets the last actions

    /// Returns the favourites whose kinds are registered. They are stored in the user defaults under this
    /// key.
    static constexpr const char *FavouritesKey = "QMFavoriteActions";
    QList<QMRecordedAction> favourites() const;
    /// Replaces the favourites. Stored ones whose kind isn't registered are kept, in case their feature comes
    /// back.
    void setFavourites(const QList<QMRecordedAction> &favourites);

Q_SIGNALS:
    void changed();

private:
    QMActionController();
    void followDefaults(const platform::Notice &);
    const Kind *kindOf(const QMRecordedAction &action) const;
    std::optional<QVariantList> argumentsFor(const QMRecordedAction &action) const;
    QString unusedName(const QString &name) const;

    QList<QMRecordedAction> _actions;
    QString _lastName;
    QHash<std::pair<QString, QString>, Kind> _kinds; ///< by target and selector
};
