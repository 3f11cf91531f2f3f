// Scenes that have been written to a file and read again.
#pragma once

#include "files/model_records.h"
#include "files/model_stream.h"
#include "tests/api/fake_player.h"

namespace qorin {

inline std::vector<std::uint8_t> stored(QorUniverse& universe)
{
    ModelWriter writer(universe, nullptr, ModelForm::File);
    writeModel(writer);
    return packModelStream(writer);
}

// Null when the bytes hold none.
inline std::unique_ptr<QorUniverse> readUniverse(std::span<const std::uint8_t> bytes,
                                                 std::size_t memory = getSpareMemory())
{
    LoadSession session({}, nullptr, memory);
    const auto stream = ModelStream::open(bytes, session);
    return stream ? readModel(*stream, {}, session) : nullptr;
}

// A player whose scene was read.
class ReadPlayer : public FakePlayer {
public:
    explicit ReadPlayer(std::unique_ptr<QorUniverse> read) : read_(std::move(read)) {}
    explicit ReadPlayer(std::span<const std::uint8_t> bytes) : ReadPlayer(readUniverse(bytes)) {}
    QorUniverse* getUniverse() override { return read_.get(); }

private:
    std::unique_ptr<QorUniverse> read_;
};

} // namespace qorin
