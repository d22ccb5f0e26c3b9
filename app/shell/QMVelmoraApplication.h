#pragma once

#include "app/shell/MainMenu.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/desktop/Commands.h"
#include "platform/system/Session.h"

#include <QApplication>
#include <QSessionManager>
#include <functional>
#include <optional>

/// A feature whose work would be lost if the editor ended.
class QuitGuard {
public:
    using Answer = std::function<void(bool)>;
    virtual ~QuitGuard() = default;
    virtual bool holdsQuit() const = 0; ///< such work is being done
    /// Asks the user if need be, and answers when the editor may end, as far as this is concerned.
    virtual void askToQuit(const Answer &mayQuit) = 0;
};

/// The application object. It does the commands that need no document, as the last on their road.
class QMVelmoraApplication : public QApplication, public platform::CommandTarget, public QMEditor {
    Q_OBJECT
public:
    QMVelmoraApplication(int &argc, char **argv);
    ~QMVelmoraApplication() override;
    static QMVelmoraApplication &sharedInstance() { return *static_cast<QMVelmoraApplication *>(qApp); }

    const MainMenu &mainMenu() const { return *_mainMenu; }

    /// Has a command of the application done by a feature, which must list it and outlive the application.
    void delegate(const QString &command, platform::CommandTarget *feature);

    /// Asked before the documents when the user quits. It must outlive the application.
    void setQuitGuard(QuitGuard *guard) { _quitGuard = guard; }

    const platform::CommandTable &commands() const override { return _commands; }
    bool validate(platform::CommandItem &item) override;

    std::shared_ptr<QMTrack> frontTrack() const override;
    std::shared_ptr<QMPlayer> frontPlayer() const override;
    QAction *createMenuItem(uint32_t place, const QString &title, const QString &command,
                            platform::CommandTarget *target) override;

    /// What the user starts the program for: files, or else a window to begin in.
    void open(const QStringList &files);
    /// Tells that the program has started, and shows the help to a new user.
    void welcome();
    /// Opens a file that the program carries, with what the desktop has for such files.
    void openResource(const QString &name, const QString &extension);

    /// Quitting asks the guard and the documents first.
    bool event(QEvent *event) override;
    /// An exception that passed through Qt's event loop would end it, and with it all unsaved work. So what
    /// an event's handler lets out becomes an alert here.
    bool notify(QObject *receiver, QEvent *event) override;

Q_SIGNALS:
    void started(); ///< the user has what the program was started for: features may say something, too

private:
    void performClose();
    void askToQuit(const QuitGuard::Answer &mayQuit);
    void endSession(QSessionManager &session);
    void followDocuments();
    void guardSession();
    void terminate();
    void orderFrontStandardAboutPanel();
    void showActivity();
    void additionalHelp(const platform::CommandItem &item);
    void toggleShown(const platform::CommandItem &item);
    void envelopeShowType(const platform::CommandItem &item);
    void passOn(const platform::CommandItem &item);

    platform::CommandTable _commands;
    QHash<QString, platform::CommandTarget *> _features; ///< by the command that they do
    std::optional<MainMenu> _mainMenu;
    QuitGuard *_quitGuard = nullptr;
    bool _isAsked = false;                          ///< whether it may quit, and the answer is to come
    bool _isQuitting = false;                       ///< nobody minds
    std::optional<platform::KeepLoggedIn> _unsaved; ///< while a document is
};
