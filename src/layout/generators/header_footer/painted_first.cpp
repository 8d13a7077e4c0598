#include "layout/generators/header_footer/painted_first.h"

#include "layout/elements/text/font_size.h"
#include "layout/elements/text/span_text.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/page_numbers.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/header_footer/header_vetoes.h"
#include "layout/generators/header_footer/page_numbers.h"

namespace layout {
namespace {

// A line of large text: the title of a slide, or of a box with a text of its own.
bool HoldsTitle(const ElementList& band, const ElementList& body) {
  constexpr float kClearlyLarger = 1.35f;
  const float least = kClearlyLarger * TypicalFontSize(body);
  return std::ranges::any_of(GroupElementsIntoLines(band), [&](const ElementList& line) {
    return std::ranges::all_of(CollectElementFontSizes(line), [&](float size) { return size > least; });
  });
}

// A raised number in front of a text.
bool IsNumberOfNote(const CJXQDFLR_ContentElement& number, const CJXQDFLR_ContentElement& text) {
  constexpr float kSmaller = 0.85f, kRaised = 0.1f;  // of the text's size
  const std::optional<float> size = GetElementFontSize(number), next = GetElementFontSize(text);
  return size && next && *size < kSmaller * *next && IsPageNumberText(number.GetText()) &&
         BoxOf(number).Vertical().Center() > BoxOf(text).Vertical().Center() + kRaised * *next;
}

// Notes explain marks in the text above. They are no part of the foot, which stands clearly apart below them.
ElementList TakeNotes(ElementList& band) {
  constexpr CharSet kMarks = U"*\u2020\u2021";
  constexpr float kApart = 1;  // font sizes
  const auto has_mark = [&](const CJXQDFLR_ContentElement* text) {
    const CJXQ_WideString words = text->GetText();
    return !words.IsEmpty() && kMarks(words.front());
  };
  const auto begins_note = [&](const ElementList& line) {
    return std::ranges::any_of(line, has_mark) || (line.size() > 1 && IsNumberOfNote(*line[0], *line[1]));
  };
  const std::vector<ElementList> lines = GroupElementsIntoLines(band);  // the lowest comes first
  auto last = std::ranges::find_if(lines, begins_note);
  if (last == lines.end()) return {};
  while (last != lines.begin() &&
         BoxOf(*last).bottom - BoxOf(*std::prev(last)).top < kApart * TypicalFontSize(*last)) {
    --last;
  }
  ElementList notes;
  for (; last != lines.end(); ++last) notes.insert(notes.end(), last->begin(), last->end());
  std::erase_if(band, [&](const auto* text) { return std::ranges::find(notes, text) != notes.end(); });
  return notes;
}

// A page's number by itself, far to one side, or with its label anywhere: "printed in May  Page 3".
bool IsPageNumbered(const ElementList& band) {
  return std::ranges::any_of(GroupElementsIntoLines(band), [](const ElementList& line) {
    const auto is_labelled = [&](const CJXQDFLR_ContentElement* part) {
      const auto next = std::ranges::find(line, part) + 1;
      return IsLabelledPageNumber(part->GetText()) ||
             (next != line.end() && IsLabelledPageNumber(part->GetText() + (*next)->GetText()));
    };
    return IsPageNumberText(TextOf(line)) || IsNumberedTitle(line) || std::ranges::any_of(line, is_labelled);
  });
}

// On slides, covers and charts anything may have been painted first, such as a source, a publisher or a
// scale.
bool IsLargeOnPage(const ElementList& band, const CJXQDFLR_Rect& page) {
  constexpr float kLarge = 0.0175f;  // of the page's height
  return TypicalFontSize(band) > kLarge * page.Height();
}

// Two lines of three texts each, as the labels in the head of a form.
bool HoldsFields(const ElementList& band) {
  constexpr float kApart = 2;  // font sizes
  constexpr int kFewestGaps = 2;
  const float apart = kApart * TypicalFontSize(band);
  return std::ranges::count_if(GroupElementsIntoLines(band), [&](const ElementList& line) {
           const CJXQDFLR_RangeList texts = ProjectBoxes(line, Axis::X);
           int gaps = 0;
           for (int i = 0; i < texts.GapCount(); ++i) gaps += texts.GapAt(i).Length() > apart;
           return gaps >= kFewestGaps;
         }) > 1;
}

}  // namespace

PaintedBands FindBandsPaintedFirst(ElementSpan elements, const CJXQDFLR_Rect& page) {
  constexpr float kMargin = 0.15f;  // of the page's height
  constexpr size_t kMaxLines = 2;
  const float foot_end = page.bottom + kMargin * page.Height(), head_end = page.top - kMargin * page.Height();
  ElementList texts, graphics;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (BoxOf(*element).IsInvalid()) continue;
    (element->IsText() ? texts : graphics).push_back(element);
  }
  SortInPaintingOrder(texts);

  PaintedBands bands;
  ElementList heads;
  auto body = texts.begin();
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    const CJXQDFLR_Rect box = BoxOf(**text);
    if (box.top < foot_end) {
      bands.footer.push_back(*text);
      bands.header = heads;
      body = text + 1;
    } else if (box.bottom > head_end) {
      heads.push_back(*text);
    } else {
      break;
    }
  }
  const ElementList rest(body, texts.end()), notes = TakeNotes(bands.footer);
  const CJXQDFLR_Rect foot = BoxOf(bands.footer), head = BoxOf(bands.header);
  CJXQDFLR_Rect others = BoxOf(rest);
  others.Union(BoxOf(notes));
  if (bands.footer.empty() || rest.empty() || others.bottom < foot.top || HoldsTitle(bands.footer, rest) ||
      (IsLargeOnPage(bands.footer, page) && !IsPageNumbered(bands.footer))) {
    return {};
  }
  if (others.top > head.bottom || HoldsTitle(bands.header, rest) || HoldsFields(bands.header))
    bands.header.clear();

  // What was painted with them, such as the rule between foot and text. A picture below the head may be the
  // title of the page.
  constexpr float kLongRule = 20;  // times as long as it is high, also where it slants
  // Heights of the head. Browsers paint the rule below the title of the page after the foot.
  constexpr float kNearHead = 2;
  const bool has_header = !bands.header.empty();
  // The frame of the page stays whole, also where the foot stands within it.
  const auto is_edge_of_frame = [&](const CJXQDFLR_Rect& edge) {
    constexpr float kSlender = 50;  // times as high as wide
    return std::ranges::any_of(graphics, [&](const CJXQDFLR_ContentElement* side) {
      const CJXQDFLR_Rect box = BoxOf(*side);
      return box.Height() > kSlender * box.Width() && box.top > others.top && box.bottom < foot.bottom &&
             box.Inflated(1, 1).Intersects(edge);
    });
  };
  ElementList above_foot;
  for (CJXQDFLR_ContentElement* element : graphics) {
    if (!ElementContentOrderLess(element, rest.front())) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (is_edge_of_frame(box)) continue;
    const bool is_rule = box.Height() < kThickestRule || box.Width() > kLongRule * box.Height();
    const bool is_of_head = box.Vertical().Intersects(head.Vertical()) ||
                            (is_rule && (head.bottom - box.top < kNearHead * head.Height() ||
                                         ElementContentOrderLess(element, bands.footer.front())));
    if (box.top < std::min(others.bottom, foot_end))
      (box.bottom > foot.top ? above_foot : bands.footer).push_back(element);
    if (has_header && is_of_head && box.bottom > std::max(others.top, head_end))
      bands.header.push_back(element);
  }
  // More rows that stand apart are lines to fill in, below the last text of a form.
  constexpr int kMostRows = 2;
  constexpr float kApart = 0.5f;  // font sizes
  CJXQDFLR_RangeList rows = ProjectBoxes(above_foot, Axis::Y);
  rows.MergeCloserThan(kApart * TypicalFontSize(bands.footer));
  if (rows.Count() <= kMostRows)
    bands.footer.insert(bands.footer.end(), above_foot.begin(), above_foot.end());
  // More lines without a rule are the title of a table, or the fields of a form.
  if (std::ranges::all_of(bands.header, &CJXQDFLR_ContentElement::IsText) &&
      GroupElementsIntoLines(bands.header).size() > kMaxLines) {
    bands.header.clear();
  }
  return bands;
}

}  // namespace layout
