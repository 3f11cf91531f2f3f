#include "platform/digest.h"

#include <QMessageAuthenticationCode>
#include <QRandomGenerator>

#include <algorithm>
#include <functional>

namespace qorin {

namespace {

// Stored hashes depend on it. It takes about a tenth of a second.
constexpr int Rounds = 100'000;

using Salt = quint32[4];

// The salt, and behind it the key that PBKDF2 derives with HMAC-SHA-256.
Str hashWith(const QByteArray& salt, std::string_view password)
{
    QMessageAuthenticationCode code(
        QCryptographicHash::Sha256,
        QByteArray::fromRawData(password.data(), static_cast<qsizetype>(password.size())));
    code.addData(salt + QByteArray("\0\0\0\1", 4)); // the number of the only block
    QByteArray block = code.result(), key = block;
    for (int round = 1; round < Rounds; ++round) {
        code.reset();
        code.addData(block);
        block = code.result();
        std::transform(key.cbegin(), key.cend(), block.cbegin(), key.begin(), std::bit_xor<char>());
    }
    return (salt + key).toHex().toStdString();
}

} // namespace

Str digestOf(std::span<const std::uint8_t> data)
{
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData({reinterpret_cast<const char*>(data.data()), static_cast<qsizetype>(data.size())});
    return hash.result().toStdString();
}

Str hashPassword(std::string_view password)
{
    Salt salt;
    QRandomGenerator::system()->fillRange(salt);
    return hashWith(QByteArray(reinterpret_cast<const char*>(salt), sizeof salt), password);
}

bool isHashOf(std::string_view hash, std::string_view password)
{
    const std::string_view salt = hash.substr(0, 2 * sizeof(Salt));
    const Str right =
        hashWith(QByteArray::fromHex({salt.data(), static_cast<qsizetype>(salt.size())}), password);
    int difference = hash.size() != right.size();
    for (std::size_t i = 0; i < std::min(hash.size(), right.size()); ++i)
        difference |= hash[i] ^ right[i];
    return difference == 0;
}

} // namespace qorin
