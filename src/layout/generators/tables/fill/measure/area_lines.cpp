// The lines of text in an area, and those of all its content.

#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/measure/line_bands.h"
#include "layout/generators/tables/fill/measure/wrapped_labels.h"
#include "layout/generators/tables/fill/text/word_joining.h"

namespace layout {
namespace {

// With kText, bands hold texts and take their character sizes from them. With kAll, other content
// counts too, and one section pixel stands in for the character size.
enum class Taken : uint8_t { kText, kAll };

// Measures in two steps: the vertical extents of the content give the rows, then elements are
// assigned to these rows by a slim core box, and Fill measures what each band holds inside the
// cell.
class AreaLines {
 public:
  AreaLines(const Area& area, Taken taken) : area_(area), lines_(area.lines()), taken_(taken) {
    // What touches the row below the area is asked, too.
    elements_ = area.content().ElementsIn({area.box().y, area.Span(Axis::Y).end + 1});
    if (taken == Taken::kText) {
      std::erase_if(elements_, [](const CJXQDFLR_ContentElement* element) { return !element->IsText(); });
    } else {
      // Rows of kAll are found from this list, while its bands are still made of elements_. For
      // kText it stays empty, and elements_ serves both steps.
      around_ = ElementsAround(area);
    }
  }

  TextRows Measure() const {
    const std::optional<CJXQDFLR_Rect> cell = area_.PageBox();
    if (elements_.empty() || !cell) return {};
    CJXQDFLR_RangeList rows = RowsIn(*cell);
    // A label of two lines with its value halfway between them already makes three rows, so fewer
    // leave nothing to join.
    if (rows.Count() >= 3) JoinLabels(rows);

    std::vector<ElementRow> places;
    for (CJXQDFLR_ContentElement* element : elements_) {
      const CJXQDFLR_Rect box = CoreBoxOf(*element);
      // The element list was picked by grid rows across the whole table, so elements beside the
      // cell have to be dropped here.
      if (cell->Horizontal().Intersects(box.Horizontal()) && cell->Vertical().Intersects(box.Vertical()))
        places.push_back({box.Vertical(), element});
    }
    return MakeBands(rows, places, [&](TableGridBand& band) { return Fill(band, *cell); });
  }

 private:
  CJXQDFLR_RangeList RowsIn(const CJXQDFLR_Rect& cell) const {
    CJXQDFLR_RangeList rows;
    // The elements are those of the whole area even when the cell is just a part of it; the
    // rectangle does the selecting.
    CollectExtentsInRect(lines_, taken_ == Taken::kText ? elements_ : around_, cell, Axis::Y, rows);
    return rows;
  }
  std::optional<CJXQDFLR_RangeList> RowsBetween(int left, int right) const {
    const std::optional<CJXQDFLR_Rect> cell = area_.Part(Axis::X, {left, right}).PageBox();
    return cell ? std::optional(RowsIn(*cell)) : std::nullopt;
  }

  void JoinLabels(CJXQDFLR_RangeList& rows) const {
    const std::vector<int>& columns = area_.Lines(kColumnLines);
    // Three column lines make two columns, the least that gives a label something beside it.
    if (columns.size() < 3) return;
    const std::optional<CJXQDFLR_RangeList> first = RowsBetween(columns[0], columns[1]);
    if (!first) return;
    if (taken_ == Taken::kAll) return JoinWrappedLabels(rows, *first);
    // For text, the rows of the other columns are handed over too, so that values beside the
    // single lines of a label can be taken into account.
    const std::optional<CJXQDFLR_RangeList> others = RowsBetween(columns[1], columns.back());
    if (others) JoinWrappedLabels(rows, *first, &*others);
  }

  // A narrow band along the text; the middle tenth of other content.
  CJXQDFLR_Rect CoreBoxOf(const CJXQDFLR_ContentElement& element) const {
    CJXQDFLR_Rect box = GetElementCoreBox(element, std::nullopt, /*whole_advance=*/false);
    if (taken_ == Taken::kText || !(box.IsNull() || box.left >= box.right || box.bottom >= box.top))
      return box;
    box = BoxOf(element);
    // A picture from 100 to 200 is reduced to 145 to 155, so that it is placed by its middle and
    // not by rows that its ends reach into.
    return {box.left, box.right, 0.55f * box.bottom + 0.45f * box.top, 0.45f * box.bottom + 0.55f * box.top};
  }

  // Whether the band has content inside the cell.
  bool Fill(TableGridBand& band, const CJXQDFLR_Rect& cell) const {
    CharMetrics metrics;
    for (const CJXQDFLR_ContentElement* element : band.elements) {
      if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
        lines_.probe().CollectCharMetrics(*text, cell, metrics);
        continue;
      }
      const CJXQDFLR_Rect box = ContentBoxOf(lines_, *element);
      // Stricter than the search for rows, which lets content stick out a little: here a box must
      // lie wholly in the cell to add to the extents.
      if (!cell.Contains(box)) continue;
      for (const Axis axis : base::kAxes) metrics.extents[axis].InsertRange(Along(box, axis));
    }
    if (taken_ == Taken::kAll) {
      band.char_width = band.char_height = lines_.section_pixel();
    } else {
      // A line of leader dots yields no samples, and its size becomes 0. Users of a band must
      // expect that.
      band.char_width = Typical(std::move(metrics.widths)).value_or(0);
      band.char_height = Typical(std::move(metrics.heights)).value_or(0);
    }
    // Sizes were moved out above, so this has to come after them; the refinement and the final
    // test then work on a band with its extents set.
    TakeExtents(std::move(metrics), band);
    if (taken_ == Taken::kText) RefineBandIfModelPresent(lines_.region().context(), band);
    return !band.cross_extents.IsEmpty();
  }

  // Held by reference, so the area must outlive this object. Both functions below use it as a
  // temporary within one statement.
  const Area& area_;
  const CJXQDFLR_BorderInfoData& lines_;
  const Taken taken_;
  ElementList elements_, around_;
};

}  // namespace

TextRows MeasureTextRows(const Area& area) { return AreaLines(area, Taken::kText).Measure(); }
TextRows MeasureContentRows(const Area& area) { return AreaLines(area, Taken::kAll).Measure(); }

}  // namespace layout
