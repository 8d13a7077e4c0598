// Collects what may be a stamp, or a code set in a font of bars.

#include <algorithm>

#include "layout/elements/text/measured_chars.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/figures/marks.h"

namespace layout {
namespace {

using Mark = CJXQDFLR_BaseAnalyzer::Mark;

bool IsMarkGraphic(const CJXQDFLR_ContentElement& element) {
  return element.IsPath() || element.IsImage() || element.IsAnnotation();
}

// ---- Stamps: graphics over something else

// Nothing when the page is too small for a raster.
ElementList MarkForStamps(const AnalysedPage& page, CJXQDFLR_BaseAnalyzer& raster) {
  // The returned list holds text as well as graphics, because a stamp's words are candidates too.
  // Both also enter the raster, but graphics as weak marks and the rest as counts.
  constexpr float kDot = 3.8f, kRule = 4;  // points
  constexpr float kUpright = 10;
  constexpr Editions kSkipsRules = kLiteOnly;
  ElementList marked;
  if (!raster.PrepareRaster()) return marked;
  for (CJXQDFLR_ContentElement* element : page.elements) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    if (box.IsInvalid() || box.IsDotLike(kDot) || IsTooLargeForMark(box, page.box)) continue;
    // Lite drops rules unless they are upright and at least ten times as high as wide: a rule 2
    // wide and 15 high goes, since 20 > 15, while one 30 high stays.
    if (kSkipsRules[page.context.edition()] && box.IsRuleLike(kRule) &&
        kUpright * box.Width() > box.Height()) {
      continue;
    }
    marked.push_back(element);
    if (IsMarkGraphic(*element)) {
      raster.MarkCells(raster.CellsOf(box), Mark::kWeak);
    } else {
      raster.IncrementCellCounts(raster.CellsOf(box));
    }
  }
  return marked;
}

// ---- Codes written in a font whose characters are bars

bool IsBarCharacter(char32_t c) { return (c >= 0x2161 && c <= 0x2167) || c == U'W'; }

// By text object: nearly all characters are bars.
void MarkBarTexts(ElementList texts, CJXQDFLR_BaseAnalyzer& raster) {
  constexpr float kMostAreBars = 0.7f;
  // The loop below compares neighbours, so pieces of one text object must stand together before it
  // starts. Without the sort, one object could be judged in several parts.
  SortInPaintingOrder(texts);
  for (size_t first = 0, next = 0; first < texts.size(); first = next) {
    int characters = 0, bars = 0;
    for (; next < texts.size() && texts[next]->GetPageObjectIndex() == texts[first]->GetPageObjectIndex();
         ++next) {
      const CJXQDFLR_TextElement& text = *AsTextElement(texts[next]);
      const CJXQDFLR_IntRange range = text.GetCharIntRange();
      characters += text.GetCharCount();
      for (int i = range.begin; i < range.end; ++i) bars += IsBarCharacter(text.GetCharCodePoint(i));
    }
    // The share must exceed 0.7: of 10 characters, 6 bars are too few and 8 are enough. An object
    // without characters is passed over as well, since 0 <= 0.
    if (static_cast<float>(bars) <= kMostAreBars * static_cast<float>(characters)) continue;
    // The whole object is marked, including its few characters that are no bars.
    for (size_t i = first; i < next; ++i) raster.MarkCells(raster.CellsOf(GetElementBox(*texts[i])));
  }
}

// Small signs take the size of the character before them.
bool IsSmallSign(char32_t c) {
  return std::u32string_view(U"—“”、。》），：；").find(c) != std::u32string_view::npos;
}

}  // namespace

// The size of the last ordinary character is carried along, even from one text element to the
// next, so the order of the elements affects the result.
void MarkCharacters(ElementSpan elements, CJXQDFLR_BaseAnalyzer& raster) {
  int width = 0, height = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) {
      PixelRect cells = raster.CellsOf(GetElementBox(*element));
      // Something thinner than a cell still has to count in one.
      cells.width = std::max(cells.width, 1);
      cells.height = std::max(cells.height, 1);
      raster.IncrementCellCounts(cells);
      continue;
    }
    for (const MeasuredChar& character : MeasuredChars(*text)) {
      const CJXQDFLR_Rect box = character.Box();
      if (box.IsInvalid()) continue;
      PixelRect cells = raster.CellsOf(box);
      // The sign keeps its own corner and borrows only the size, cut off at the raster's edge:
      // with 100 columns, a width of 5 at column 98 becomes 2. Before any ordinary character the
      // borrowed size is 0 by 0.
      if (IsSmallSign(character.code_point)) {
        cells.width = std::min(width, raster.columns() - cells.x);
        cells.height = std::min(height, raster.rows() - cells.y);
      } else {
        width = cells.width;
        height = cells.height;
      }
      raster.MarkCells(cells);
    }
  }
}

std::vector<CJXQDFLR_Rect> FindCompactRegions(const CJXQDFLR_BaseAnalyzer& raster) {
  constexpr float kLeastArea = 289, kReach = 0.25f;
  std::vector<CJXQDFLR_Rect> boxes = raster.GetComponentBoxes(raster.FindConnectedComponents(raster.marks));
  // Uniting comes before the filter, so that small parts of one mark are not dropped one by one.
  // The reach is a quarter of the raster region's shorter side.
  MergeCloseSegments(boxes, kReach * raster.region().ShortSide());
  std::erase_if(boxes, [](const CJXQDFLR_Rect& box) {
    const float longer = std::trunc(box.LongSide()), shorter = std::trunc(box.ShortSide());
    // Sides are truncated for the first test: 40 by 9.9 counts as 40 by 9 and is dropped, as 40 >
    // 27 and 9 < 10, while 40 by 10 stays. The area test uses the exact box, so 17 by 17 just
    // passes.
    return (longer > 3 * shorter && shorter < 10) || box.Area() < kLeastArea;
  });
  return boxes;
}

ElementList ElementsMeeting(std::span<const CJXQDFLR_Rect> boxes, ElementSpan elements) {
  ElementList found;
  // An element that meets several boxes is taken once, and the order of the input is kept.
  std::ranges::copy_if(elements, std::back_inserter(found), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect own = GetElementBox(*element);
    return std::ranges::any_of(boxes, [&](const CJXQDFLR_Rect& box) { return box.Meets(own); });
  });
  return found;
}

std::vector<CJXQDFLR_Rect> FindStampRegions(const AnalysedPage& page) {
  CJXQDFLR_BaseAnalyzer raster(page.elements);
  // Called for what it writes into the raster; the list of elements is not needed here.
  MarkForStamps(page, raster);
  return FindCompactRegions(raster);
}

ElementList CollectStampCandidates(AnalysedPage& page) {
  CJXQDFLR_BaseAnalyzer raster(page.elements);
  const ElementList marked = MarkForStamps(page, raster);
  return ElementsMeeting(FindCompactRegions(raster), marked);
}

ElementList CollectBarCodeCandidates(AnalysedPage& page) {
  CJXQDFLR_BaseAnalyzer raster(page.elements);
  if (!raster.PrepareRaster()) return {};
  ElementList marked, texts;
  for (CJXQDFLR_ContentElement* element : page.elements) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    if (box.IsInvalid() || IsTooLargeForMark(box, page.box)) continue;
    marked.push_back(element);
    if (element->IsText()) texts.push_back(element);
    if (IsMarkGraphic(*element)) {
      raster.MarkCells(raster.CellsOf(box));
    } else {
      raster.IncrementCellCounts(raster.CellsOf(box));
    }
  }
  // Bar texts are judged after the loop, because an object's share of bars can be told only when
  // its pieces have been collected.
  MarkBarTexts(std::move(texts), raster);
  return ElementsMeeting(FindCompactRegions(raster), marked);
}

}  // namespace layout
