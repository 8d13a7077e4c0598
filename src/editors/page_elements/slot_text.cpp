/*
 * Turns the items of a header or footer slot, in their order, into the text for one page or into
 * XML. Dates take the same pattern table and the same splitter both ways, so a format number means
 * the same date in each. Page numbers have more styles as text than as XML.
 */
#include "editors/page_elements/slot_text.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/roman_numerals.h"
#include "base/wide_string.h"
#include "editors/page_elements/number_styles.h"
#include "editors/page_elements/settings_xml.h"

namespace editors {
namespace {

// "M" and "D" as they are, "MM" and "DD" with two digits, "Y" for two digits of the year and "YYYY" for all.
constexpr std::string_view kDatePatterns[] = {
    "M/D",        "M/D/Y", "M/D/YYYY", "MM/DD/Y", "MM/DD/YYYY", "D/M/Y",   "D/M/YYYY",   "DD/MM/Y",
    "DD/MM/YYYY", "MM/Y",  "MM/YYYY",  "M.D.Y",   "M.D.YYYY",   "MM.DD.Y", "MM.DD.YYYY", "MM.Y",
    "MM.YYYY",    "D.M.Y", "D.M.YYYY", "DD.MM.Y", "DD.MM.YYYY", "Y-MM-DD", "YYYY-MM-DD"};

// The format is an index into the table, so moving a pattern changes what existing format numbers
// mean.
bool IsDateFormat(int format) { return format >= 0 && format < static_cast<int>(std::size(kDatePatterns)); }

// Hands over each run of a letter, and each separator.
template <class Function>
void ForEachDatePart(std::string_view pattern, Function function) {
  // "MM/YYYY" is handed over as M with 2, the slash with 1 and Y with 4.
  for (size_t i = 0; i < pattern.size();) {
    // The last run has no end to find; the search then returns npos, which min cuts down to the
    // length of the pattern.
    const size_t end = std::min(pattern.find_first_not_of(pattern[i], i), pattern.size());
    function(pattern[i], static_cast<int>(end - i));
    i = end;
  }
}

// Turns tabs into blanks up to the next multiple of 8 and every kind of line end into a single
// line feed, which is where TextLook splits lines. Columns start at 0 for each item, even if
// another item stands before it on the same line.
std::u16string NormalizeText(std::u16string_view text) {
  constexpr size_t kTab = 8;
  std::u16string result;
  size_t column = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\t') {
      // In column 3 a tab becomes 5 blanks, in column 8 it becomes 8.
      const size_t blanks = kTab - column % kTab;
      result.append(blanks, u' ');
      column += blanks;
    } else if (text[i] == '\r' || text[i] == '\n') {
      // A carriage return with a line feed is one line end, so the second character is skipped.
      if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
      result += u'\n';
      column = 0;
    } else {
      result += text[i];
      ++column;
    }
  }
  return result;
}

}  // namespace

std::u16string FormatPageNumberText(const HeaderFooterTextItem& item, int page_index,
                                    const NumberedPages& pages) {
  const bool has_range = pages.start >= 0 && pages.end >= pages.start;
  // Numbering normally starts at the first page that gets the text. If the asked range starts just
  // one page earlier, as with even pages alone, it starts there instead: with start 0, first 1 and
  // offset 1, the page with index 1 gets number 2, not 1.
  const int reference = pages.start >= 0 && pages.first == pages.start + 1 ? pages.start : pages.first;
  const int number = page_index + item.number_offset - reference;
  // This is the number of the last page rather than a count of pages. With start 0, end 9, first
  // 1, last 9 and offset 1 it is 10; without a range, first 2 and last 6 give 5.
  const int total =
      item.number_offset + (has_range ? std::max(pages.last, pages.end) - std::min(pages.start, pages.first)
                                      : pages.last - pages.first);
  // An item's own formatter replaces all styles below and gets the format number unchecked.
  if (item.number_formatter) return item.number_formatter(number, total, item.number_format);

  const std::u16string n = Int64ToWideText(number), t = Int64ToWideText(total);
  // Outside 0 to 3999 the Roman styles fall back to plain digits. A negative offset can make the
  // number negative.
  const bool is_roman = number >= 0 && number < 4000;
  switch (item.number_format) {
    case 1:
      return u"第" + n + u"/" + t + u"页";
    case 2:
      return n + u"/" + t;
    case 3:
      return u"第" + n + u"页";
    case 4:
      return u"第" + n + u"页,共" + t + u"页";
    case 5:
      return u"-" + n + u"-";
    case 6:
      return u"1/" + n;
    case 7:
      // Circled numbers are used up to 10, plain digits beyond.
      return number >= 0 && number <= 10 ? GetCircledNumber(number) : n;
    case 8:
      return FormatChineseNumber(number, ChineseDigits::Financial);
    case 9:
      return is_roman ? base::RomanNumeral(number, base::Case::Upper) : n;
    case 10:
      return is_roman ? base::RomanNumeral(number, base::Case::Lower) : n;
    case 11:
      return FormatLetters(number, /*lower_case=*/false);
    case 12:
      return FormatLetters(number, /*lower_case=*/true);
    case 13:
      return u"第" + FormatChineseNumber(number, ChineseDigits::Plain) + u"页";
    case 14:
      return u"第" + FormatChineseNumber(number, ChineseDigits::Plain) + u"页,共" +
             FormatChineseNumber(total, ChineseDigits::Plain) + u"页";
    default:
      return n;
  }
}

std::u16string FormatDateText(int format, const pdf::LocalTime& day) {
  // An unknown format gives no text at all, unlike in GetDateFormatXml.
  if (!IsDateFormat(format)) return {};
  std::u16string text;
  ForEachDatePart(kDatePatterns[format], [&](char letter, int count) {
    if (letter != 'M' && letter != 'D' && letter != 'Y') {
      text += static_cast<char16_t>(letter);
      return;
    }
    // Only a run of four gives the full year; otherwise 2024 becomes 24.
    const int value = letter == 'M'   ? day.month
                      : letter == 'D' ? day.day
                      : count == 4    ? day.year
                                      : day.year - 2000;
    // The zero depends on the length of the run: 5 March is "03/05" as MM/DD and "3/5" as M/D.
    if (count == 2 && value < 10) text += u'0';
    text += Int64ToWideText(value);
  });
  return text;
}

std::u16string ComposeSlotText(const HeaderFooterSlot& slot, int page_index, const NumberedPages& pages,
                               const pdf::LocalTime& today) {
  std::u16string text;
  for (const HeaderFooterTextItem& item : slot) {
    // Only typed text is normalized. An item of a kind not listed here adds nothing.
    if (item.kind == HeaderFooterTextItem::Text) text += NormalizeText(item.text);
    if (item.kind == HeaderFooterTextItem::PageNumber) text += FormatPageNumberText(item, page_index, pages);
    if (item.kind == HeaderFooterTextItem::Date) text += FormatDateText(item.date_format, today);
  }
  return text;
}

// A date without a day says so, and one without a year too.
std::string GetDateFormatXml(int format) {
  // An unknown format is written as the first pattern, so the XML has a date in any case.
  const std::string_view pattern = kDatePatterns[IsDateFormat(format) ? format : 0];
  std::string xml = "<Date>";
  ForEachDatePart(pattern, [&](char letter, int count) {
    const char* const name = letter == 'M'   ? "Month"
                             : letter == 'D' ? "Day"
                             : letter == 'Y' ? "Year"
                                             : nullptr;
    if (!name) {
      xml += letter;
      return;
    }
    // A single Y stands for a year of two digits, so its length is not its digit count as it is
    // for months and days.
    const int digits = letter == 'Y' && count == 1 ? 2 : count;
    xml += "<" + std::string(name) + " format=\"" + std::to_string(digits) + "\" />";
  });
  // "MM/YYYY" ends with a Day of format 0. These come after the pattern's own parts, so they don't
  // disturb their order.
  if (pattern.find('D') == std::string_view::npos) xml += "<Day format=\"0\" />";
  if (pattern.find('Y') == std::string_view::npos) xml += "<Year format=\"0\" />";
  return xml + "</Date>";
}

// Styles above 4 are written like 0, as the bare index, so the XML doesn't tell them apart.
std::string GetNumberFormatXml(int format) {
  const std::string index = "<PageIndex format=\"1\"/>", total = "<PageTotalNum format=\"n\"/>";
  switch (format) {
    case 1:
      return index + "of" + total;
    case 2:
      return index + "/" + total;
    case 3:
      return "Page" + index;
    case 4:
      return "Page" + index + "of" + total;
    default:
      return index;
  }
}

std::string WriteSlotXml(const HeaderFooterSlot& slot) {
  std::string xml;
  for (const HeaderFooterTextItem& item : slot) {
    if (item.kind == HeaderFooterTextItem::Text) {
      // The text goes out as typed, with its tabs and line ends, and must be escaped because it
      // stands between tags.
      xml += EscapeXmlText(CJXQ_WideString(item.text).UTF8Encode());
    } else if (item.kind == HeaderFooterTextItem::PageNumber) {
      xml += "<Page offset=\"" + std::to_string(item.number_offset) + "\">" +
             GetNumberFormatXml(item.number_format) + "</Page>";
    } else if (item.kind == HeaderFooterTextItem::Date) {
      xml += GetDateFormatXml(item.date_format);
    }
  }
  return xml;
}

}  // namespace editors
