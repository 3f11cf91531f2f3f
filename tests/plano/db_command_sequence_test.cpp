#include "plano/db_command_sequence.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(DBCommandSequence, SendsTheStatementThatExceedsTheLimitAlong)
{
    const struct {
        std::vector<std::size_t> statements, batches; // lengths, with two for each separator in a batch
    } cases[] = {
        {{30'000, 30'000, 30'000}, {90'006}},
        {{40'000, 30'000, 10}, {70'004, 12}},
        {{70'000, 1}, {70'002, 3}},
    };
    for (const auto& [statements, batches] : cases) {
        DBCommandSequence sequence;
        for (const std::size_t length : statements)
            EXPECT_TRUE(sequence.append(Str(length, 'x'), "length " + std::to_string(length)));
        std::vector<std::size_t> sent;
        Str status;
        while (const auto batch = sequence.takeBatch()) {
            sent.push_back(batch->size());
            EXPECT_FALSE(sequence.takeBatch());
            status = sequence.getStatus();
            sequence.acknowledge();
        }
        EXPECT_EQ(sent, batches);
        EXPECT_EQ(status, "length " + std::to_string(statements.back()));
        EXPECT_EQ(sequence.getStatus(), "") << "the host has nothing more to do";
    }
}

} // namespace
} // namespace qorin
