#pragma once

#include "app/shell/MainMenu.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/desktop/Commands.h"
#include "platform/system/Session.h"

#include <QApplication>
#include <QSessionManager>
#include <functional>
#include <optional>

/// A feature with work that would be lost if the editor quit.
class QuitGuard {
public:
    using Answer = std::function<void(bool)>;
    virtual ~QuitGuard() = default;
    virtual bool holdsQuit() const = 0; ///< whether such work is going on
    /// Asks the user if necessary, and answers whether the editor may quit as far as this feature is
    /// concerned.
    virtual void askToQuit(const Answer &mayQuit) = 0;
};

/// The application object. It has the commands that need no document, and is the last command target to be
/// asked.
class QMVelmoraApplication : public QApplication, public platform::CommandTarget, public QMEditor {
    Q_OBJECT
public:
    QMVelmoraApplication(int &argc, char **argv);
    ~QMVelmoraApplication() override;
    static QMVelmoraApplication &sharedInstance() { return *static_cast<QMVelmoraApplication *>(qApp); }

    const MainMenu &mainMenu() const { return *_mainMenu; }

    /// Lets a feature do one of the application's commands. The feature must list the command and outlive the
    /// application.
    void delegate(const QString &command, platform::CommandTarget *feature);

    /// Sets the guard that is asked before the documents when the user quits. It must outlive the
    /// application.
    void setQuitGuard(QuitGuard *guard) { _quitGuard = guard; }

    const platform::CommandTable &commands() const override { return _commands; }
    bool validate(platform::CommandItem &item) override;

    std::shared_ptr<QMTrack> frontTrack() const override;
    std::shared_ptr<QMPlayer> frontPlayer() const override;
    QAction *createMenuItem(uint32_t place, const QString &title, const QString &command,
                            platform::CommandTarget *target) override;

    /// Opens the files with which the program was started, or a window to begin in if there are none.
    void open(const QStringList &files);
    /// Reports that the program has started, and shows the help to new users.
    void welcome();
    /// Opens a file from the program's resources with the desktop's program for such files.
    void openResource(const QString &name, const QString &extension);

    /// Asks the guard and the documents before quitting.
    bool event(QEvent *event) override;
    /// Shows an alert for an exception that leaves an event handler. If the exception passed through Qt's
    /// event loop, the program would end, and all unsaved work would be lost.
    bool notify(QObject *receiver, QEvent *event) override;

Q_SIGNALS:
    /// Emitted when files or the first window are open, so that features may show messages, too.
    void started();

private:
    void lendKeys() const;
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
    QHash<QString, platform::CommandTarget *> _features; ///< by the command that each feature does
    std::optional<MainMenu> _mainMenu;
    QuitGuard *_quitGuard = nullptr;
    bool _isAsked = false;    ///< whether the user is being asked if the program may quit
    bool _isQuitting = false; ///< whether everybody has agreed to quit
    std::optional<platform::KeepLoggedIn> _unsaved; ///< exists while a document has unsaved changes
};
