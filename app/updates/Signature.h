#pragma once

#include <QByteArray>
#include <QString>

/// Returns whether the file was signed with the private key that belongs to this public key, which is an
/// Ed25519 key in PEM format.
bool isSignedBy(const QByteArray &publicKey, const QString &file, const QByteArray &signature);
