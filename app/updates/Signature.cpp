#include "app/updates/Signature.h"

#include "platform/base/FreeWith.h"

#include <QFile>
#include <memory>
#include <openssl/evp.h>
#include <openssl/pem.h>

using platform::FreeWith;

static auto readKey(const QByteArray &pem) {
    const std::unique_ptr<BIO, FreeWith<BIO_free>> text(BIO_new_mem_buf(pem.data(), int(pem.size())));
    return std::unique_ptr<EVP_PKEY, FreeWith<EVP_PKEY_free>>(
        PEM_read_bio_PUBKEY(text.get(), nullptr, nullptr, nullptr));
}

bool isSignedBy(const QByteArray &publicKey, const QString &file, const QByteArray &signature) {
    const auto key = readKey(publicKey);
    QFile content(file);
    if (!key || EVP_PKEY_id(key.get()) != EVP_PKEY_ED25519 || !content.open(QFile::ReadOnly))
        return false;
    const uchar *bytes = content.map(0, content.size()); // Ed25519 needs the whole message at once
    const std::unique_ptr<EVP_MD_CTX, FreeWith<EVP_MD_CTX_free>> context(EVP_MD_CTX_new());
    return bytes && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), reinterpret_cast<const uchar *>(signature.data()),
                            size_t(signature.size()), bytes, size_t(content.size())) == 1;
}
