#pragma once

#include "platform/base/Result.h"
#include "platform/desktop/Commands.h"

#include <QCoreApplication>
#include <QUrl>
#include <QVariant>

/// Opens the manual, a PDF, in the desktop's viewer. Manuals are in the folder VelmoraPro3 of several data
/// folders. The program comes with one, and revised ones are on the server in the setting "QMManualsURL". Use
/// it on the main thread.
class QMManualManager : public platform::CommandTarget {
    Q_DECLARE_TR_FUNCTIONS(QMManualManager)
public:
    static QMManualManager &sharedInstance();

    const platform::CommandTable &commands() const override;
    /// Returns whether there is a manual, or a server for it. At the first start, when the manual opens by
    /// itself, also requires a program for PDF files.
    bool validate(platform::CommandItem &item) override;

    /// Opens the manual, or offers to get one.
    void showHelp();
    /// Offers a newer revision of the manual if the server has one. Otherwise, does nothing.
    void checkForRevision();

    struct Manual {
        QString version = "0.0", revision = "1";
        QString path = {}; ///< empty if there is none

        bool isNewerThan(const Manual &other) const;
    };
    /// Returns the newest manual in all folders. If several are equal, returns the first one.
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
