// One transfer of a file from a server into a file of this machine, which blocks until it is over. Whoever
// wants a file asks os/download.h, which knows what the cache has of it.
#pragma once

#include "os/cached_file.h"
#include "os/download.h"

#include <optional>
#include <stdexcept>

namespace qorin {

class TemporaryFile;

// An address, taken apart and escaped as servers want it: blanks and letters beyond ASCII are common in the
// names of models.
struct AddressParts {
    explicit AddressParts(const Str& address);

    Str withoutLogin; // the whole of it
    Str login;        // with a user and a password, "anna:secret@"; empty in most
    Str scheme;
    Str path; // not escaped
};

struct TransferFailure : std::runtime_error {
    TransferFailure(Obstacle what, const Str& text) : std::runtime_error(text), obstacle(what) {}
    const Obstacle obstacle;
};

struct Answer {
    bool isUnchanged = false; // since the condition was given, and nothing has come
    CacheRules rules;
};

// How long somebody waits for the first word of a server.
enum class Patience { Long, Short };

// The file is written from its beginning. Nothing when the client has cancelled it; throws a TransferFailure.
std::optional<Answer> transfer(const AddressParts& address, const Str& condition, Patience patience,
                               TemporaryFile& file, IDownloadClient* client);

// Sets up what transfers stand on, which the first of them would do otherwise. It is taken down when the
// process ends, after what was made later.
void prepareTransfers();

} // namespace qorin
