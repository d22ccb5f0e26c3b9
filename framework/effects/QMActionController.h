#pragma once

#include <QMetaType>
#include <QObject>
#include <QVariantList>
#include <functional>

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
};

/// The actions that can be repeated: the last ones, the favourites, and what features registered for them.
/// The main thread's.
class QMActionController : public QObject {
public:
    static QMActionController &sharedInstance();

    /// Features say what can be recorded. Nothing else is ever carried out, whatever is stored or pasted.
    struct Kind {
        QString target;
        QString selector;
        QList<QMetaType> arguments; ///< their types, as QVariantMap's
        /// Does it on the track in front, in the background where that takes time.
        std::function<void(const QVariantList &arguments)> perform;
        std::function<bool()> canPerform = {}; ///< none: always
    };
    void registerKind(const Kind &kind);

    /// Remembers what was done. Features call it when it went well, also when it was repeated.
    void record(const QMRecordedAction &action);

    bool canPerform(const QMRecordedAction &action) const;
    void perform(const QMRecordedAction &action); ///< nothing where it can't be done

    /// The last ones, the newest at the end.
    const QList<QMRecordedAction> &actions() const { return _actions; }

Q_SIGNALS:
    void changed();

private:
    QList<QMRecordedAction> _actions;
    QList<Kind> _kinds;
};
