#pragma once

#include <iostream>
#include <string>

// A sentence for the user in both languages, with a tab between them.
inline void tell(const std::string& english, const std::string& chinese) {
  std::cerr << english << '\t' << chinese << std::endl;
}
