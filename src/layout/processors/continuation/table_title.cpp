// Finds the line above or below a table that is its title.

#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/list_labels.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/processors/continuation/para_line.h"
#include "layout/processors/continuation/table_comparison.h"
#include "layout/processors/continuation/table_record.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Rows are counted from the table outwards, so a title in the sixth row is out of reach.
constexpr size_t kMaxTitleRows = 5;

constexpr bool IsClauseEndChar(char32_t c) { return IsOneOf(c, U"。！？…；.!?;:"); }

// Where a remark in brackets at the end begins.
size_t EndWithoutRemark(std::u16string_view text) {
  if (text.size() <= 2 || !IsOneOf(text.back(), U")）")) return text.size();
  const size_t bracket = text.find_last_of(u"()（）", text.size() - 2);
  // The nearest bracket has to be an opening one. A remark with another inside it therefore stays
  // part of the text, and so does a remark that is the whole text.
  return bracket != text.npos && bracket > 0 && IsOneOf(text[bracket], U"(（") ? bracket : text.size();
}

// "2023年销售清单（单位：元）"
bool HasTitleEnding(std::u16string_view text) {
  constexpr std::u16string_view kEndings[] = {u"表",   u"单",   u"录",   u"书",   u"日志",
                                              u"报告", u"清单", u"纪要", u"假条", u"简介"};
  const size_t end = EndWithoutRemark(text);
  return std::ranges::any_of(kEndings, [&](std::u16string_view ending) {
    // Only the first place of an ending counts, and it must reach the end or the remark. In the
    // example above the remark begins at 9 and 单 stands at 8, so 8 + 1 meets it. An ending that is
    // the first character does not count.
    const size_t place = text.find(ending);
    return place != text.npos && place > 0 && place + ending.size() == end;
  });
}

bool IsFormLabel(std::u16string_view text) {
  CJXQ_WideString plain(text);
  LowerCaseWithoutSpaces(plain);
  const size_t wide = plain.find(u'：'), colon = wide != plain.npos ? wide : plain.find(u':');
  const std::u16string_view label = std::u16string_view(plain).substr(0, colon);
  return colon != plain.npos && (label == u"客户名称" || label == u"收货仓");
}

bool IsNote(std::u16string_view text) {
  // Without a colon the whole text is the label. With one, the label may have five characters at
  // most, so 注1：... is a note, while a sentence with a late colon is not.
  const size_t colon = FirstColonOf(text);
  const std::u16string_view label = text.substr(0, colon);
  return text.size() > 2 && (colon == text.npos || colon <= 5) &&
         (label.starts_with(u"附") || label.starts_with(u"注"));
}

struct TitleLine {
  Element* line;
  CJXQ_WideString text;
  CJXQDFLR_Rect box;
};

// The single lines of the nearest rows.
std::vector<std::optional<TitleLine>> NearestLines(const LineRows& rows, TitleSide side) {
  std::vector<std::optional<TitleLine>> nearest;
  for (size_t i = 0; i < std::min(rows.size(), kMaxTitleRows); ++i) {
    // Above the table the lowest row is the nearest, below it the highest, which is the last of
    // the rows.
    const StructureList& row = side == TitleSide::kAbove ? rows[i] : rows[rows.size() - 1 - i];
    // A row with several lines leaves its place empty, so an index still counts rows from the
    // table.
    auto& line = nearest.emplace_back();
    if (row.size() == 1) line = {row[0], TextOfLine(*row[0]), BoxOf(*row[0])};
  }
  return nearest;
}

// Decides by the words of a line and by what it is.
class NamedTitleSearch {
 public:
  NamedTitleSearch(const CJXQDFLR_Rect& table, TitleSide side, size_t limit)
      : table_(table), side_(side), limit_(limit) {}

  // Nothing ends the search; an empty text means "not this line".
  std::optional<CJXQ_WideString> Ask(const TitleLine& line) {
    const auto& [element, text, box] = line;
    const CJXQ_WideString none;
    const bool is_placed = side_ == TitleSide::kBelow
                               ? box.top <= table_.bottom
                               : !(box.bottom < table_.top) && box.Width() <= 0.9f * table_.Width();
    if (!is_placed || text.empty()) return none;
    if (HasTitleEnding(text) || IsTableCaptionText(text)) return text;
    // With a single row beside the table, a continuation marker ends the whole search, including
    // the one by place.
    if (limit_ == 1) {
      if (HasContinuationMarker(text)) return std::nullopt;
      if (IsFormLabel(text)) return text;
    }
    if (IsColonChar(text.back()) && text.size() >= 13) return text;
    const Element* owner = element->GetOwner();
    if (!owner) return none;
    const bool ends_clause = IsClauseEndChar(text.back());
    // Above the table a heading counts unless it ends a clause, and other text counts only with a
    // bracketed label.
    if (side_ == TitleSide::kAbove) {
      const bool is_title =
          IsHeadingType(owner->GetType()) ? !ends_clause : ParseListLabel(text).form == LabelForm::kBracketed;
      return is_title ? text : none;
    }
    if (IsHeadingType(owner->GetType())) {
      constexpr float kApart = 5;  // points
      // A heading ends the search by words at its own row. With the table's bottom at 400, a
      // heading whose top is at 392 sets 1 and may still be the title; at 397 it sets 0 and is
      // none.
      limit_ = table_.bottom - box.top > kApart ? 1 : 0;
      if (!limit_) return none;
      if (!ends_clause) return text;
    }
    return owner->Is(StructureType::kListItem) || text.size() > 65 ? text : none;
  }

  size_t limit() const { return limit_; }

 private:
  const CJXQDFLR_Rect& table_;
  const TitleSide side_;
  size_t limit_;  // of the lines to be asked
};

// Decides by its place.
bool LooksLikeTitle(const TitleLine& line, const CJXQDFLR_Rect& table, TitleSide side, size_t index) {
  constexpr float kLargeLine = 15.8f;  // its height in points
  const auto& [element, text, box] = line;
  if (text.empty() || (side == TitleSide::kBelow && IsNote(text))) return false;
  const ReadingFrame frame(element->GetOrientation());
  // A line centred on the table is judged by its size alone. With centres 6 apart and a height of
  // 14 a level line is centred, but 14 is not above 15.8, so it is no title even if it has a
  // label.
  if (box.Height() > std::fabs(table.Horizontal().Center() - box.Horizontal().Center()))
    return frame.Across(box).Length() > kLargeLine;
  if (ParseListLabel(text) || ClassifyNumberingChar(text[0]) == NumberingKind::kEnclosed) return true;
  // The last chance is for the two nearest rows above. Such a line must end no clause and leave at
  // least 30 percent of the table's width free at its end.
  return side == TitleSide::kAbove && index < 2 && !IsClauseEndChar(text.back()) &&
         frame.Inset(box, table, kLineEnd) >= 0.3f * table.Width();
}

}  // namespace

LineRows GroupSectionLines(const StructureList& lines) {
  if (lines.empty()) return {};
  const ReadingFrame frame(lines[0]->GetOrientation());
  LineRows singles;
  for (Element* line : lines) singles.push_back({line});
  std::ranges::reverse(singles);
  CJXQDFLR_RangeList heights;
  for (const Element* line : lines) {
    const CJXQDFLR_FloatRange own = frame.Across(BoxOf(*line));
    for (const CJXQDFLR_FloatRange& row : heights.Stored()) {
      const float overlap = row.Intersection(own).Length();
      // A partial overlap leaves it unclear whether two lines share a row. On a row of 10, an
      // overlap of 7 gives up the grouping, while 4 or 10 does not.
      if (overlap > 0.5f * row.Length() && overlap <= 0.95f * row.Length()) return singles;
    }
    heights.InsertRange(own);
  }
  LineRows rows(heights.Count());
  for (Element* line : lines) {
    const int row = heights.FindContainingRange(frame.Across(BoxOf(*line)));
    if (row >= 0) rows[row].push_back(line);
  }
  return rows;
}

CJXQ_WideString FindTableTitleLine(const LineRows& rows, const CJXQDFLR_Rect& table, TitleSide side) {
  const std::vector<std::optional<TitleLine>> nearest = NearestLines(rows, side);
  NamedTitleSearch search(table, side, nearest.size());
  // The limit is read anew each time, as a heading lowers it during the search.
  for (size_t i = 0; i < search.limit() && i < nearest.size(); ++i) {
    if (!nearest[i]) continue;
    const std::optional<CJXQ_WideString> title = search.Ask(*nearest[i]);
    // Nothing here means that no title is sought by place either.
    if (!title) return {};
    if (!title->empty()) return *title;
  }
  // The second pass looks at all the near rows again, whatever the limit has become.
  for (size_t i = 0; i < nearest.size(); ++i) {
    if (nearest[i] && LooksLikeTitle(*nearest[i], table, side, i)) return nearest[i]->text;
  }
  return {};
}

bool IsTableCaptionText(std::u16string_view text) {
  constexpr std::u16string_view kWords[] = {u"Tab", u"TABLE", u"tab", u"表", u"图表"};
  const auto is_number = [](char16_t c) {
    return IsDigitOfAnyWidth(c) || GetChineseNumeralMap().Contains(c);
  };
  const auto number = std::ranges::find_if(text, is_number);
  if (text.size() < 3 || number == text.end()) return false;
  // The label is what stands before the first number, so a text that begins with a number has none
  // and fails below.
  const std::u16string_view label = text.substr(0, number - text.begin());
  if (std::ranges::none_of(kWords, [&](auto word) { return label.starts_with(word); })) return false;
  const std::u16string_view rest = text.substr(label.size());
  // A space or colon must follow the number. In "Table 3: Costs" the number is at 6, the rest is
  // "3: Costs" and its colon is at 1. "表12" alone is no caption.
  const size_t end = rest.find_first_of(u" :：", 1);
  return end != rest.npos && std::ranges::all_of(rest.substr(0, end),
                                                 [&](char16_t c) { return is_number(c) || IsLeaderChar(c); });
}

}  // namespace layout
