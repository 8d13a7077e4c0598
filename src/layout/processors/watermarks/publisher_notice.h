#pragma once

#include <string>

#include "base/ascii.h"

namespace layout {

// How a journal's publisher marks its pages. Texts are compared in lower case, but for the web host and the
// converter. An empty one is found nowhere.
struct PublisherNotice {
  // Tells the names from the address that the notices show: "journals" from "www.journals.example".
  static PublisherNotice ForWebHost(const std::string& host) {
    constexpr size_t kFragment = 3;
    const size_t begin = host.starts_with("www.") ? 4 : 0;
    std::string name = host.substr(begin, host.find('.', begin) - begin);
    for (char& c : name) c = base::ToAsciiLower(c);
    return {.short_name = name,
            .short_name_fragment = name.substr(0, kFragment),
            .web_host = {host.begin(), host.end()}};
  }

  std::string short_name{};           // as in the address of its site
  std::string short_name_fragment{};  // what is left of it in a bad print
  std::u32string web_host{};
  std::string converter = "CAJ2PDF";  // names itself in the "Creator" of the document
};

}  // namespace layout
