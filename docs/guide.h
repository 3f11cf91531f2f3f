// A reference is a page that begins with a guide, written by hand. Programs write the tables behind it anew.
#pragma once

#include <fstream>
#include <iostream>
#include <string>

namespace qorin {

// Prints the guide of a page as it is now, up to the line that ends it. False when there is none.
inline bool printGuide(const char* page)
{
    std::ifstream file(page);
    for (std::string line; std::getline(file, line);) {
        std::cout << line << '\n';
        if (line.starts_with("<!-- From here on"))
            return true;
    }
    std::cerr << "The reference as it is now is needed, with the guide that it begins with\n";
    return false;
}

} // namespace qorin
