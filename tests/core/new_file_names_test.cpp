#include "core/new_file_names.h"

#include <gtest/gtest.h>

namespace qorin {
namespace {

TEST(NewFileNames, StayInTheirFolderAndApart)
{
    NewFileNames names;
    const struct {
        Str name, file;
    } cases[] = {
        {"Shop A", "Shop A"},
        {"../../etc/passwd", ".._.._etc_passwd"},
        {"a\\b:c*d?e\"f<g>h|i\tj\nk", "a_b_c_d_e_f_g_h_i_j_k"},
        {"shop a", "shop a 2"},
        {"Shop A", "Shop A 3"},
        {"Shop A 2", "Shop A 2 2"},
        {"Caf\xC3\xA9", "Caf\xC3\xA9"},
        {"", ""},
        {"", " 2"},
        {Str(149, 'x') + "\xC3\xA9", Str(149, 'x')},
    };
    for (const auto& c : cases)
        EXPECT_EQ(names.make(c.name), c.file);
}

} // namespace
} // namespace qorin
