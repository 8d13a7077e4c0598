#pragma once

#include <string_view>

namespace layout {

// How a journal's publisher marks its pages. Texts are compared in lower case, but for the web host and the
// converter. An empty one is found nowhere.
struct PublisherNotice {
  std::string_view short_name{};           // as in the address of its site
  std::string_view short_name_fragment{};  // what is left of it in a bad print
  std::u32string_view web_host{};
  std::string_view converter = "CAJ2PDF";  // names itself in the "Creator" of the document
};

}  // namespace layout
