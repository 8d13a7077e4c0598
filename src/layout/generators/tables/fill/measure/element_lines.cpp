/*
 * Groups elements into lines of text and measures what each line holds. A builder gathers in one
 * loop the vertical ranges that make the lines and the rows by which elements are put into them;
 * MakeBands then forms the bands from the top and calls the builder's lambda for each band that
 * has elements. The lambda collects character sizes and extents into a CharMetrics, moves them
 * into the band, and drops the band by returning false.
 */
#include "layout/generators/tables/fill/measure/element_lines.h"

#include "layout/basics/typical_size.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/measure/line_bands.h"

namespace layout {
namespace {

std::optional<float> TypicalHeight(ElementSpan elements) {
  std::vector<float> heights;
  for (const CJXQDFLR_ContentElement* element : elements) heights.push_back(BoxOf(*element).Height());
  return Typical(std::move(heights));
}

CJXQDFLR_FloatRange CoreRowsOf(const CJXQDFLR_ContentElement& element) {
  return GetElementCoreBox(element, std::nullopt, /*whole_advance=*/false).Vertical();
}

void AddBox(const CJXQDFLR_Rect& box, CharMetrics& metrics) {
  for (const Axis axis : base::kAxes) metrics.extents[axis].InsertRange(Along(box, axis));
}

}  // namespace

std::vector<TableGridBand> BuildRowBandsFromElements(ElementSpan elements) {
  constexpr float kOverlap = 0.1f;
  const std::optional<float> height = TypicalHeight(elements);
  if (!height) return {};
  CJXQDFLR_RangeList lines;
  std::vector<ElementRow> rows;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsText() && !HasPathOrImageParts(*element)) continue;
    CJXQDFLR_FloatRange range = BoxOf(*element).Vertical();
    // Since a range is trimmed when it is longer than the typical height, more than 0.8 of that
    // height remains. With a typical height of 10, an element from 100 to 114 counts as 101 to
    // 113, so a line that ends at 100.5 stays apart from it.
    if (range.Length() > *height) range.DeflateInPlace(kOverlap * *height, kOverlap * *height);
    lines.InsertRange(range);
    // The core box places the element, not the trimmed range; MakeBands leaves an element out when
    // no line holds its rows.
    rows.push_back({CoreRowsOf(*element), element});
  }
  const TextMetricsProbe probe(*height);
  return MakeBands(lines, rows, [&](TableGridBand& band) {
    CharMetrics metrics;
    for (const CJXQDFLR_ContentElement* element : band.elements) {
      if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
        probe.CollectCharMetrics(*text, std::nullopt, metrics);
      } else {
        AddBox(BoxOf(*element), metrics);
      }
    }
    // Boxes add extents but no sizes, so a line of drawings alone gets its own height as both
    // character sizes.
    const auto size_of = [&](std::vector<float>& samples) {
      return samples.empty() ? band.extent.Length() : Typical(std::move(samples)).value_or(0);
    };
    band.char_width = size_of(metrics.widths);
    band.char_height = size_of(metrics.heights);
    // Comes after the sizes, as it moves the whole of the metrics away.
    TakeExtents(std::move(metrics), band);
    return !band.cross_extents.IsEmpty();
  });
}

std::vector<TableGridBand> BuildRowBandsFromTextElements(ElementSpan elements) {
  const std::optional<float> height = TypicalHeight(elements);
  if (!height) return {};
  CJXQDFLR_RangeList lines;
  std::vector<ElementRow> rows;
  for (CJXQDFLR_ContentElement* element : elements) {
    // Ranges go in untrimmed here, so a tall text can unite the lines it overlaps.
    lines.InsertRange(BoxOf(*element).Vertical());
    rows.push_back({CoreRowsOf(*element), element});
  }
  const TextMetricsProbe probe(*height);
  return MakeBands(lines, rows, [&](TableGridBand& band) {
    CharMetrics metrics;
    for (const CJXQDFLR_ContentElement* element : band.elements) {
      if (const CJXQDFLR_TextElement* text = AsTextElement(element))
        probe.CollectCharMetrics(*text, std::nullopt, metrics);
    }
    band.char_width = Typical(std::move(metrics.widths)).value_or(0);
    band.char_height = Typical(std::move(metrics.heights)).value_or(0);
    TakeExtents(std::move(metrics), band);
    return !band.cross_extents.IsEmpty();
  });
}

std::vector<TableGridBand> BuildRowBandsInRect(std::span<const TableGridBand> bands,
                                               const CJXQDFLR_Rect& rect, float size) {
  CJXQDFLR_RangeList lines;
  std::vector<ElementRow> rows;
  for (const TableGridBand& band : bands) {
    for (CJXQDFLR_ContentElement* element : band.elements) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (!rect.Horizontal().Intersects(box.Horizontal()) || !rect.Vertical().Intersects(box.Vertical()))
        continue;
      lines.InsertRange(box.Vertical());
      // The box that helps to form the line also places the element, with its full height even
      // where it sticks out of the rectangle.
      rows.push_back({box.Vertical(), element});
    }
  }
  const TextMetricsProbe probe(size);
  return MakeBands(lines, rows, [&](TableGridBand& band) {
    CharMetrics metrics;
    for (const CJXQDFLR_ContentElement* element : band.elements) {
      if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
        probe.CollectCharMetrics(*text, rect, metrics);
      } else if (const CJXQDFLR_Rect box = BoxOf(*element); rect.Contains(box)) {
        AddBox(box, metrics);
      }
    }
    // A line that holds nothing but boxes has extents but no sizes, and is dropped here, unlike in
    // BuildRowBandsFromElements.
    if (metrics.widths.empty() || metrics.heights.empty()) return false;
    band.char_width = Typical(std::move(metrics.widths)).value_or(0);
    band.char_height = Typical(std::move(metrics.heights)).value_or(0);
    TakeExtents(std::move(metrics), band);
    return true;
  });
}

}  // namespace layout
