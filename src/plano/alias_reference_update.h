// Tells the host's database which product each printed code stands for: its table ALIAS knows the products by
// their codes, and gets their references from the table PRODUCT.
#pragma once

namespace qorin {

class IQorinApplication;

// For a player in planogram mode.
void startAliasReferenceUpdate(IQorinApplication& player);

} // namespace qorin
