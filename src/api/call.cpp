#include "api/call.h"

#include "workspace/player_settings.h"

namespace qorin {

bool Call::isInquiryOnly() const { return player.getSettings().inquiryOnly; }

void Call::report(std::string_view message)
{
    player.log(withoutSecrets(statement).append(" : ").append(message));
}

void Call::report(std::string_view message, std::string_view word)
{
    // The word may be the password itself.
    if (withoutSecrets(statement) == statement)
        report(Str(message).append(" \"").append(word).append("\""));
    else
        report(message);
}

void Call::explain(std::string_view reason)
{
    player.trace(withoutSecrets(statement).append(" : ").append(reason));
}

// A statement that fails may have been spelt in any way, so nothing behind the word is shown, whatever
// follows it.
Str withoutSecrets(std::string_view statement)
{
    constexpr std::string_view Secret = "password";
    const auto place = toLower(statement).find(Secret);
    if (place == Str::npos || place + Secret.size() == statement.size())
        return Str(statement);
    return Str(statement.substr(0, place + Secret.size())) + " ...";
}

} // namespace qorin
