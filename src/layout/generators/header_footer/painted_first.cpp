#include "layout/generators/header_footer/painted_first.h"

#include "layout/elements/text/font_size.h"
#include "layout/framework/characters/characters.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/header_footer/header_vetoes.h"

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

// They explain marks in the text above.
bool HoldsNotes(const ElementList& band) {
  constexpr CharSet kMarks = U"*\u2020\u2021";
  return std::ranges::any_of(band, [&](const CJXQDFLR_ContentElement* text) {
    const CJXQ_WideString words = text->GetText();
    return !words.IsEmpty() && kMarks(words.front());
  });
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
  const ElementList rest(body, texts.end());
  const CJXQDFLR_Rect foot = BoxOf(bands.footer), head = BoxOf(bands.header), others = BoxOf(rest);
  if (bands.footer.empty() || rest.empty() || others.bottom < foot.top || HoldsTitle(bands.footer, rest) ||
      HoldsNotes(bands.footer)) {
    return {};
  }
  if (others.top > head.bottom || HoldsTitle(bands.header, rest)) bands.header.clear();

  // What was painted with them, such as the rule between foot and text. A picture below the head may be the
  // title of the page.
  constexpr float kLongRule = 20;  // times as long as it is high, also where it slants
  const bool has_header = !bands.header.empty();
  for (CJXQDFLR_ContentElement* element : graphics) {
    if (!ElementContentOrderLess(element, rest.front())) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    const bool is_rule = box.Height() < kThickestRule || box.Width() > kLongRule * box.Height();
    const bool is_of_head = is_rule || box.Vertical().Intersects(head.Vertical());
    if (box.top < std::min(others.bottom, foot_end)) bands.footer.push_back(element);
    if (has_header && is_of_head && box.bottom > std::max(others.top, head_end))
      bands.header.push_back(element);
  }
  // More lines without a rule are the title of a table, or the fields of a form.
  if (std::ranges::all_of(bands.header, &CJXQDFLR_ContentElement::IsText) &&
      GroupElementsIntoLines(bands.header).size() > kMaxLines) {
    bands.header.clear();
  }
  return bands;
}

}  // namespace layout
