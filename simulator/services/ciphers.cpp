// Digests and ciphers over strings. Input that they can't use gives an empty string.

// The digests hand their state out between two blocks, which only the library's older functions can do.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "system/bytes.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <cstring>
#include <memory>
#include <numeric>
#include <openssl/evp.h>
#include <openssl/md5.h>
#include <openssl/sha.h>
#include <string>

namespace {

struct Md5 {
    MD5_CTX context;
    std::array<MD5_LONG*, 4> words{&context.A, &context.B, &context.C, &context.D};

    Md5() { MD5_Init(&context); }
    void update(std::string_view data) { MD5_Update(&context, data.data(), data.size()); }
    void finish(uint8_t* digest) { MD5_Final(digest, &context); }
    static uint32_t inDigest(uint32_t word) { return word; }
};

struct Sha1 {
    SHA_CTX context;
    std::array<SHA_LONG*, 5> words{&context.h0, &context.h1, &context.h2, &context.h3, &context.h4};

    Sha1() { SHA1_Init(&context); }
    void update(std::string_view data) { SHA1_Update(&context, data.data(), data.size()); }
    void finish(uint8_t* digest) { SHA1_Final(digest, &context); }
    static uint32_t inDigest(uint32_t word) { return htonl(word); }
};

// A long text comes in several calls, each with the digest of the one before: whole blocks of 64 bytes, then the rest
// with the length of all.
template <class Hash>
std::string digest(std::string_view data, std::string_view previous, bool isLast, uint16_t totalLength) {
    Hash hash;
    std::array<uint32_t, std::tuple_size_v<decltype(hash.words)>> state;
    if (data.empty() || (!isLast && data.size() % 64)) return {};
    if (!previous.empty()) {
        if (previous.size() != sizeof state) return {};
        std::memcpy(state.data(), previous.data(), sizeof state);
        for (size_t i = 0; i < state.size(); ++i)
            *hash.words[i] = Hash::inDigest(state[i]);
    }
    hash.update(data);
    for (size_t i = 0; i < state.size(); ++i)
        state[i] = Hash::inDigest(*hash.words[i]);
    std::string result(reinterpret_cast<const char*>(state.data()), sizeof state);
    if (isLast) {
        hash.context.Nl = totalLength * 8u; // all that was hashed, in bits
        hash.context.Nh = 0;
        hash.finish(reinterpret_cast<uint8_t*>(result.data()));
    }
    return result;
}

template <class Hash> void addDigest(SyscallTable& syscalls, uint32_t number) {
    syscalls.add(number, [](Syscall& call) {
        call.SetResultString(11, digest<Hash>(call.ArgString(0), call.ArgString(4), call.ArgByte(8), call.ArgWord(9)));
    });
}

// AES-128, each block of 16 bytes for itself.
std::string cipher(bool encrypts, const std::string& key, std::string data) {
    constexpr size_t blockSize = 16;
    if (encrypts) data.resize((data.size() + blockSize - 1) / blockSize * blockSize);
    if (key.size() != blockSize || data.size() % blockSize) return {};
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    std::string result(data.size(), 0);
    int size = 0;
    bool done = EVP_CipherInit_ex(context.get(), EVP_aes_128_ecb(), nullptr, bytesOf(key).data(), nullptr, encrypts) &&
                EVP_CIPHER_CTX_set_padding(context.get(), 0) &&
                EVP_CipherUpdate(context.get(), reinterpret_cast<uint8_t*>(result.data()), &size, bytesOf(data).data(),
                                 int(data.size()));
    return done ? result : "";
}

// RC4. The first bytes of the key's stream tell much about the key, so that applications skip some.
std::string StringRc4(const std::string& key, uint16_t skip, std::string data) {
    if (key.empty()) return data;
    std::array<uint8_t, 256> table;
    std::iota(table.begin(), table.end(), uint8_t(0));
    uint8_t a = 0, b = 0;
    for (size_t i = 0; i < table.size(); ++i) {
        b = uint8_t(b + table[i] + uint8_t(key[i % key.size()]));
        std::swap(table[i], table[b]);
    }
    b = 0;
    auto next = [&] {
        b = uint8_t(b + table[++a]);
        std::swap(table[a], table[b]);
        return table[uint8_t(table[a] + table[b])];
    };
    while (skip--)
        next();
    for (char& byte : data)
        byte = char(byte ^ next());
    return data;
}

// The shorter text counts as if it had zeros at its end.
std::string StringXor(std::string a, std::string b) {
    if (a.size() < b.size()) a.swap(b);
    for (size_t i = 0; i < b.size(); ++i)
        a[i] ^= b[i];
    return a;
}

}

void registerCipherServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    addDigest<Md5>(syscalls, 290);
    addDigest<Sha1>(syscalls, 291);
    syscalls.add(463,
                 [](Syscall& call) { call.SetResultString(8, cipher(true, call.ArgString(0), call.ArgString(4))); });
    syscalls.add(464,
                 [](Syscall& call) { call.SetResultString(8, cipher(false, call.ArgString(0), call.ArgString(4))); });
    syscalls.add(579, [](Syscall& call) {
        call.SetResultString(10, StringRc4(call.ArgString(0), call.ArgWord(4), call.ArgString(6)));
    });
    syscalls.add(467, [](Syscall& call) { call.SetResultString(8, StringXor(call.ArgString(0), call.ArgString(4))); });
}
