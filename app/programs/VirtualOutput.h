#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>

/// A virtual output device in the user's sound server. Programs that play on it are recorded together, and
/// can still be heard at the default output. It needs neither root nor a running editor, because the server
/// creates it at each start. Functions may take a moment, so call them in the background.
class VirtualOutput {
    Q_DECLARE_TR_FUNCTIONS(VirtualOutput)
public:
    static constexpr QLatin1StringView Id{"VelmoraVD_UID"}; ///< the device's id
    static QString name() { return "Velmora Pro Output"; }

    static bool isInstalled(); ///< can also be called on the main thread, like isThere()
    static bool isThere();

    /// Installs the output. Until the server's next start, a separate process provides it.
    static platform::Result<> install();
    /// Removes the output. Programs that play on it continue at the default output.
    static platform::Result<> uninstall();
};
