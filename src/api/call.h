// One function of the command language while it runs: what it was called with, and the result that it writes.
//
//     Color[2] RGB 1,0.5,0
//
// Reports go to the error log with the whole statement in front; they never become part of the result.
#pragma once

#include "core/list_lexer.h"
#include "workspace/guest_model.h"
#include "workspace/i_qorin_application.h"
#include "workspace/script_source.h"

#include <cstddef>

namespace qorin {

struct ElementList;

class Call {
public:
    Call(IQorinApplication& application, std::string_view text, const ScriptSource& source = HostStatement)
        : player(application),
          script(source),
          guest(source.guest),
          statement(text),
          arguments(text)
    {
    }

    IQorinApplication& player;
    const ScriptSource& script;
    GuestModel* const guest; // whose script it is; null for those of the scene and of hosts
    const std::string_view statement;

    // The selector in brackets: a position from 1 or a name, or neither. An index below 0 and an empty name
    // are neither, too, and there is a selector all the same.
    bool hasSelector = false;
    int position = 0;
    Str name;

    // Without a selector the current element is meant, and often with one that finds nothing. Only what
    // deletes must not take one element for another.
    bool mayMeanCurrent = true;

    // What the class of the statement is about, for the functions that all classes with a list share.
    const ElementList* list = nullptr;

    Str function;
    ListLexer arguments;
    Str result;

    // Where names are looked up, and what may change. A function asks again after it has run a script or
    // fired an event.
    QorUniverse& universe() const { return guest ? *guest->universe : *player.getUniverse(); }
    bool isInquiryOnly() const; // only answers whether it could change the scene

    void report(std::string_view message);
    // With a word in double quotes behind the message.
    void report(std::string_view message, std::string_view word);
    // Why nothing happens, where that is no fault: hosts ask about the selected shelf when there is none,
    // too.
    void explain(std::string_view reason);

    void reportUnknownClass(std::string_view word) { report("Unknown class", word); }
    void reportUnknownFunction() { report("Unknown function", function); }
    void reportNoCurrentElement() { report("No current element"); }
    void reportTooManyArguments() { report("Too many arguments"); }
    void reportMissingArgument() { report("Missing argument"); }
    void reportDeprecatedFunction() { report("Deprecated function", function); }
    void reportNullProperty() { report("Prohibited to set the \"" + function + "\" property to null"); }
    void reportUnknownElement(std::string_view element) { report("Unknown element", element); }
    void reportInvalidIndex(std::string_view text) { report("Invalid index value", text); }
    void reportUnknownEnumerator(std::string_view word) { report("Unknown enumerator", word); }
};

// Whether it calls a function that takes a password.
bool hasPassword(std::string_view statement);

// The statement as it may stand in a log: without passwords, and the users that addresses tell.
Str withoutSecrets(std::string_view statement);

} // namespace qorin
