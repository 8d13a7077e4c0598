#pragma once

// The HTML or RTF of a clipboard, as words for an editor.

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
  std::optional<uint32_t> ground = {};  // behind all of it, RGB
};

// HTML if it says anything, else RTF.
RichText ReadRichText(std::u16string_view html, std::string_view rtf);

// Which font shows a character of text that names another? Asking the font map takes long: each answer is
// kept.
class PasteFonts {
 public:
  explicit PasteFonts(CPWL_FontMap& fonts) : fonts_(fonts) {}
  // Sets font and code. Without a family, those of `preferred`. False if no font has the character.
  bool Choose(std::u16string_view family, int preferred, char32_t character, CJXQPVT_WordProps& props);

 private:
  CPWL_FontMap& fonts_;
  std::map<std::pair<std::u16string, int>, std::unordered_map<char32_t, int>, std::less<>> known_;
};

// Each character in its run's font, or in one that has it; what no font has is left out. The words stand as
// `like` does: turned, raised and wide.
std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          PasteFonts& fonts);
std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          CPWL_FontMap& fonts);
// In the style of `like`.
std::vector<CJXQPVT_Word> WordsOfPlainText(std::u16string_view text, const CJXQPVT_WordProps& like,
                                           CPWL_FontMap& fonts);

// What applications are told of a paste.
std::map<std::string, std::string> PasteReport(PasteFormat format);

}  // namespace editors
