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
#include "layout/framework/characters/kana.h"
#include "layout/textrun/overlap/overlap_group.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// Words that follow each other at one height.
struct RowSegment {
  ElementList words;
  CJXQDFLR_FloatRange along, letters;
  float font_size = 0;
  float length_of_words = 0;
  int row_of = -1;  // of the first segment in the same stack of rows
};

struct PlacedWord {
  CJXQDFLR_ContentElement* element;
  float start;
  CJXQDFLR_FloatRange along;
  CJXQDFLR_FloatRange letters;  // how high they stand across the line, from the baseline on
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

// Boxes say little about rows that are set closely: brackets, descenders and fonts with high boxes reach into
// the next one. So each word is as high as a capital letter on its baseline.
CJXQDFLR_FloatRange HeightOfLetters(const CJXQDFLR_TextElement& text, float font_size,
                                    const ReadingFrame& frame) {
  constexpr float kCapital = 0.7f;
  const CJXQDFLR_FloatRange box = frame.Across(BoxOf(text, frame));
  if (text.IsVertical() || !(font_size > 0)) return box;
  const float stated_size = text.GetTextObject().GetFontSize();
  const float scale = stated_size / pdf::kGlyphUnitsPerEm;
  const CJXQDFLR_Point origin = text.GetExtent().advance.start;
  const CJXQ_Matrix matrix = frame.rotation() ? text.GetRotationMatrix(*frame.rotation()) : text.GetMatrix();
  const auto place = [&](float height) {
    const CJXQ_PointF placed = matrix.Transform({origin.x * scale, origin.y * scale + height});
    return frame.LineAxis() == Axis::X ? placed.y : placed.x;
  };
  const float baseline = place(0);
  const float capital = std::copysign(kCapital * font_size, place(stated_size) - baseline);
  const CJXQDFLR_FloatRange letters{std::min(baseline, baseline + capital),
                                    std::max(baseline, baseline + capital)};
  // Some fonts have their glyphs elsewhere.
  return letters.Intersects(box) ? letters : box;
}

std::vector<PlacedWord> PlaceWords(const ItemList& items, const ReadingFrame& frame) {
  std::vector<PlacedWord> words;
  for (IJXQDFLR_Element* item : items) {
    CJXQDFLR_ContentElement* content = item->AsContentElement();
    if (!content || !content->IsText() || IsMarkOrPiece(*content)) continue;
    const CJXQDFLR_Rect box = BoxOf(*content, frame);
    if (!box.HasArea()) continue;
    const float font_size = GetElementFontSize(*content).value_or(0);
    words.push_back({content, frame.Edge(box, kLineStart) * frame.Sign(kLineStart), frame.Along(box),
                     HeightOfLetters(*AsTextElement(content), font_size, frame), font_size});
  }
  std::ranges::stable_sort(words, {}, &PlacedWord::start);
  return words;
}

// Whether some texts share no height at all.
bool HaveSeveralRows(std::span<const PlacedWord> words) {
  float lowest_top = std::numeric_limits<float>::infinity(), highest_bottom = -lowest_top;
  for (const PlacedWord& word : words) {
    lowest_top = std::min(lowest_top, word.letters.hi);
    highest_bottom = std::max(highest_bottom, word.letters.lo);
  }
  return lowest_top <= highest_bottom;
}

// Whether a word may follow in the row. A label that stands level with the gap between two rows is in
// neither.
bool GoesOnWith(const RowSegment& row, const PlacedWord& word) {
  constexpr float kWidestBlank = 1.6f, kOffMiddle = 0.4f;  // of the height
  constexpr float kAlike = 0.85f;
  const float height = std::max(row.letters.Length(), word.letters.Length());
  return std::min(row.font_size, word.font_size) >= kAlike * std::max(row.font_size, word.font_size) &&
         ShareOfThinner(row.letters, word.letters) > 0.5f &&
         std::fabs(row.letters.Center() - word.letters.Center()) < kOffMiddle * height &&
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
    segment.letters.Union(word.letters);
    segment.length_of_words += word.along.Length();
    segment.font_size = std::max(segment.font_size, word.font_size);
  }
  return segments;
}

// Single signs far apart are none.
bool HoldsWords(const RowSegment& row) { return row.length_of_words > 0.7f * row.along.Length(); }

// How the characters of the other row are read.
bool IsReadingOf(const RowSegment& row, const RowSegment& other) {
  constexpr float kGreatestSize = 0.65f;
  return row.font_size <= kGreatestSize * other.font_size &&
         std::ranges::all_of(row.words,
                             [](const CJXQDFLR_ContentElement* word) { return IsKanaText(word->GetText()); });
}

// They stand above each other without sharing their height, and are longer than an index or an accent. One
// may be a short word, such as the end of a label.
bool AreRowsOfText(const RowSegment& a, const RowSegment& b) {
  constexpr float kLeastLength = 3.5f, kShortWord = 1.8f;  // of the height
  constexpr float kMostShared = 0.2f;
  if (!HoldsWords(a) || !HoldsWords(b) || IsReadingOf(a, b) || IsReadingOf(b, a)) return false;
  const float height = std::max(a.letters.Length(), b.letters.Length());
  return std::max(a.along.Length(), b.along.Length()) > kLeastLength * height &&
         a.along.Intersection(b.along).Length() > kShortWord * height &&
         ShareOfThinner(a.letters, b.letters) < kMostShared;
}

// Each text goes to the row whose middle is nearest.
size_t NearestRow(const std::vector<RowSegment>& rows, const CJXQDFLR_FloatRange& letters) {
  const auto distance = [&](const RowSegment& row) {
    return std::fabs(row.letters.Center() - letters.Center());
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
    constexpr float kLowered = 0.25f;  // of the height
    std::vector<RowSegment> rows;
    CJXQDFLR_FloatRange along, letters;
    float margin = 0;
    for (const RowSegment& segment : segments) {
      if (segment.row_of != stack) continue;
      along.Union(segment.along);
      letters.Union(segment.letters);
      margin = std::max(margin, kLowered * segment.letters.Length());
      const auto same_row = [&](const RowSegment& row) {
        return ShareOfThinner(row.letters, segment.letters) > 0.5f;
      };
      const auto row = std::ranges::find_if(rows, same_row);
      if (row == rows.end()) {
        rows.push_back({{}, segment.along, segment.letters});
      } else {
        row->letters.Union(segment.letters);
      }
    }
    if (rows.size() < 2) continue;
    // Also what stands between the words, such as an index. Stacks may reach into each other.
    for (const PlacedWord& word : words) {
      const int own_stack = stack_of.at(word.element);
      if ((own_stack >= 0 && own_stack != stack) || taken.contains(word.element)) continue;
      if (along.ContainsValue(word.along.Center()) &&
          letters.Inflated(margin, margin).ContainsValue(word.letters.Center()))
        rows[NearestRow(rows, word.letters)].words.push_back(word.element);
    }
    // Where stacks lie over each other, another one may have taken all words of a row.
    std::erase_if(rows, [](const RowSegment& row) { return row.words.empty(); });
    if (rows.size() < 2) continue;
    RunPlan& plan = stacks.emplace_back();
    std::ranges::sort(rows, {}, [&](const RowSegment& row) {
      return frame.Edge(CJXQDFLR_Rect::FromRanges(frame.LineAxis(), row.along, row.letters), kHead) *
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
