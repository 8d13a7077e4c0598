// Collects the text that may be a list of references, by its heading and its entries.

#include <algorithm>

#include "base/ascii.h"
#include "layout/elements/text/span_text.h"
#include "layout/elements/text_element.h"
#include "layout/processors/detection/claim.h"
#include "layout/processors/detection/notes/hanging_entries.h"
#include "layout/processors/detection/notes/notes.h"
#include "layout/processors/detection/notes/reference_text.h"

namespace layout {
namespace {

// Line by line from the top, each from the left. Columns are not told apart.
void SortInRows(ElementList& texts) {
  constexpr float kSameRow = 4;  // points
  const auto middle = [](const auto* text) { return BoxOf(*text).Vertical().Center(); };
  std::ranges::stable_sort(texts, std::greater(), middle);
  for (auto row = texts.begin(); row != texts.end();) {
    // Measured from the first text of the row, not from the neighbour, so a row cannot stretch:
    // with middles at 700, 698 and 695, the last one starts a new row. This needs the sort by
    // height above.
    const auto next = std::find_if(row, texts.end(),
                                   [&](const auto* text) { return middle(*row) - middle(text) > kSameRow; });
    std::stable_sort(row, next, [](const auto* a, const auto* b) {
      return BoxOf(*a).Horizontal().Center() < BoxOf(*b).Horizontal().Center();
    });
    row = next;
  }
}

// What may belong to a list of references: text that lies in no ruled table.
ElementList CollectFreeTexts(AnalysedPage& page) {
  ElementList texts;
  std::ranges::copy_if(page.elements, std::back_inserter(texts), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return element->IsText() && !box.IsInvalid() &&
           std::ranges::none_of(page.RuledFrames(), [&](const CJXQDFLR_Rect& frame) {
             return frame.NearlyContains(box, kNearlyAll);
           });
  });
  SortInRows(texts);
  return texts;
}

ElementList TextsMeeting(const ElementList& texts, const CJXQDFLR_Rect& area) {
  ElementList found;
  std::ranges::copy_if(texts, std::back_inserter(found),
                       [&](const auto* text) { return area.Meets(BoxOf(*text)); });
  return found;
}

// ---- By the heading

CJXQDFLR_Rect BoxOfHeading(const SpanText& text, CJXQDFLR_IntRange place) {
  constexpr float kBelow = 2, kAbove = 7;
  const CJXQDFLR_Rect first = BoxOf(*text.origins[place.begin].element);
  const CJXQDFLR_Rect last = BoxOf(*text.origins[place.end - 1].element);
  // Takes the heights that all the texts of the word share and widens them: texts at 700 to 712
  // and 702 to 711 share 702 to 711, which gives 700 to 718. `place` must not be empty.
  float bottom = -HUGE_VALF, top = HUGE_VALF;
  for (int i = place.begin; i < place.end; ++i) {
    const CJXQDFLR_Rect box = BoxOf(*text.origins[i].element);
    bottom = std::max(bottom, box.bottom);
    top = std::min(top, box.top);
  }
  return {first.left, last.right, bottom - kBelow, top + kAbove};
}

// Whether nothing stands beside the word in its column but a number before it, or a few words behind it as in
// "References and notes". Running text may say "for reference only", or "preferences".
bool IsHeading(const SpanText& text, CJXQDFLR_IntRange place) {
  constexpr float kSameRow = 4, kColumnGap = 20;  // points
  constexpr size_t kLongestNumber = 5, kLongestRest = 16;
  // A small first letter means running text; "References" and "REFERENCES" go on to the tests
  // below.
  if (text.text[place.begin] == u'r') return false;
  const auto are_together = [&](int a, int b) {
    const CJXQDFLR_ContentElement *first = text.origins[a].element, *second = text.origins[b].element;
    if (first == second) return true;
    const CJXQDFLR_Rect left = BoxOf(*first), right = BoxOf(*second);
    // The second text must also start further right than the first, so the row ends where the text
    // wraps to a new line or jumps back.
    return std::abs(left.Vertical().Center() - right.Vertical().Center()) < kSameRow &&
           right.left - left.right < kColumnGap && right.left > left.left;
  };
  std::u16string before, behind;
  const auto add = [&](std::u16string& row, int i) {
    if (text.text[i] != u' ') row += text.text[i];
  };
  // Walks outwards from the word, so `before` is collected backwards, which makes no difference to
  // the tests on length and small letters: "12. References" gives ".21". In "References and
  // notes", 8 letters stand behind the word, within the limit of 16.
  for (int i = place.begin; i > 0 && are_together(i - 1, i); --i) add(before, i - 1);
  for (int i = place.end; i < std::ssize(text.origins) && are_together(i - 1, i); ++i) add(behind, i);
  return before.size() <= kLongestNumber && behind.size() <= kLongestRest &&
         std::ranges::none_of(before, base::IsAsciiLower);
}

// Tries one occurrence after the other, each search starting at the end of the last word, until
// one passes as a heading or none is left.
std::optional<CJXQDFLR_IntRange> FindHeading(const SpanText& text) {
  std::optional<CJXQDFLR_IntRange> word = FindReferenceHeading(text.text, 0);
  while (word && !IsHeading(text, *word)) word = FindReferenceHeading(text.text, word->end);
  return word;
}

// Below it in its column, and in the next one.
ElementList SelectByHeading(const ElementList& texts, const CJXQDFLR_Rect& heading,
                            const CJXQDFLR_Rect& content) {
  // With the top of the content at 750, a heading centred at 500 or higher leaves the texts
  // unfiltered.
  if (heading.Vertical().Center() >= content.top * 2 / 3) return texts;
  const float middle = content.Horizontal().Center();
  const bool is_left = heading.Horizontal().Center() <= middle;
  ElementList found;
  std::ranges::copy_if(texts, std::back_inserter(found), [&](const auto* text) {
    const CJXQDFLR_Rect box = BoxOf(*text);
    const bool is_below = box.top <= heading.bottom;
    // A heading on the left takes what is below it on the left and the whole right side; one on
    // the right takes only what is below it on the right. A text that crosses the middle counts as
    // left.
    return box.left > middle ? is_left || is_below : is_left && is_below;
  });
  return found;
}

// ---- By labels

// All that stands in the area which numbers, or letters with a point, span.
ElementList SelectElementsByPatterns(const ElementList& texts, const SpanText& text, float top) {
  constexpr float kNearTop = 0.9f, kMostTexts = 0.7f;
  CJXQDFLR_Rect area;
  size_t count = 0;
  for (const auto find : {FindNumber, FindLetterLabel}) {
    // FindNumber stops only at the first digit of a number, so going on from i + 1 finds "2019"
    // once.
    for (int i = find(text.text, 0); i >= 0; i = find(text.text, i + 1))
      area.Union(BoxOf(*text.origins[i].element));
    if (area.IsNull()) return {};
    // An area that ends just below the top of the content is stretched up to it: with the top at
    // 700, one reaching 640 is raised to 700, while one reaching 600 is not.
    if (area.top > kNearTop * top) area.top = std::max(area.top, top);
    count += TextsMeeting(texts, area).size();
  }
  return static_cast<float>(count) > kMostTexts * static_cast<float>(texts.size())
             ? texts
             : TextsMeeting(texts, area);
}

// Numbers in brackets, and whatever else is between them.
std::vector<CJXQDFLR_Rect> FindBracketLabels(const ElementList& texts) {
  std::vector<CJXQDFLR_Rect> labels;
  // Stays open from one element to the next, so "[", "12" and "]" in three texts make one label.
  // Further opening brackets are ignored until one of either kind closes it, and a bracket left
  // open gives no label.
  std::optional<CJXQDFLR_Rect> open;
  for (const CJXQDFLR_ContentElement* element : texts) {
    // The list must hold text elements only, which CollectFreeTexts sees to.
    const CJXQDFLR_TextElement& text = *AsTextElement(element);
    const CJXQDFLR_IntRange range = text.GetCharIntRange();
    for (int i = range.begin; i < range.end; ++i) {
      const char32_t c = text.GetCharCodePoint(i);
      const bool opens = c == U'(' || c == U'[' || c == U'［', closes = c == U')' || c == U']' || c == U'］';
      if (opens && !open) open = BoxOf(text);
      if (!open) continue;
      if (closes || base::IsAsciiDigit(c)) open->Union(BoxOf(text));
      if (closes) labels.push_back(*std::exchange(open, std::nullopt));
    }
  }
  return labels;
}

// At least three labels must stand below each other.
ElementList SelectByBracketLabels(const ElementList& texts, const CJXQDFLR_Rect& content) {
  constexpr float kSameEdge = 0.5f, kMargin = 10;  // points
  constexpr size_t kLeastLabels = 3;
  std::vector<std::vector<CJXQDFLR_Rect>> columns;
  for (const CJXQDFLR_Rect& label : FindBracketLabels(texts)) {
    // Compared with the first label of the column, so a column cannot creep sideways as labels
    // join it.
    const auto column = std::ranges::find_if(
        columns, [&](const auto& each) { return std::abs(each.front().left - label.left) <= kSameEdge; });
    if (column == columns.end()) {
      columns.push_back({label});
    } else {
      column->push_back(label);
    }
  }
  // Only the longest column has to reach three labels; after that, the labels of all columns help
  // to set the areas.
  std::ranges::stable_sort(columns, std::greater(), [](const auto& column) { return column.size(); });
  if (columns.empty() || columns.front().size() < kLeastLabels) return {};

  // One area from the leftmost labels on, one from the highest label on.
  float leftmost = content.right, top_of_leftmost = -HUGE_VALF;
  CJXQDFLR_Rect highest = columns.front().front();
  for (const auto& column : columns) {
    for (const CJXQDFLR_Rect& label : column) {
      if (label.left <= leftmost) {
        leftmost = label.left;
        top_of_leftmost = std::max(top_of_leftmost, label.top);
      }
      if (label.top > highest.top) highest = label;
    }
  }
  // The order is left, right, bottom, top. Both areas begin 10 points left of their label and run
  // to the right edge of the content and down to 0.
  const CJXQDFLR_Rect areas[] = {{leftmost - kMargin, content.right, 0, top_of_leftmost},
                                 {highest.left - kMargin, content.right, 0, highest.top}};
  ElementList found;
  std::ranges::copy_if(texts, std::back_inserter(found), [&](const auto* text) {
    return areas[0].Meets(BoxOf(*text)) || areas[1].Meets(BoxOf(*text));
  });
  return found;
}

}  // namespace

// Tries patterns first, then the heading, then brackets, and indents last, each only when those
// before it found nothing. The heading's box is stored in the page even if the patterns decide,
// because CollectReferences later adds it to a detected box.
ElementList CollectReferenceCandidates(AnalysedPage& page) {
  constexpr float kAllText = 0.95f;
  CJXQDFLR_BaseAnalyzer raster(page.elements);
  if (!raster.PrepareRaster()) return {};
  const ElementList texts = CollectFreeTexts(page);
  if (texts.empty()) return {};
  const CJXQDFLR_Rect& content = raster.region();

  const SpanText text(texts);
  const std::optional<CJXQDFLR_IntRange> heading = FindHeading(text);
  if (heading) page.reference_heading = BoxOfHeading(text, *heading);
  ElementList found = SelectElementsByPatterns(texts, text, content.top);
  if (found.empty() && heading) found = SelectByHeading(texts, page.reference_heading, content);
  if (found.empty()) found = SelectByBracketLabels(texts, content);
  // With 96 free texts among 100 elements, indents are not tried and the result stays empty.
  const bool is_all_text =
      static_cast<float>(texts.size()) > kAllText * static_cast<float>(page.elements.size());
  // Comes last because it paints over the raster.
  return found.empty() && !is_all_text ? CollectHangingEntries(texts, raster) : found;
}

}  // namespace layout
