// Runs the statements of tests/host/statements without a window: tests/host/statements/*.txt say what each
// must answer and report.
#include "os/files.h"
#include "tests/api/fake_player.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace qorin {
namespace {

TEST(StatementFiles, AnswerAndReportWhatTheyShould)
{
    for (const auto& entry : std::filesystem::directory_iterator(STATEMENTS_FOLDER)) {
        std::ifstream file(entry.path());
        FakePlayer player;
        int number = 0;
        for (Str line; std::getline(file, line);) {
            ++number;
            const auto arrow = line.find("=>");
            if (line.empty() || line.starts_with('#') || arrow == Str::npos)
                continue;
            Str statement = line.substr(0, arrow), expected = line.substr(arrow + 2);
            trimTrailing(statement, ' ');
            trimLeading(expected, ' ');
            EXPECT_EQ(player.run(statement), expected)
                << entry.path().filename().string() << ':' << number << ": " << statement;
        }
    }
}

} // namespace
} // namespace qorin
