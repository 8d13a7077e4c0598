#pragma once

// The HTML or RTF of a clipboard, as words for an editor.

#include <optional>
#include <span>
#include <string_view>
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

// Each character in its run's font, or in one that has it; what no font has is left out. The words stand as
// `like` does: turned, raised and wide.
std::vector<CJXQPVT_Word> WordsOfRichText(const RichText& text, const CJXQPVT_WordProps& like,
                                          CPWL_FontMap& fonts);

// What applications are told of a paste.
std::map<std::string, std::string> PasteReport(PasteFormat format);

}  // namespace editors
