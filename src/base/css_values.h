#pragma once

// The style declarations of HTML and XHTML. What cannot be read says nothing.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

// "color: red; font-size: 12pt", cut up once. The text must outlive it.
class Declarations {
 public:
  struct Item {
    std::string_view name, value;  // without blanks around them
  };

  Declarations() = default;
  explicit Declarations(std::string_view text) { Add(text); }
  void Add(std::string_view text);
  void Add(const Item& item) { items_.push_back(item); }

  // The last value; empty if there is none.
  std::string_view Get(std::string_view name) const;
  size_t size() const { return items_.size(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }

 private:
  std::vector<Item> items_;
};

std::string_view TrimBlanks(std::string_view text);

// The number at the start, whatever follows; 0 if there is none. Always finite.
float ReadNumber(std::string_view text);

// "#RRGGBB", "#RGB", "rgb(1, 2, 3)", "rgba(…)" and some names.
std::optional<uint32_t> ParseColor(std::string_view value);
// The first family, without its quotes.
std::u16string CleanFontFamily(std::string_view value);
bool IsBoldWeight(std::string_view value);

}  // namespace base
