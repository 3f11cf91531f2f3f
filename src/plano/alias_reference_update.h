// Tells the host's database which product each printed code stands for: its table ALIAS knows the products by
// their codes, and gets their references from the table PRODUCT.
#pragma once

#include "plano/db_dialogues.h"

namespace qorin {

class AliasReferenceUpdate final : public DBDialogue {
public:
    explicit AliasReferenceUpdate(IQorinApplication& player);

private:
    void askForAliases();
    void queueReferenceUpdates(std::string_view aliases);

    std::map<Str, Str> codeToReference_;
};

} // namespace qorin
