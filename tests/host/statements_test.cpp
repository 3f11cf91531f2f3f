// Runs the files of the folder `statements`, each in a player of its own. A line is a statement with what it
// must answer, and then everything that it must report:
//
//     Color[7] Name 'Red' => !! No current element
//
// Blanks before the arrow do not count. Empty lines and those that begin with '#' are for readers.
#include "tests/host/player_host.h"

#include <QDir>

namespace {

class Statements : public HostTest, public testing::WithParamInterface<std::string> {
protected:
    std::string answerAndReports(PlayerWindow& window, const std::string& statement)
    {
        std::string answer = window.run(statement);
        const std::string beginning = statement + " : ";
        for (const std::string& line : traceLines())
            if (line.starts_with(beginning))
                answer += (answer.empty() ? "!! " : " !! ") + line.substr(beginning.size());
        return answer;
    }
};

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
