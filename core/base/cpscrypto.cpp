#include "core/base/cpscrypto.h"
#include "core/base/error.h"
#include <openssl/evp.h>

QByteArray CPSEncryptText(const QByteArray &text, const QByteArray &ticket)
{
    constexpr int block = 16, keySize = 32;
    // known to the services that decrypt the text
    static constexpr unsigned char start[block] = {0xa7, 0xc3, 0xe9, 0xf1, 0xb2, 0xd8, 0x4e, 0x6a, 0x9c, 0x0f, 0x7d, 0x5b, 0x3e, 0x1a, 0x8c,
                                                   0x4f};
    const QByteArray key = QByteArray::fromBase64(ticket);
    if (key.size() < keySize)
        throw Error("The authentication ticket of the unit is damaged.");
    // The services expect the last block filled with zeros, which the library does not offer.
    const QByteArray plain = text + QByteArray((block - text.size() % block) % block, '\0');
    QByteArray encrypted(plain.size(), Qt::Uninitialized);
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int written = 0;
    if (!EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_cbc(), nullptr, reinterpret_cast<const unsigned char *>(key.data()), start)
        || !EVP_CIPHER_CTX_set_padding(cipher.get(), 0)
        || !EVP_EncryptUpdate(cipher.get(), reinterpret_cast<unsigned char *>(encrypted.data()), &written,
                              reinterpret_cast<const unsigned char *>(plain.data()), int(plain.size()))
        || written != plain.size())
        throw Error("The link cannot be encrypted.");
    return encrypted.toBase64();
}
