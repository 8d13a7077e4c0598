#include "layout/generators/text/line_merging.h"

#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/element_scripts.h"
#include "layout/framework/characters/kana.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/generators/text/row_merging.h"

namespace layout {
namespace {

// Whether the one that starts first is a large initial, which is then marked.
//
//   ##  nce upon a time        "O" spans both lines: it must not join either of them, or they would join too.
//   ##  there was
bool IsLargeInitialLine(CJXQDFLR_TextLine& a, CJXQDFLR_TextLine& b) {
  constexpr float kMostBeside = 0.3f;       // of the text's length
  constexpr float kLargerThanLabel = 1.6f;  // "1" before an item need not be so large
  constexpr float kLargerThanText = 2.4f;

  const bool a_is_first = a.full_box().left < b.full_box().left;
  CJXQDFLR_TextLine &initial = a_is_first ? a : b, &text = a_is_first ? b : a;
  if (text.is_large_initial) return false;
  if (initial.is_large_initial) return true;

  const CJXQDFLR_FloatRange common =
      initial.full_box().Horizontal().Intersection(text.full_box().Horizontal());
  if (common.Length() > kMostBeside * text.full_box().Width()) return false;
  if (!CrossExtentExceeds(initial.full_box(), text.full_box())) return false;
  const float ratio = ElementGroupLooksLikeLabel(initial.text()) ? kLargerThanLabel : kLargerThanText;
  initial.is_large_initial = initial.GetTextSize() > ratio * text.GetTextSize();
  return initial.is_large_initial;
}

bool MayJoinLines(CJXQDFLR_TextLine& line, CJXQDFLR_TextLine& other) {
  if (!line.full_box().IsEmpty() && !other.full_box().IsEmpty()) {
    return SameRow(line.GetRowBox(), other.GetRowBox(), 1.0f) && !IsLargeInitialLine(other, line);
  }
  const CJXQDFLR_IntRange rows = line.GetCellExtent().rows, other_rows = other.GetCellExtent().rows;
  CJXQDFLR_IntRange both = rows;
  both.Union(other_rows);
  return both.Length() == 1 ||
         (rows.IsValid() && other_rows.IsValid() && (rows.Contains(other_rows) || other_rows.Contains(rows)));
}

// Small kana, which say how the characters below them are read.
bool AreReadings(const CJXQDFLR_TextLine& above, const CJXQDFLR_TextLine& line) {
  constexpr float kGreatestSize = 0.65f;  // of the line's
  return above.GetTextSize() <= kGreatestSize * line.GetTextSize() &&
         std::ranges::all_of(above.text(), [](const CJXQDFLR_ContentElement* element) {
           return IsKanaText(element->GetText());
         });
}

// Dots over Chinese or Japanese characters stress a word. Their font may be as large as that of the line.
bool AreEmphasisDots(const CJXQDFLR_TextLine& above, const CJXQDFLR_TextLine& line) {
  const auto is_dot = [](const CJXQDFLR_ContentElement* element) {
    const CJXQ_WideString text = element->GetText();
    return text.size() == 1 && text[0] != '.' && IsDotLeaderChar(text[0]);
  };
  return std::ranges::all_of(above.text(), is_dot) &&
         std::ranges::any_of(line.text(), [](const CJXQDFLR_ContentElement* element) {
           return std::ranges::any_of(element->GetText(), IsCjkScriptChar);
         });
}

// Vowel signs and the like, which some programs write apart from their letters.
bool AreArabicSigns(const CJXQDFLR_TextLine& above) {
  constexpr float kGreatestHeight = 0.5f;  // of their font size: letters are higher
  return above.text_box().Height() <= kGreatestHeight * above.GetTextSize() &&
         std::ranges::all_of(above.text(), [](const CJXQDFLR_ContentElement* element) {
           return IsMostlyArabicElement(*element);
         });
}

// Returns whether the small line right above the other one is about single characters of that.
bool BelongsToLineBelow(const CJXQDFLR_TextLine& small, const CJXQDFLR_TextLine& line) {
  constexpr float kWidestGap = 0.3f, kDeepest = -0.3f;  // in font sizes of the line
  if (small.text().empty() || !small.others().empty()) return false;
  const float size = line.GetTextSize();
  const CJXQDFLR_Rect &above = small.text_box(), &below = line.text_box();
  const float gap = above.bottom - below.top, margin = size / 2;
  return gap >= kDeepest * size && gap <= kWidestGap * size &&
         below.Horizontal().Inflated(margin, margin).Contains(above.Horizontal()) &&
         (AreReadings(small, line) || AreEmphasisDots(small, line) || AreArabicSigns(small));
}

const CJXQDFLR_Rect& BoxOfLine(const CJXQDFLR_TextLine& line) { return line.full_box(); }

int CountMarkedLines(const std::vector<CJXQDFLR_TextLine>& lines) {
  return static_cast<int>(std::ranges::count_if(lines, &CJXQDFLR_TextLine::is_large_initial));
}

}  // namespace

// ---- Merging

void MergeLinesWithin(std::vector<CJXQDFLR_TextLine>& lines) {
  // Two large initials may join, so marking one can turn a refusal into a yes.
  for (int marked = -1; marked != CountMarkedLines(lines);) {
    marked = CountMarkedLines(lines);
    MergeRowsUntilStable(lines, BoxOfLine, MayJoinLines, MergeLineInto);
  }
}

void MergeReadings(std::vector<CJXQDFLR_TextLine>& lines) {
  for (size_t i = 0; i < lines.size(); ++i) {
    const auto line = std::ranges::find_if(lines, [&](const CJXQDFLR_TextLine& other) {
      return &other != &lines[i] && BelongsToLineBelow(lines[i], other);
    });
    if (line == lines.end()) continue;
    MergeLineInto(*line, lines[i]);
    lines.erase(lines.begin() + static_cast<ptrdiff_t>(i--));
  }
}

bool MergeLinesBetween(std::vector<CJXQDFLR_TextLine>& lines, std::vector<CJXQDFLR_TextLine>& others) {
  bool any = false;
  for (size_t i = 0; i < lines.size(); ++i) {
    const auto joins = [&](CJXQDFLR_TextLine& other) { return MayJoinLines(lines[i], other); };
    const auto found = std::ranges::find_if(others, joins);
    if (found == others.end()) continue;
    MergeLineInto(lines[i], *found);
    others.erase(found);
    any = true;
    i = -1;  // a line that has grown may now be one with what an earlier line refused
  }
  return any;
}

void MergeOverlappingLines(std::vector<CJXQDFLR_TextLine>& lines) {
  const auto overlap = [](const CJXQDFLR_TextLine& line, const CJXQDFLR_TextLine& other) {
    return SameRow(line.full_box(), other.full_box(), 1.0f);
  };
  MergeRowsUntilStable(lines, BoxOfLine, overlap, MergeLineContentInto);
}

// ---- Order

void SortSectionLines(CJXQDFLR_TextSection& section) {
  struct Place {
    int first_row, last_row;
    float top;
    size_t index;

    bool HasRows() const { return first_row != kNoIndex; }
  };
  // Columns of cells count from the left, but the first vertical line is the one on the right.
  const bool rows_ascend = section.frame.LineAxis() == Axis::X;
  std::vector<Place> places, without_rows;
  for (const CJXQDFLR_TextLine& line : section.lines) {
    const CJXQDFLR_IntRange rows = line.GetCellExtent().rows;
    const Place place{
        rows_ascend || rows.IsNull() ? rows.begin : -rows.begin,
        rows_ascend || rows.IsNull() ? rows.end : -rows.end,
        line.full_box().IsEmpty() ? std::numeric_limits<float>::infinity() : line.full_box().top,
        places.size() + without_rows.size()};
    (place.HasRows() ? places : without_rows).push_back(place);
  }
  const auto stands_higher = [](const Place& a, const Place& b) { return a.top > b.top; };
  std::ranges::stable_sort(places, [&](const Place& a, const Place& b) {
    if (a.first_row != b.first_row) return a.first_row < b.first_row;
    return a.last_row != b.last_row ? a.last_row < b.last_row : stands_higher(a, b);
  });
  std::ranges::stable_sort(without_rows, stands_higher);

  std::vector<CJXQDFLR_TextLine> sorted;
  sorted.reserve(section.lines.size());
  auto next = without_rows.begin();
  for (const Place& place : places) {
    for (; next != without_rows.end() && stands_higher(*next, place); ++next) {
      sorted.push_back(std::move(section.lines[next->index]));
    }
    sorted.push_back(std::move(section.lines[place.index]));
  }
  for (; next != without_rows.end(); ++next) sorted.push_back(std::move(section.lines[next->index]));
  section.lines = std::move(sorted);
}

// ---- Large initials

void MergeMarkedLines(CJXQDFLR_TextSection& section) {
  constexpr PerEdition<bool> kMeasuresTextAlone{.full = true, .lite = false};
  std::vector<CJXQDFLR_TextLine>& lines = section.lines;
  for (size_t i = 0; i < lines.size(); ++i) {
    CJXQDFLR_TextLine& initial = lines[i];
    if (!initial.is_large_initial || !initial.HasContent()) continue;
    const Edition edition =
        (initial.text().empty() ? initial.others() : initial.text()).front()->GetVersion();
    CJXQDFLR_Rect box = kMeasuresTextAlone[edition] ? initial.text_box() : initial.full_box();
    const CJXQDFLR_FloatRange rows = box.Vertical();
    const CJXQDFLR_FloatRange columns = box.Horizontal().Deflate(0, 0.1f * box.Width());

    size_t first_beside = i;
    while (first_beside > 0) {
      const CJXQDFLR_Rect& above = lines[first_beside - 1].full_box();
      if (!rows.Intersects(above.Vertical()) || columns.Intersects(above.Horizontal())) break;
      --first_beside;
    }
    if (first_beside < i) {
      MergeLineInto(lines[first_beside], initial);
      lines.erase(lines.begin() + i);
      --i;
    } else if (i + 1 < lines.size()) {
      MergeLineInto(initial, lines[i + 1]);
      lines.erase(lines.begin() + i + 1);
    }
  }
}

}  // namespace layout
