// Files of the user that go to the host's database, as commands for whoever keeps that.
#pragma once

#include "plano/product_list.h"

#include <optional>

namespace qorin {

class IQorinApplication;

// Sends a file, under a name that the host gives it there. False when the file cannot be read or the name
// cannot be sent.
bool uploadFile(IQorinApplication& player, const Str& path, const Str& name);

// Sends the products of a list, see product_list.h, and answers it; nothing when the file cannot be read.
std::optional<ProductList> uploadProducts(IQorinApplication& player, const Str& path);

// Sends a whole database, which the user chooses.
void importDatabase(IQorinApplication& player);

} // namespace qorin
