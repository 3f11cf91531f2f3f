// Runs the files of the folder `statements`, each in a player of its own. A line is a statement with what it
// must answer, and then everything that it must report:
//
//     Color[7] Name 'Red' => !! No current element
//
// Blanks before the arrow do not count. Empty lines and those that begin with '#' are for readers.
//
// The statements of the guide are run, too.
#include "tests/host/player_host.h"
#include "tests/video_files.h"

#include <QDir>

#include <fstream>

namespace {

class Guide : public HostTest {
protected:
    // The files that statements write go with the test.
    Guide() { QDir::setCurrent(files_.path()); }

    std::string answerAndReports(PlayerWindow& window, const std::string& statement)
    {
        std::string answer = window.run(statement);
        const std::string beginning = statement + " : ";
        for (const std::string& line : traceLines())
            if (line.starts_with(beginning))
                answer += (answer.empty() ? "!! " : " !! ") + line.substr(beginning.size());
        return answer;
    }

private:
    const QTemporaryDir files_;
};

// Readers try what is indented there. Behind an arrow stands the answer that they are to get.
TEST_F(Guide, HoldsWhatItPromises)
{
    QFile file(REFERENCE);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly | QIODevice::Text));
    qorin::makeVideo("spot.mp4", "libx264");
    std::ofstream("prices.txt") << "Reference\tCost\tPrice\tSold\n4711\t2.50\t4.00\t100\n";
    PlayerWindow window;
    window.run("Player RefreshPeriod 10");
    int answers = 0;
    while (!file.atEnd()) {
        const QString line = QString::fromUtf8(file.readLine());
        if (!line.startsWith("    "))
            continue;
        for (const QString& part : line.split(';')) {
            const QStringList promise = part.trimmed().split(" -> ");
            const std::string statement = promise[0].toStdString();
            const std::string answer = answerAndReports(window, statement);
            // A program's loop goes on between its statements, and takes away a selection that no tool needs.
            EXPECT_TRUE(qorin::waitFor([&, turns = window.refreshes] { return window.refreshes > turns; }));
            EXPECT_EQ(answer.find("!!"), answer.npos) << statement << ": " << answer;
            if (promise.size() == 1)
                continue;
            EXPECT_EQ(answer, promise[1].toStdString()) << statement;
            ++answers;
        }
    }
    EXPECT_GT(answers, 0) << "The guide has no examples any more, or they are no longer indented";
}

class Statements : public Guide, public testing::WithParamInterface<std::string> {};

std::vector<std::string> statementFiles()
{
    std::vector<std::string> names;
    for (const QString& name : QDir(STATEMENTS_FOLDER).entryList({"*.txt"}))
        names.push_back(name.chopped(4).toStdString());
    return names;
}

TEST_P(Statements, AnswerAndReportWhatTheyShould)
{
    QFile file(STATEMENTS_FOLDER "/" + QString::fromStdString(GetParam()) + ".txt");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly | QIODevice::Text));
    PlayerWindow window;
    for (int number = 1; !file.atEnd(); ++number) {
        const QString line = QString::fromUtf8(file.readLine()).trimmed();
        if (line.isEmpty() || line.startsWith('#'))
            continue;
        const auto arrow = line.indexOf("=>");
        ASSERT_GT(arrow, 0) << "line " << number;
        std::string statement = line.left(arrow).toStdString();
        statement.erase(statement.find_last_not_of(' ') + 1);
        EXPECT_EQ(answerAndReports(window, statement), line.mid(arrow + 2).trimmed().toStdString())
            << GetParam() << ".txt:" << number << ": " << statement;
    }
}

INSTANTIATE_TEST_SUITE_P(Of, Statements, testing::ValuesIn(statementFiles()),
                         [](const auto& info) { return info.param; });

} // namespace
