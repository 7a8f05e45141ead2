#include "common/passwords/secrets.h"

#include "system/bytes.h"
#include "system/files.h"
#include "system/host.h"
#include "system/settings.h"

#include <array>
#include <memory>

#include <fcntl.h>
#include <openssl/evp.h>
#include <unistd.h>

// AES-256-GCM:   nonce (12 bytes) | as many bytes as the secret has | tag (16 bytes)
namespace secrets {
namespace {

constexpr size_t keySize = 32, nonceSize = 12, tagSize = 16;
using Key = std::vector<uint8_t>;
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

std::string keyPath() { return settings::folder() + "secrets.key"; }

// A file of another size has never encrypted anything. One that can't be read may have, so that is a failure.
std::optional<Key> storedKey() {
    if (!files::exists(keyPath())) return std::nullopt;
    Key key = files::read(keyPath());
    return key.size() == keySize ? std::optional(key) : std::nullopt;
}

// The file is the user's alone from its first moment.
void storeKey(const Key& key) {
    std::string temporary = keyPath() + ".XXXXXX";
    int descriptor = mkostemp(temporary.data(), O_CLOEXEC);
    if (descriptor < 0) throw errors::SystemError(errors::last(), keyPath());
    bool isStored = write(descriptor, key.data(), keySize) == keySize && fsync(descriptor) == 0 &&
                    rename(temporary.c_str(), keyPath().c_str()) == 0;
    errors::Code error = errors::last();
    close(descriptor);
    if (isStored) return;
    unlink(temporary.c_str());
    throw errors::SystemError(error, keyPath());
}

Key usersKey() {
    std::optional<Key> key = storedKey();
    if (key) return *key;
    settings::together([&] { // another program may be doing the same
        if ((key = storedKey())) return;
        Host::current().randomBytes(key.emplace(keySize));
        storeKey(*key);
    });
    return *key;
}

void check(int outcome) {
    if (outcome != 1) throw errors::SystemError(errors::invalidData, "encrypted secret");
}

enum Direction { decrypting = 0, encrypting = 1 };

Cipher startCipher(Direction direction, const Key& key, const uint8_t* nonce) {
    Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    check(cipher && EVP_CipherInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, key.data(), nonce, direction));
    return cipher;
}

void runCipher(const Cipher& cipher, std::span<const uint8_t> from, uint8_t* to) {
    int size = 0;
    if (!from.empty()) check(EVP_CipherUpdate(cipher.get(), to, &size, from.data(), int(from.size())));
    check(EVP_CipherFinal_ex(cipher.get(), to + size, &size));
}

}

std::vector<uint8_t> encrypt(std::string_view secret) {
    std::vector<uint8_t> encrypted(nonceSize + secret.size() + tagSize);
    Host::current().randomBytes(std::span(encrypted).first(nonceSize));
    Cipher cipher = startCipher(encrypting, usersKey(), encrypted.data());
    runCipher(cipher, bytesOf(secret), &encrypted[nonceSize]);
    check(EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_AEAD_GET_TAG, tagSize, &encrypted[nonceSize + secret.size()]));
    return encrypted;
}

std::optional<std::string> decrypt(std::span<const uint8_t> encrypted) try {
    std::optional<Key> key = storedKey();
    if (!key || encrypted.size() < nonceSize + tagSize) return std::nullopt;
    ByteReader reader(encrypted);
    Cipher cipher = startCipher(decrypting, *key, reader.readBytes(nonceSize).data());
    auto content = reader.readBytes(reader.left() - tagSize);
    auto tag = reader.read<std::array<uint8_t, tagSize>>();
    check(EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_AEAD_SET_TAG, tagSize, tag.data()));
    std::vector<uint8_t> secret(content.size());
    runCipher(cipher, content, secret.data());
    return std::string(textOf(secret));
} catch (const errors::SystemError&) {
    return std::nullopt;
}

}
