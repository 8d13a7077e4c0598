#pragma once

// Converts HTML and RTF from the clipboard into words for an editor.

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "editors/html_paste/html_items.h"
#include "pdf/edit/text/records.h"
#include "pdf/interaction/edit_events.h"

class CPWL_FontMap;

namespace editors {

enum class PasteFormat : uint8_t { None, Html, Rtf };

struct RichText {
  PasteFormat format = PasteFormat::None;
  std::vector<HtmlRun> runs = {};
  std::optional<uint32_t> ground = {};  // RGB, the background of all of it
};

// Reads the HTML, or the RTF if the HTML contains nothing.
RichText ReadRichText(std::u16string_view html, std::string_view rtf);

// Finds fonts for pasted characters. Remembers each result, since the font map is slow.
class PasteFonts {
 public:
  explicit PasteFonts(CPWL_FontMap& fonts) : fonts_(fonts) {}
  struct Wanted {
    std::u16string family = {};  // or none
    pdf::FontCharset charset = pdf::FontCharset::kAnsi;
    int font_index = -1;  // without a family
    auto operator<=>(const Wanted&) const = default;
  };
  // Sets the font and the code of a character; the wanted font if that has it. Returns false if none has.
  bool Choose(const Wanted& wanted, char32_t character, CJXQPVT_WordProps& props);

 private:
  int Find(const Wanted& wanted, char32_t character);

  CPWL_FontMap& fonts_;
  std::map<Wanted, std::unordered_map<char32_t, int>> known_;
};

// Returns a word for each character in the font of its run, or in another one that has it. Characters that no
// font has are omitted. Rotation, rise and width are those of `like`.
std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          PasteFonts& fonts);
std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          CPWL_FontMap& fonts);
// All words have the style of `like`.
std::vector<CJXQPVT_Word> WordsOfPlainText(std::u16string_view text, const CJXQPVT_WordProps& like,
                                           CPWL_FontMap& fonts);

// Returns what the application is told about a paste.
std::map<std::string, std::string> PasteReport(PasteFormat format);

}  // namespace editors
