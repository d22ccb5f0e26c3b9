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

/// What the user did with a track, as it is remembered: to be repeated on the track in front, and kept among
/// the favourites.
struct QMRecordedAction {
    QString name; ///< for the user
    /// Together the key under which a feature registered it: "class:QMAmplifyAction", "amplifyWithSettings:".
    QString target;
    QString selector;
    QVariantList arguments = {}; ///< values that property lists can hold; an invalid one stands for none

    /// Whatever it is called.
    bool doesTheSameAs(const QMRecordedAction &other) const;

    /// As settings, clipboard and drags hold it. What is damaged becomes an action that nobody registered.
    QVariantMap stored() const;
    static QMRecordedAction fromStored(const QVariant &stored);
};

/// The actions that can be repeated: the last ones, the favourites, and what features registered for them.
/// The main thread's.
class QMActionController : public QObject {
    Q_OBJECT
public:
    static QMActionController &sharedInstance();

    /// Features say what can be recorded. Nothing else is ever carried out, whatever is stored or pasted.
    struct Kind {
        QString target;
        QString selector;
        /// Their types, as QVariantMap's. A number comes as that very type; anything else may be missing.
        QList<QMetaType> arguments;
        /// Does it on the track in front, in the background where that takes time.
        std::function<void(const QVariantList &arguments)> perform;
        std::function<bool()> canPerform = {}; ///< none: always
    };
    /// In place of the one with the same target and selector, if there is one.
    void registerKind(const Kind &kind);

    /// Whether its kind is registered, and its arguments are of the right types.
    bool isKnown(const QMRecordedAction &action) const { return argumentsFor(action).has_value(); }
    bool canPerform(const QMRecordedAction &action) const;
    void perform(const QMRecordedAction &action); ///< nothing where it can't be done

    /// Remembers what was done. Features call it when it went well, also when it was repeated.
    void record(const QMRecordedAction &action);

    /// The last five, the newest at the end. No two have the same name: " - 1" and so on tell them apart.
    const QList<QMRecordedAction> &actions() const { return _actions; }
    /// What the newest was recorded as.
    const QString &lastName() const { return _lastName; }
    void clear(); ///< forgets the last ones

    /// Those that are known. They lie in the user defaults, under this key.
    static constexpr const char *FavouritesKey = "QMFavoriteActions";
    QList<QMRecordedAction> favourites() const;
    /// Stored ones that aren't known stay there, for when their feature is back.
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
