/*
 * Decides whether the lines in a page's header or footer band repeat those recorded for an earlier
 * page. MatchBandText groups the lines into rows, walks them from the page's edge inwards, and has
 * a single BandTextMatcher pair their lines with recorded ones. Rows are accepted until one fails;
 * then the innermost accepted rows are given back if they belong to the body, and what is left
 * must not look like fields or a table. Texts are compared in two strengths: RepeatsLetterByLetter
 * allows only a number that rises with the page distance, TextsMatchAcrossPages also a small edit
 * distance.
 */
#include "layout/processors/cross_page/band_text_match.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "base/text/unicode_properties.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/characters/list_labels.h"
#include "layout/framework/characters/numerals.h"
#include "layout/framework/characters/page_numbers.h"
#include "layout/framework/characters/text_likeness.h"
#include "layout/generators/header_footer/band_lines.h"

namespace layout {
namespace {

using Line = JXQDFLR_CrossPageText;
using Row = std::vector<Line>;

bool HasLongNumber(std::u16string_view text) {
  constexpr int kMaxDigits = 15;
  int digits = 0;
  for (const char16_t c : text) {
    // Any other character restarts the count, so 16 digits in a row are needed; four groups of
    // four with spaces between them don't count.
    digits = IsDigitOfAnyWidth(c) ? digits + 1 : 0;
    if (digits > kMaxDigits) return true;
  }
  return false;
}

// "Figure 3"
bool HasNumberedCaption(std::u16string_view text) {
  // The fallback looks for these words anywhere before the first digit, in the text's own
  // spelling, whereas IsNumberedCaption gets a lower-case copy without spaces.
  constexpr std::u16string_view kWords[] = {u"Fig", u"fig", u"Tab", u"tab", u"TABLE", u"图", u"表"};
  CJXQ_WideString letters(text);
  letters.MakeLower();
  letters.Remove(u' ');
  if (IsNumberedCaption(letters)) return true;
  const auto digit = std::ranges::find_if(text, IsDigitOfAnyWidth);
  if (digit == text.end()) return false;
  const std::u16string_view before = text.substr(0, digit - text.begin());
  return std::ranges::any_of(kWords, [&](auto word) { return before.find(word) != before.npos; });
}

bool IsCjkText(std::u16string_view text) {
  // all_of holds for an empty text, so that case is excluded first.
  return !text.empty() &&
         std::ranges::all_of(text, [](char16_t c) { return IsCjkScript(GetUnicodeScript(c)); });
}

// Only this page's side is stripped here; the recorded text is compared as it stands.
CJXQ_WideString WithoutPunctuation(const CJXQ_WideString& text) {
  CJXQ_WideString kept = text;
  std::erase_if(kept, [](char16_t c) { return IsDotLeaderChar(c) || IsPunctuation(c); });
  return kept;
}

// Returns the text's length when there is no colon, so callers must test the result against
// size().
size_t FirstColon(std::u16string_view text) {
  return static_cast<size_t>(std::ranges::find_if(text, [](char16_t c) { return IsColonChar(c); }) -
                             text.begin());
}

// "Author: ..."
bool IsLabelledFooterLine(std::u16string_view text) {
  const size_t colon = FirstColon(text);
  // "Date: 5 May" passes with its colon at index 4; "A: 5 May" fails with its colon at 1.
  return colon < text.size() && text.size() <= 30 && colon >= 2 && colon <= 5;
}

bool OpensNumberedSection(std::u16string_view text) {
  const ListLabelCode label = ParseListLabel(text);
  return label && label.form != LabelForm::kOrdinal &&
         !(label.form == LabelForm::kMultiLevel && label.kind == NumberingKind::kChineseNumeral);
}

bool IsCentredTitle(const Line& line, const CJXQDFLR_Rect& page) {
  const float off = std::fabs(page.Horizontal().Center() - line.box.Horizontal().Center());
  // The centre may be off by twice the font size, but a line that is neither bold nor above 16
  // must be above 13.5 and within half its size. At size 14 and normal weight, 6 off passes and 8
  // off doesn't.
  return off < 2 * line.size && ((off < line.size / 2 && line.size > 13.5f) ||
                                 (line.weight > 400 && line.size > 10) || line.size > 16);
}

bool StandsWhereRecorded(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& recorded) {
  constexpr float kInside = 0.9f;
  if (box.NearlyContains(recorded, kInside) || recorded.NearlyContains(box, kInside) ||
      !(std::fabs(box.Height() - recorded.Height()) < 1.5f)) {
    return true;
  }
  // Wide boxes may differ by up to 15 in width if they overlap horizontally, so 200 and 210 are
  // near. Those side by side at the same height must agree within 1. Narrow boxes have to
  // intersect.
  const float difference = std::fabs(box.Width() - recorded.Width());
  const bool is_near =
      std::min(box.Width(), recorded.Width()) > 50
          ? (box.Horizontal().Intersects(recorded.Horizontal()) && difference < 15) ||
                (FloatRangesOverlapByRatio(box.Vertical(), recorded.Vertical(), kInside) && difference < 1)
          : box.Intersects(recorded) && difference < 12;
  // Horizontal overlap alone says nothing about height, so the vertical distance is limited here.
  return is_near && std::fabs(box.Vertical().Center() - recorded.Vertical().Center()) <= 40;
}

// On left pages heads stand on the left, on right ones on the right.
bool StandsMirrored(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& recorded, const CJXQDFLR_Rect& page) {
  // Each box's margin is compared with the opposite margin of the other. On a page from 0 to 600,
  // a box from 50 to 150 mirrors one from 450 to 550: the outer margins are both 50, the inner
  // ones both 450.
  constexpr float kSamePlace = 15;  // points
  return FloatRangesOverlapByRatio(box.Vertical(), recorded.Vertical(), 0.9f) &&
         std::fabs((box.left - page.left) - (page.right - recorded.right)) < kSamePlace &&
         std::fabs((page.right - box.right) - (recorded.left - page.left)) < kSamePlace;
}

// ---- One row

struct RowMatch {
  int Counted() const { return lines - empty; }

  // `lines` is the full length of the row from the start, so lines left unseen after an early end
  // count as unmatched. `page_numbers` counts matched lines only.
  int lines = 0, empty = 0, matched = 0, page_numbers = 0;
  bool is_page_number = false;
  bool repeats_wholly = true;  // letter by letter
  std::vector<Line> matches;
};

// One matcher must serve all rows of a band, because is_used_ carries over from row to row and
// keeps a recorded line from being matched twice. It holds references to the page, the recorded
// lines and the body rows, which must outlive it.
class BandTextMatcher {
 public:
  BandTextMatcher(const PageFrame& page, PageBand band, const std::vector<Line>& recorded, int pages,
                  const BodyRows& body, size_t row_count)
      : page_(page),
        band_(band),
        recorded_(recorded),
        pages_(pages),
        body_(body),
        is_used_(recorded.size()),
        row_count_(row_count) {}

  // Compares the row's lines up to the first that can't be part of a header or footer.
  RowMatch Compare(const Row& row) {
    RowMatch facts;
    facts.lines = static_cast<int>(row.size());
    facts.is_page_number = row.size() == 1 && ParsePageNumber(row[0].text);
    for (const Line& line : row) {
      if (CompareLine(line, &line == &row.front(), facts) == AfterLine::kEndRow) break;
    }
    // TakeRecorded clears the flag only for pairs that match loosely; a line without a partner has
    // to clear it here.
    if (facts.matched < facts.Counted()) facts.repeats_wholly = false;
    return facts;
  }

 private:
  enum class AfterLine : uint8_t { kGoOn, kEndRow };

  // Counts the line in `facts`, from which the row is judged when all its lines have been seen.
  AfterLine CompareLine(const Line& line, bool is_first, RowMatch& facts) {
    if (line.text.empty()) {
      ++facts.empty;
      return AfterLine::kGoOn;
    }
    if (line.text.size() > 100) return AfterLine::kEndRow;
    if (line.size > 8.5f && LooksLikeSentence(line.text, page_.IsLandscape() && line.size > 14)) {
      // Takes back what earlier lines of the row matched, so a sentence rejects the row as a
      // whole. The other early ends keep their count, and the row may still pass in MatchBandText.
      facts.matched = 0;
      return AfterLine::kEndRow;
    }
    // Tested on the raw text, since WithoutPunctuation removes leader dots.
    if (HasLeaderDots(line.text) || (line.text.size() > 14 && HasLongNumber(line.text)))
      return AfterLine::kEndRow;
    Line cleaned = line;
    cleaned.text = WithoutPunctuation(line.text);
    const bool is_title = IsCentredTitle(line, page_.page_box);
    // Lines passed over here still count as unmatched, unlike empty ones. A header row with such a
    // line can therefore pass only if it has more than 14 lines.
    if (cleaned.text.empty() || (is_title && page_.IsLandscape()) ||  // slides in a row may share a title
        (cleaned.text.size() < 3 && IsCjkText(cleaned.text))) {
      return AfterLine::kGoOn;
    }
    if (is_first && HasNumberedCaption(cleaned.text)) return AfterLine::kEndRow;
    // A lone page number isn't matched as a header of its own; it needs other rows in the band.
    if (band_.IsHeader() && facts.is_page_number && row_count_ == 1) return AfterLine::kEndRow;
    if (TakeRecorded(cleaned, is_title || (band_.IsHeader() && body_.StandsOut(cleaned)), facts)) {
      ++facts.matched;
      facts.page_numbers += ParsePageNumber(cleaned.text).has_value();
      facts.matches.push_back(std::move(cleaned));
    }
    return AfterLine::kGoOn;
  }

  // A heading must repeat letter by letter.
  bool TakeRecorded(const Line& line, bool is_heading, RowMatch& facts) {
    const bool in_page_number_row = facts.is_page_number;
    for (size_t i = 0; i < recorded_.size(); ++i) {
      const Line& other = recorded_[i];
      if (is_used_[i]) continue;
      // Size and weight must agree, except in a row that is just a page number.
      if (!in_page_number_row && (!(std::fabs(line.size - other.size) < 1) || line.weight != other.weight ||
                                  (other.text.size() < 3 && IsCjkText(other.text)))) {
        continue;
      }
      const bool repeats_wholly = RepeatsLetterByLetter(line.text, other.text, pages_, is_heading);
      // In the recorded place a loose match will do, unless the line is a heading. In the mirrored
      // place the text must repeat strictly, because the position says less.
      const bool is_match =
          StandsWhereRecorded(line.box, other.box)
              ? repeats_wholly || (!is_heading && TextsMatchAcrossPages(line.text, other.text))
              : repeats_wholly && StandsMirrored(line.box, other.box, page_.page_box);
      if (!is_match) continue;
      facts.repeats_wholly = facts.repeats_wholly && repeats_wholly;
      is_used_[i] = true;
      return true;
    }
    return false;
  }

  const PageFrame& page_;
  const PageBand band_;
  const std::vector<Line>& recorded_;
  const int pages_;  // how many pages ago that was
  const BodyRows& body_;
  // Parallel to recorded_, by index.
  std::vector<bool> is_used_;
  const size_t row_count_;
};

bool IsRowOfFields(const Row& row) {
  // Four or more lines side by side count as fields, and so does a single line of over 10
  // characters with an early colon: "Name: John Smith" has it at 4, "Address: 5 High Street" too
  // late at 7.
  if (row.size() > 3) return true;
  if (row.size() != 1 || row[0].text.size() <= 10) return false;
  const auto is_early = [&](char16_t colon) {
    const size_t place = row[0].text.find(colon);
    return place >= 1 && place <= 4;
  };
  // A fullwidth colon is looked at only if the text has no ASCII one.
  return row[0].text.find(u':') != std::u16string_view::npos ? is_early(u':') : is_early(u'：');
}

// Whether the matched lines stand in columns, as those of a table do.
bool StandInColumns(const std::vector<Line>& matched, const std::vector<Row>& rows, PageBand band,
                    int full_rows) {
  constexpr float kColumnGap = 15;  // points
  const CJXQDFLR_RangeList columns = ProjectLinesToRangeList(matched, kColumnGap, Axis::X);
  if (columns.Count() > 3) return true;
  // Two columns, such as a title and a page number, are common in a header, so they make a table
  // only from four full rows on.
  if (columns.Count() == 2) return full_rows > 3;
  if (columns.Count() < 2) return false;

  // Just three columns get this far. A row is spread if it has three columns itself, or two that
  // span less than 66% of the whole width: with 400 in all, less than 264.
  const float width = columns.TotalLength() + columns.TotalGap();
  const auto spread = std::ranges::count_if(rows, [&](const Row& row) {
    const CJXQDFLR_RangeList own = ProjectLinesToRangeList(row, kColumnGap, Axis::X);
    return own.Count() > 2 || (own.Count() == 2 && own.TotalLength() + own.TotalGap() < 0.66f * width);
  });
  // Ten rows allow four spread ones, three rows allow two. A header of two rows that are both
  // spread is a table all the same.
  const int most_spread = std::max(static_cast<int>(0.4f * rows.size()), 2);
  if (band.IsHeader() && (spread > most_spread || (spread == 2 && rows.size() == 2))) return true;
  return ProjectLinesToRangeList(matched, 0, Axis::Y).Count() > 6;
}

}  // namespace

CJXQDFLR_Rect BoxOfLines(const std::vector<Line>& lines) {
  CJXQDFLR_Rect box;
  for (const Line& line : lines) box.Union(line.box);
  return box;
}

std::vector<Row> GroupLinesIntoRows(const std::vector<Line>& lines) {
  const CJXQDFLR_RangeList heights = ProjectLinesToRangeList(lines, 0.5f, Axis::Y);
  std::vector<Row> rows(heights.Count());
  for (const Line& line : lines) {
    // Rows follow the order of the ranges, and lines keep their given order within a row. A line
    // that no range contains is dropped.
    const int row = heights.FindContainingRange(line.box.Vertical());
    if (row >= 0) rows[row].push_back(line);
  }
  return rows;
}

BandTextMatch MatchBandText(const PageFrame& page, PageBand band, const std::vector<Line>& lines,
                            const JXQDFLR_CrossPageRecord& record, const BodyRows& body) {
  using enum BandTextMatch::Verdict;
  // More than any header or footer has. Comparing each with each would take too long.
  constexpr size_t kMaxLines = 1000;
  const std::vector<Line>& recorded = band.Of(record).lines;
  std::vector<Row> rows = GroupLinesIntoRows(lines);
  if (recorded.empty() || rows.empty() || std::max(lines.size(), recorded.size()) > kMaxLines) return {};
  if (band.IsHeader()) std::ranges::reverse(rows);  // from the page's edge inwards

  // Numbers must rise by exactly this much: on page 7, compared with page 5, a recorded "9" has to
  // read "11".
  const int pages = page.PageIndex() - record.page_index;
  BandTextMatcher matcher(page, band, recorded, pages, body, rows.size());
  std::vector<Line> matched;
  struct TakenRow {
    bool repeats_wholly;
    CJXQDFLR_Rect box;
    // Length of `matched` before this row was added, to which it is cut when the row is given
    // back.
    size_t matched_before;
  };
  std::vector<TakenRow> taken;
  int accepted = 0, blank = 0;
  bool is_continuous = true;
  for (size_t i = 0; i < rows.size(); ++i) {
    const Row& row = rows[i];
    // The texts are joined so that a label is found even if it is a line of its own.
    CJXQ_WideString text;
    for (const Line& line : row) text += line.text;
    // "1.2 Foxes   7" may open a section, or name it on each of its pages.
    const bool names_section =
        body.StandsApart(BoxOfLines(row)) && std::ranges::all_of(row, [&](const Line& line) {
          return RepeatsRecordedLine(line, recorded, pages);
        });
    if (row.empty() || (OpensNumberedSection(text) && !names_section) ||
        (!band.IsHeader() && row.size() == 1 && IsLabelledFooterLine(text))) {
      // The row is passed over without ending the walk, but a row that matches further in would
      // then be cut off from the edge, and the whole comparison is given up below.
      is_continuous = false;
      continue;
    }

    const RowMatch facts = matcher.Compare(row);
    const int unmatched = facts.Counted() - facts.matched;
    // In very long rows five matches suffice, and just the matched lines are kept. Such a row
    // isn't entered in `taken`.
    if (facts.lines > 14 && facts.matched > 4) {
      ++accepted;
      matched.insert(matched.end(), facts.matches.begin(), facts.matches.end());
    } else if (facts.lines == facts.empty) {
      ++accepted;
      ++blank;
    } else if (unmatched < 3 && facts.matched > 0 &&
               ((!band.IsHeader() && facts.page_numbers <= facts.matched) ||
                (facts.Counted() == 1 && facts.page_numbers == 1) || facts.lines == facts.matched)) {
      // Two unmatched lines need at least three matched ones: 3 of 5 passes, 2 of 4 gives up the
      // comparison.
      if (!is_continuous || (unmatched == 2 && facts.matched < 3)) return {};
      ++accepted;
      taken.push_back({facts.repeats_wholly, BoxOfLines(row), matched.size()});
      // The whole row goes in, unmatched lines too, so that the band's extent covers them.
      matched.insert(matched.end(), row.begin(), row.end());
    } else if (!(facts.is_page_number && (!band.IsHeader() || i == 0))) {
      // The first row that doesn't fit ends the walk. An unmatched page number doesn't: in a
      // footer anywhere, in a header only as the outermost row.
      break;
    }
  }

  // A row that repeats wholly is given back only if the body goes on through it; a looser one must
  // stand apart from the body to stay.
  const auto belongs_to_body = [&](const TakenRow& row) {
    return row.repeats_wholly ? body.GoesOn(row.box) : !body.StandsApart(row.box);
  };
  // Goes from the innermost row outwards and stops at the first that stays, so the rows left still
  // reach from the edge without a gap.
  while (!taken.empty() && belongs_to_body(taken.back())) {
    matched.resize(taken.back().matched_before);
    taken.pop_back();
    --accepted;
  }

  const auto row_count = static_cast<int>(rows.size());
  const auto field_rows = static_cast<int>(std::ranges::count_if(rows, IsRowOfFields));
  BandTextMatch none;
  if (lines.size() >= 2) {
    // Two rows of fields are enough for body text, however many other rows there are. With a
    // single line the default verdict stays.
    none.verdict = row_count > 1 && (field_rows == row_count || field_rows >= 2) ? kBodyText : kNoRepeat;
  }
  const int full_rows = accepted - blank;
  // Five full rows are too many; blank ones don't count. The test for empty must come before the
  // minimum below, which needs at least one element.
  if (full_rows > 4 || field_rows > accepted || matched.empty()) return none;

  float smallest = std::ranges::min(matched, {}, &Line::size).size;
  smallest = std::max(smallest, 6.5f);
  if (StandInColumns(matched, rows, band, full_rows)) {
    // The size is reported even though the lines are rejected as a table.
    none.smallest_size = smallest;
    return none;
  }
  const CJXQDFLR_RangeList heights = ProjectLinesToRangeList(matched, 10, Axis::Y);
  // Inner gets the group of lines farthest from the page's edge, which comes first in a header and
  // last in a footer.
  return {kRepeat, band.Inner(band.IsHeader() ? heights.Front() : heights.Back()), smallest,
          std::ranges::all_of(taken, &TakenRow::repeats_wholly)};
}

bool TextsMatchAcrossPages(std::u16string_view text, std::u16string_view recorded) {
  const size_t longer = std::max(text.size(), recorded.size());
  const size_t shorter = std::min(text.size(), recorded.size());
  if (shorter == 0) return false;
  // Single characters match only if both are digits or both Roman digits; equal letters are left
  // to RepeatsLetterByLetter.
  if (longer == 1) {
    const bool are_digits = GetCharClass(text[0]) == base::CharClass::Digit &&
                            GetCharClass(recorded[0]) == base::CharClass::Digit;
    return are_digits || (RomanNumeralDigitValue(text[0]) && RomanNumeralDigitValue(recorded[0]));
  }

  if (longer <= 7) {
    const std::optional<int> number = ParsePageNumber(text), before = ParsePageNumber(recorded);
    // A number may be up to 10 ahead, never behind: "12" matches "9". Other pairs go on to the
    // tests below.
    if (number && before && *number >= *before && *number - *before <= 10) return true;
  }
  const auto labelled_number = [](std::u16string_view label) -> std::optional<int> {  // 第12页
    const size_t start = label.find(u'第'), end = label.find(u'页');
    if (label.size() > 10 || start == label.npos || end == label.npos || end <= start) return std::nullopt;
    return ParsePageNumber(label.substr(start + 1, end - start - 1));
  };
  const std::optional<int> label = labelled_number(text), label_before = labelled_number(recorded);
  if (label && label_before && std::abs(*label - *label_before) == 1) return true;

  const size_t difference = longer - shorter;
  const auto prefix = static_cast<size_t>(std::ranges::mismatch(text, recorded).in1 - text.begin());
  const bool is_short = longer <= 4;
  const size_t needed_prefix = std::max<size_t>(shorter > 2 ? shorter - 2 : 0, 4);
  // Cheap length tests spare most unlike texts the edit distance. With lengths 12 and 20, the
  // first 10 characters must agree.
  const bool may_match = is_short ? difference < 2 : difference < 3 || prefix >= needed_prefix;
  if (!may_match) return false;
  // Three characters allow one edit (1.02 > 1), two allow none (0.68). "Chapter 2 Foxes" and
  // "Chapter 1 Foxes" have 15 characters and a limit of 3.9, so their one edit passes.
  const float ratio = is_short ? 0.34f : longer <= 8 ? 0.30f : longer <= 20 ? 0.26f : 0.2f;
  return static_cast<float>(longer) * ratio > static_cast<float>(EditDistance(text, recorded));
}

bool RepeatsLetterByLetter(std::u16string_view text, std::u16string_view recorded, int pages,
                           bool only_page_numbers) {
  if (text == recorded) return true;
  const std::optional<int> number = ParsePageNumber(text), before = ParsePageNumber(recorded);
  // Two page numbers are settled here, Roman ones included.
  if (number && before) return *number - *before == pages;

  // What differs must be one number.
  const size_t shorter = std::min(text.size(), recorded.size());
  // `start` and `end` are the lengths of the common prefix and suffix, moved back so that they
  // don't cut a number. For "Page 21 of 90" after "Page 11 of 90", the suffix first takes in the
  // shared 1 and then gives it up, which leaves 21 and 11, ten pages apart.
  size_t start = std::ranges::mismatch(text, recorded).in1 - text.begin(), end = 0;
  while (start > 0 && IsDigitOfAnyWidth(text[start - 1])) --start;
  while (end < shorter - start && text[text.size() - 1 - end] == recorded[recorded.size() - 1 - end]) ++end;
  while (end > 0 && IsDigitOfAnyWidth(text[text.size() - end])) --end;
  const auto number_in = [&](std::u16string_view whole) {
    const std::u16string_view digits = whole.substr(start, whole.size() - end - start);
    return std::ranges::all_of(digits, IsDigitOfAnyWidth) ? ParsePageNumber(digits) : std::nullopt;
  };
  const std::optional<int> part = number_in(text), part_before = number_in(recorded);
  if (!part || !part_before || *part - *part_before != pages) return false;
  // A number at the very front counts as a page number even in a heading, as in "12 Foxes" after
  // "11 Foxes".
  if (!only_page_numbers || start == 0) return true;
  // Without punctuation two spaces are left of "Annual report | 7".
  std::u16string word(text.substr(0, start));
  if (word.size() > 1 && word.ends_with(u"  ")) return true;
  // Otherwise a heading's number must follow a page word, or a section number that happens to rise
  // with the pages would pass as a repeat.
  std::erase_if(word, [](char16_t c) { return c == u' '; });
  return IsPageWord(word);
}

// Compares text alone, not place or size, and doesn't use up the recorded line, so the matcher can
// still take it.
bool RepeatsRecordedLine(const Line& heading, const std::vector<Line>& recorded, int pages) {
  const CJXQ_WideString text = WithoutPunctuation(heading.text);
  return std::ranges::any_of(recorded, [&](const Line& other) {
    return RepeatsLetterByLetter(text, other.text, pages, /*only_page_numbers=*/true);
  });
}

std::optional<int> ParsePageNumber(std::u16string_view text) {
  const auto digits_value = [](std::u16string_view digits) {
    int value = 0;
    for (const char16_t c : digits) {
      // 0 stands for "not a number", so a page number of zero isn't recognised from its digits.
      if (!IsDigitOfAnyWidth(c)) return 0;
      value = AppendDigit(value, static_cast<int>(FullwidthDigitToAscii(c)) - '0');
    }
    return value;
  };
  if (text.empty()) return std::nullopt;
  if (const int value = digits_value(text)) return value;
  if (text.size() > 2) {
    // Both ends must be of the same kind, and only digits may stand between them: "-12-" gives 12,
    // but spaces inside the dashes prevent it.
    const bool is_framed = (IsDotLeaderChar(text.front()) && IsDotLeaderChar(text.back())) ||
                           (IsDashLeaderChar(text.front()) && IsDashLeaderChar(text.back()));
    if (const int value = is_framed ? digits_value(text.substr(1, text.size() - 2)) : 0) return value;
  }
  return ParseRomanNumeral(text);
}

bool LooksLikeSentence(std::u16string_view text, bool search_all) {
  constexpr std::u16string_view kSentenceMarks = u";“”、。！；？";
  if (text.size() <= 2) return false;
  // A colon counts only among the last two characters unless `search_all` is set: "Contents:"
  // looks like a sentence, "Date: 5" doesn't.
  const std::u16string_view end = search_all ? text : text.substr(text.size() - 2);
  const auto count_of = [text](std::u16string_view marks) {
    return std::ranges::count_if(text, [marks](char16_t c) { return marks.find(c) != marks.npos; });
  };
  // A single full stop isn't enough; it takes two sentence marks, three enumeration commas, or one
  // = or $.
  return FirstColon(end) < end.size() || count_of(u"=$") > 0 || count_of(u"、") > 2 ||
         count_of(kSentenceMarks) > 1;
}

}  // namespace layout
