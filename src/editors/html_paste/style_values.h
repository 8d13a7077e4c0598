#pragma once

// The values of style declarations and of attributes, as HTML on a clipboard has them. What cannot be read
// says nothing; lengths are points, and a number without a known unit counts pixels.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "editors/html_paste/html_items.h"

namespace editors {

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

// "#RRGGBB", "rgb(1, 2, 3)", "rgba(…)" and some names.
std::optional<uint32_t> ParseColor(std::string_view value);
// The same for what lies behind text: white paper is no colour there.
std::optional<uint32_t> ParseBackground(std::string_view value);
float ParseFontSize(std::string_view value);
std::optional<float> FontSizeOfNumber(std::string_view value);  // of <font size="1"> to "7"
// A share of the page, as in "50%", is negative: minus the width that it allows at most.
float LengthToPoints(std::string_view value, float page_width);
// The first family, without its quotes.
std::u16string CleanFontFamily(std::string_view value);
bool IsBoldWeight(std::string_view value);
HtmlHAlign ParseHAlign(std::string_view value);
HtmlVAlign ParseVAlign(std::string_view value);
HtmlParaAlign ParseParaAlign(std::string_view value);
HtmlTextTransform ParseTextTransform(std::string_view value);
std::u16string ApplyTextTransform(std::u16string text, HtmlTextTransform transform);

// Reads "1px solid #808080", in any order. False for "none", and the border is as it was.
bool ParseBorder(std::string_view value, HtmlBorder& border);

}  // namespace editors
