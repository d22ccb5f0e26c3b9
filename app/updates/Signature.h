#pragma once

#include <QByteArray>
#include <QString>

/// Whether the holder of the private key that belongs to this public one (PEM, Ed25519) has signed the whole
/// file.
bool isSignedBy(const QByteArray &publicKey, const QString &file, const QByteArray &signature);
