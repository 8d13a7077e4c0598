#pragma once

// What a header or footer says on a page: text, page numbers and dates.

#include <functional>
#include <string>
#include <vector>

#include "pdf/interaction/host_entries.h"

namespace editors {

struct HeaderFooterTextItem {
  enum Kind { Text = 0, PageNumber = 1, Date = 2 };
  // Writes the number itself, from the number, how many there are, and the format.
  using NumberFormatter = std::function<std::u16string(int number, int total, int format)>;

  int kind = Text;
  std::u16string text = {};
  int number_format = 0;  // 0 to 14
  int date_format = 0;    // 0 to 22
  // The number of the first page that gets the text. For even pages alone that is 2, unless the page range
  // names its first page.
  int number_offset = 1;
  NumberFormatter number_formatter = {};
};

using HeaderFooterSlot = std::vector<HeaderFooterTextItem>;

// Indices from 0. `first` and `last` are the outermost pages that get the text, `start` and `end` what the
// user has asked for, or -1.
struct NumberedPages {
  int first = 0, last = 0;
  int start = -1, end = -1;
};

std::u16string ComposeSlotText(const HeaderFooterSlot& slot, int page_index, const NumberedPages& pages,
                               const pdf::LocalTime& today);
std::u16string FormatPageNumberText(const HeaderFooterTextItem& item, int page_index,
                                    const NumberedPages& pages);
std::u16string FormatDateText(int format, const pdf::LocalTime& day);

// ---- The same as XML ----
std::string GetDateFormatXml(int format);
std::string WriteSlotXml(const HeaderFooterSlot& slot);
std::string GetNumberFormatXml(int format);

}  // namespace editors
