#include "Synaptor/Peers/Proof.h"

#include <sha2.h>
#include <sys/types.h>

namespace {

// The key, padded to a block of the hash function, with each byte changed.
std::array<unsigned char, SHA256_BLOCK_LENGTH> PadKey(LinkKey const& key, unsigned char change)
{
    std::array<unsigned char, SHA256_BLOCK_LENGTH> padded;
    for (std::size_t i = 0; i < padded.size(); ++i)
        padded[i] = (i < key.size() ? key[i] : 0) ^ change;
    return padded;
}

LinkProof HashKeyed(LinkKey const& key, unsigned char change, std::initializer_list<std::string_view> texts)
{
    const auto padded = PadKey(key, change);
    SHA2_CTX context;
    SHA256Init(&context);
    SHA256Update(&context, padded.data(), padded.size());
    for (std::string_view text : texts)
        SHA256Update(&context, reinterpret_cast<const std::uint8_t*>(text.data()), text.size());
    LinkProof hash;
    SHA256Final(hash.data(), &context);
    return hash;
}

}

LinkProof MakeProof(LinkKey const& key, std::initializer_list<std::string_view> texts)
{
    const LinkProof inner = HashKeyed(key, 0x36, texts);
    return HashKeyed(key, 0x5C, {{reinterpret_cast<const char*>(inner.data()), inner.size()}});
}

bool IsSameProof(LinkProof const& one, LinkProof const& other)
{
    unsigned char difference = 0;
    for (std::size_t i = 0; i < one.size(); ++i)
        difference |= one[i] ^ other[i];
    return difference == 0;
}
