#pragma once

// Rich text as PDF keeps it: paragraphs of XHTML with styles of CSS (ISO 32000-1, 12.7.3.4). "RV" of a field
// is such a text, and "RC" of a note.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pdf {

struct RichText {
  std::u16string text;              // a CR begins a new line
  std::vector<int> style_of;        // of each unit of the text, in `styles`
  std::vector<std::string> styles;  // declarations, those of inner elements last
  std::string body_style;           // holds for the whole text
};

// The body element up to its attributes.
extern const std::string_view kRichTextHead;

// Takes UTF-8. Returns nothing unless that is a "body".
std::optional<RichText> ReadRichText(std::string_view markup);
std::u16string WriteRichText(const RichText& rich);

// Returns the declarations of a style except those of this name.
std::string WithoutDeclaration(std::string_view name, std::string_view style);

// Programs write blanks in many ways, so texts are compared without them.
constexpr bool IsMarkupBlank(char16_t unit) { return unit <= u' ' || unit == 0xA0; }
std::u16string WithoutBlanks(std::u16string_view text);
bool HasLettersOf(const RichText& rich, std::u16string_view text);
// Returns the text in the styles of the one that it takes the place of. What is new looks like the letter
// before it; a text that has nothing in common with the old one looks as that began.
RichText WithText(const RichText& old, std::u16string_view text);

}  // namespace pdf
