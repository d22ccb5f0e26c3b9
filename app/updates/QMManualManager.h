#pragma once

#include "platform/base/Result.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QUrl>
#include <QVariant>

/// The manual is a PDF, which the desktop's viewer shows. It lies in the folder VelmoraPro3 of one of several
/// data folders: the program brings one, and revised ones come from the server that the setting
/// "QMManualsURL" names. On the main thread.
class QMManualManager : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMManualManager)
public:
    static QMManualManager &sharedInstance();

    const platform::CommandTable &commands() const override;
    /// Whether there is a manual, or a server that has one. Nobody is bothered with it unasked, as at the
    /// first start, where nothing shows PDF files.
    bool validate(platform::CommandItem &item) override;

    /// Opens the manual, or offers to get one.
    void showHelp();
    /// Offers a newer revision of the manual, if the server has one. Says nothing otherwise.
    void checkForRevision();

    struct Manual {
        QString version = "0.0", revision = "1";
        QString path = {}; ///< empty: there is none

        bool isNewerThan(const Manual &other) const;
    };
    /// The newest of all folders; of equal ones the first.
    static Manual scanForManual();

private:
    struct Offer {
        Manual manual;
        QUrl url;
        int64_t size;
    };
    static platform::Result<std::vector<Offer>> offersIn(const QByteArray &propertyList);
    static void
    askServer(const std::function<void(const platform::Result<std::vector<Offer>> &)> &completion);
    void installManual();
    void download(const Offer &offer);
    static platform::Result<> install(const Offer &offer, const QString &file);
    static void launchManualAt(const QString &path);

    bool _isDownloading = false;
};
