#include "base/markup.h"

namespace {

template <class Char>
std::basic_string<Char> Escape(std::basic_string_view<Char> text) {
  std::basic_string<Char> escaped;
  escaped.reserve(text.size());
  const auto append = [&](std::string_view entity) { escaped.append(entity.begin(), entity.end()); };
  for (const Char c : text) {
    switch (c) {
      case '&':
        append("&amp;");
        break;
      case '<':
        append("&lt;");
        break;
      case '>':
        append("&gt;");
        break;
      case '"':
        append("&quot;");
        break;
      case '\'':
        append("&#39;");
        break;
      default: {
        const bool is_control = c >= 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r';
        if (!is_control) escaped.push_back(c);
      }
    }
  }
  return escaped;
}

}  // namespace

std::u16string EscapeMarkup(std::u16string_view text) { return Escape(text); }
std::string EscapeMarkup(std::string_view utf8) { return Escape(utf8); }
