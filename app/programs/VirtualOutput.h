#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>

/// An output of the user's own sound server, for the programs that he sends there: they are recorded
/// together, and heard at the default output as before. It needs no root, and doesn't need the editor either:
/// the server makes it whenever it starts. Functions wait a moment, so they are for the background.
class VirtualOutput {
    Q_DECLARE_TR_FUNCTIONS(VirtualOutput)
public:
    static constexpr QLatin1StringView Id{"VelmoraVD_UID"}; ///< of the device
    static QString name() { return "Velmora Pro Output"; }

    static bool isInstalled(); ///< also on the main thread, like isThere()
    static bool isThere();

    /// Until the server starts again, a process of its own makes the output.
    static platform::Result<> install();
    /// Programs that play on it go on at the default output.
    static platform::Result<> uninstall();
};
