#include "api/call.h"

#include "core/addresses.h"
#include "workspace/player_settings.h"

namespace qorin {

namespace {

// Where the arguments begin. A statement that fails may have been spelt in any way, so nothing behind the
// word is shown, whatever follows it.
std::size_t endOfPasswordFunction(std::string_view statement)
{
    constexpr std::string_view Word = "password";
    const std::size_t place = toLower(statement).find(Word);
    return place == Str::npos ? statement.size() : place + Word.size();
}

// A word may be the password itself, or a part of a login that has a blank in it.
bool isSecret(std::string_view word, std::string_view statement)
{
    return statement.find(word) != Str::npos && withoutSecrets(statement).find(word) == Str::npos;
}

} // namespace

bool Call::isInquiryOnly() const { return player.getSettings().inquiryOnly; }

void Call::report(std::string_view message)
{
    player.log(withoutSecrets(statement).append(" : ").append(message));
}

void Call::report(std::string_view message, std::string_view word)
{
    const Str shown = withoutUsers(word);
    if (hasPassword(statement) || (shown == word && isSecret(word, statement)))
        report(message);
    else
        report(Str(message).append(" \"").append(shown).append("\""));
}

void Call::explain(std::string_view reason)
{
    player.trace(withoutSecrets(statement).append(" : ").append(reason));
}

bool hasPassword(std::string_view statement) { return endOfPasswordFunction(statement) < statement.size(); }

Str withoutSecrets(std::string_view statement)
{
    const Str shown(statement.substr(0, endOfPasswordFunction(statement)));
    return withoutUsers(hasPassword(statement) ? shown + " ..." : shown);
}

} // namespace qorin
