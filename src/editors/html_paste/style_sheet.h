#pragma once

// The rules of the pasted HTML's own style sheets, and what they and an element's attributes make of a style.

#include <gumbo.h>

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "editors/html_paste/style_values.h"

namespace editors {

// Which blanks of the source are text.
enum class Blanks : uint8_t {
  Collapse,  // as HTML has it: one between words
  Keep,      // all, but ends of lines are none
  Layout,    // all, and each end of a line ends a line
};

// How an element looks. Its children take over the first four.
struct ElementStyle {
  HtmlRun run;
  Blanks blanks = Blanks::Collapse;
  float tab_interval = 10;
  // What list items begin with: '1', 'a', 'A', 'i' and 'I' are counted on, '*' is a bullet, 0 nothing.
  char list_marker = '*';

  std::optional<uint32_t> background = {};
  std::optional<HtmlHAlign> h_align = {};
  std::optional<HtmlVAlign> v_align = {};
  std::optional<HtmlParaAlign> para_align = {};
  float text_indent = 0, margin_left = 0;
  float parent_font_size = 12;
};

// The first attribute of that name; empty if there is none.
std::string_view GetAttribute(const GumboElement& element, const char* name);
std::string_view TagNameOf(const GumboElement& element);  // in lower case; empty for an unknown one

class StyleSheet {
 public:
  // The text must outlive the sheet. Only rules for an element, a class, or an element with a class count.
  void Add(std::string_view css);

  // Returns the style of an element within another one that looks like `parent`.
  ElementStyle StyleOf(const GumboElement& element, const ElementStyle& parent) const;
  // All that is said about an element itself, the strongest last.
  Declarations DeclarationsOf(const GumboElement& element) const;

 private:
  template <class Use>
  void ForEachRule(const GumboElement& element, std::string_view classes, Use use) const;

  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };
  size_t declaration_count_ = 0;
  std::unordered_map<std::string, Declarations, Hash, std::equal_to<>> rules_;  // by "td", ".name", "td.name"
};

}  // namespace editors
