// Rows of text above each other within one line:
//
//                At any time during the year, did you
//   Assets       receive a gift, an award or a payment?
//
// The label stands level with both of them, so that all three make one line. Text over other text is taken
// apart letter by letter; these rows must stay whole.

#include <unordered_map>
#include <unordered_set>

#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/characters.h"
#include "layout/textrun/overlap/overlap_group.h"

namespace layout {
namespace {

// Words that follow each other at one height.
struct RowSegment {
  ElementList words;
  CJXQDFLR_FloatRange along, across;
  float font_size = 0;
  float length_of_words = 0;
  int row_of = -1;  // of the first segment in the same stack of rows
};

struct PlacedWord {
  CJXQDFLR_ContentElement* element;
  float start;
  CJXQDFLR_FloatRange along, across;
  float font_size;
};

float ShareOfThinner(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  const float thinner = std::min(a.Length(), b.Length());
  return thinner > 0 ? a.Intersection(b).Length() / thinner : 0;
}

// A vowel sign or an accent, which belongs to the letter below or above it; or the piece of a large bracket,
// which no Unicode character stands for.
bool IsMarkOrPiece(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement& text = *AsTextElement(&element);
  const char32_t c = text.GetCharCodePoint(text.GetCharIntRange().begin);
  const base::MajorClass kind = base::MajorOf(GetCharClass(c));
  return kind == base::MajorClass::Mark || kind == base::MajorClass::Other;
}

std::vector<PlacedWord> PlaceWords(const ItemList& items, const ReadingFrame& frame) {
  std::vector<PlacedWord> words;
  for (IJXQDFLR_Element* item : items) {
    CJXQDFLR_ContentElement* content = item->AsContentElement();
    if (!content || !content->IsText() || IsMarkOrPiece(*content)) continue;
    const CJXQDFLR_Rect box = BoxOf(*content, frame);
    if (!box.HasArea()) continue;
    words.push_back({content, frame.Edge(box, kLineStart) * frame.Sign(kLineStart), frame.Along(box),
                     frame.Across(box), GetElementFontSize(*content).value_or(0)});
  }
  std::ranges::stable_sort(words, {}, &PlacedWord::start);
  return words;
}

// Whether some texts share no height at all.
bool HaveSeveralRows(std::span<const PlacedWord> words) {
  float lowest_top = std::numeric_limits<float>::infinity(), highest_bottom = -lowest_top;
  for (const PlacedWord& word : words) {
    lowest_top = std::min(lowest_top, word.across.hi);
    highest_bottom = std::max(highest_bottom, word.across.lo);
  }
  return lowest_top <= highest_bottom;
}

// Whether a word may follow in the row. A label that stands level with the gap between two rows is in
// neither.
bool GoesOnWith(const RowSegment& row, const PlacedWord& word) {
  constexpr float kWidestBlank = 1.2f, kOffMiddle = 0.4f;  // of the height
  constexpr float kAlike = 0.85f;
  const float height = std::max(row.across.Length(), word.across.Length());
  return std::min(row.font_size, word.font_size) >= kAlike * std::max(row.font_size, word.font_size) &&
         ShareOfThinner(row.across, word.across) > 0.5f &&
         std::fabs(row.across.Center() - word.across.Center()) < kOffMiddle * height &&
         -row.along.Intersection(word.along).Length() < kWidestBlank * height;
}

std::vector<RowSegment> FindSegments(std::span<const PlacedWord> words, base::WorkBudget& budget) {
  std::vector<RowSegment> segments;
  for (const PlacedWord& word : words) {
    const auto goes_on = [&](const RowSegment& segment) {
      return budget.Spend() && GoesOnWith(segment, word);
    };
    const auto found = std::ranges::find_if(segments.rbegin(), segments.rend(), goes_on);
    RowSegment& segment = found == segments.rend() ? segments.emplace_back() : *found;
    segment.words.push_back(word.element);
    segment.along.Union(word.along);
    segment.across.Union(word.across);
    segment.length_of_words += word.along.Length();
    segment.font_size = std::max(segment.font_size, word.font_size);
  }
  return segments;
}

// Single signs far apart are none.
bool HoldsWords(const RowSegment& row) { return row.length_of_words > 0.7f * row.along.Length(); }

// Both are longer than an index or an accent, and stand above each other without sharing their height.
bool AreRowsOfText(const RowSegment& a, const RowSegment& b) {
  constexpr float kLeastLength = 3;  // of the height
  constexpr float kMostShared = 0.2f;
  if (!HoldsWords(a) || !HoldsWords(b)) return false;
  const float length = kLeastLength * std::max(a.across.Length(), b.across.Length());
  return a.along.Length() > length && b.along.Length() > length &&
         a.along.Intersection(b.along).Length() > length && ShareOfThinner(a.across, b.across) < kMostShared;
}

// Each text goes to the row whose middle is nearest.
size_t NearestRow(const std::vector<RowSegment>& rows, const CJXQDFLR_FloatRange& across) {
  const auto distance = [&](const RowSegment& row) {
    return std::fabs(row.across.Center() - across.Center());
  };
  return std::ranges::min_element(rows, {}, distance) - rows.begin();
}

}  // namespace

std::vector<RunPlan> TakeWholeRows(ItemList& items, const ReadingFrame& frame) {
  if (items.size() < 2) return {};
  const std::vector<PlacedWord> words = PlaceWords(items, frame);
  if (words.size() < 2 || !HaveSeveralRows(words)) return {};
  base::WorkBudget& budget = words[0].element->GetRecognizeContext().budget;
  std::vector<RowSegment> segments = FindSegments(words, budget);

  // Stacks of rows, each with the number of its first segment.
  const auto join = [&](int stack, int other) {
    for (RowSegment& segment : segments) {
      if (segment.row_of == other) segment.row_of = stack;
    }
  };
  for (int i = 0; i < std::ssize(segments); ++i) {
    for (int j = i + 1; j < std::ssize(segments) && budget.Spend(); ++j) {
      RowSegment &a = segments[i], &b = segments[j];
      if ((a.row_of >= 0 && a.row_of == b.row_of) || !AreRowsOfText(a, b)) continue;
      if (a.row_of < 0) a.row_of = i;
      if (b.row_of < 0) {
        b.row_of = a.row_of;
      } else {
        join(a.row_of, b.row_of);
      }
    }
  }

  std::unordered_map<const IJXQDFLR_Element*, int> stack_of;
  for (const RowSegment& segment : segments) {
    for (const IJXQDFLR_Element* word : segment.words) stack_of[word] = segment.row_of;
  }

  std::vector<RunPlan> stacks;
  std::unordered_set<const IJXQDFLR_Element*> taken;
  for (int stack = 0; stack < std::ssize(segments); ++stack) {
    std::vector<RowSegment> rows;
    CJXQDFLR_FloatRange along, across;
    for (const RowSegment& segment : segments) {
      if (segment.row_of != stack) continue;
      along.Union(segment.along);
      across.Union(segment.across);
      const auto same_row = [&](const RowSegment& row) {
        return ShareOfThinner(row.across, segment.across) > 0.5f;
      };
      const auto row = std::ranges::find_if(rows, same_row);
      if (row == rows.end()) {
        rows.push_back({{}, segment.along, segment.across});
      } else {
        row->across.Union(segment.across);
      }
    }
    if (rows.size() < 2) continue;
    // Also what stands between the words, such as an index. Stacks may reach into each other.
    for (const PlacedWord& word : words) {
      const int own_stack = stack_of.at(word.element);
      if ((own_stack >= 0 && own_stack != stack) || taken.contains(word.element)) continue;
      if (along.ContainsValue(word.along.Center()) && across.ContainsValue(word.across.Center()))
        rows[NearestRow(rows, word.across)].words.push_back(word.element);
    }
    RunPlan& plan = stacks.emplace_back();
    std::ranges::sort(rows, {}, [&](const RowSegment& row) {
      return frame.Edge(CJXQDFLR_Rect::FromRanges(frame.LineAxis(), row.along, row.across), kHead) *
             frame.Sign(kHead);
    });
    for (RowSegment& row : rows) {
      taken.insert(row.words.begin(), row.words.end());
      plan.rows.push_back(PlanRow(std::move(row.words), frame));
    }
  }
  std::erase_if(items, [&](const IJXQDFLR_Element* item) { return taken.contains(item); });
  return stacks;
}

}  // namespace layout
