/*
 * Looks for a row of text that reads like a table or figure number and picks the pixel row where
 * it parts from the table. Long horizontal rules divide the region into bands, searched from the
 * lowest up, each from its last text row to its first. The text decides whether a row is a
 * caption; blank pixel rows around it and the columns of the band above decide where to cut. A
 * caption that offers no cut sends the search on to the next band up.
 */
#include "layout/generators/tables/cuts/captions.h"

#include "layout/basics/box_grid.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/generators/tables/cuts/band_scans.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

constexpr bool IsOneOf(std::u16string_view characters, char16_t c) {
  return characters.find(c) != std::u16string_view::npos;
}
// There is no zero, and only the first digit is checked: "table10" passes by its 1, "table0" does
// not.
constexpr std::u16string_view kDigits = u"123456789";

// ---- Words

std::u16string TextOf(const CJXQDFLR_ContentElement& element) {
  // The word lists expect lower case without spaces, so "Table 3" becomes "table3".
  CJXQ_WideString text =
      element.FindPartList() ? element.FindPartList()->CollectEntryTexts() : element.GetText();
  text.MakeLower();
  text.Remove(u' ');
  return text;
}

// "table3sales", as the start of one text. Only these may have wide digits.
bool StartsWithCaptionNumber(std::u16string_view text) {
  constexpr std::u16string_view kWideDigits = u"１２３４５６７８９";
  constexpr std::u16string_view kWords[] = {u"表", u"table", u"图", u"图表"};
  return std::ranges::any_of(kWords, [&](std::u16string_view word) {
    // "图表3" fails for 图, as 表 follows it, and passes for the longer word.
    if (!text.starts_with(word) || text.size() == word.size()) return false;
    const char16_t next = text[word.size()];
    return IsOneOf(kDigits, next) || (word == kWords[0] && IsOneOf(kWideDigits, next));
  });
}

// Matches a whole text, for captions whose number stands in a later element; a lone "t" may be
// followed by "able3".
bool IsCaptionWord(std::u16string_view text) {
  constexpr std::u16string_view kWords[] = {u"表", u"table", u"t", u"图", u"图表", u"表格"};
  return std::ranges::find(kWords, text) != std::end(kWords);
}

bool IsCaptionRow(const TableGridBand& row) {
  if (row.elements.empty()) return false;
  ElementList elements = row.elements;
  SortElementsByOrientation(elements, ReadingFrame(), LogicalEdge::kLineStart);
  const std::u16string first = TextOf(*elements.front());
  if (StartsWithCaptionNumber(first)) return true;
  if (!IsCaptionWord(first)) return false;
  std::u16string all;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsText() || HasPathOrImageParts(*element)) all += TextOf(*element);
  }
  return HasCaptionNumber(all) || StartsWithCaptionNumber(all);
}

// ---- Place

// Rows of pixels from one long rule to the next; the region's edges count if any rule lies there.
std::vector<int> BandEdges(const TableRegion& region) {
  std::vector<int> edges = CollectFullSpanLines(region, Axis::X);
  const std::vector<int>& rows = region.rulings.rows();
  const auto close = [&](int outer, int inner, int edge) {
    const auto has = [&](const std::vector<int>& lines) {
      return std::ranges::any_of(lines, [&](int line) { return line == outer || line == inner; });
    };
    if (has(rows) && !has(edges)) edges.push_back(edge);
  };
  // With a height of 60 and rules at 1, 20 and 59, of which only 20 is a long one, the edges
  // become 0, 20 and 60.
  close(0, 1, 0);
  close(region.height(), region.height() - 1, region.height());
  std::ranges::sort(edges);
  return edges;
}

PixelRect PixelsOf(const TableRegion& region, ElementSpan elements) {
  PixelRect around;
  for (const CJXQDFLR_ContentElement* element : elements) {
    for (const ElementMark& mark : region.marks.Of(*element)) around.Union(mark.place.box);
  }
  return around;
}

// Keeps a reference to the region, which must outlive it. Indexes from boxes_ are used on the
// region's elements, so that list must not change meanwhile.
class CaptionSearch {
 public:
  explicit CaptionSearch(const TableRegion& region)
      : region_(region),
        picture_(region.picture()),
        places_(MapRulingPixelsToPage(region)),
        boxes_(BoxesOf(region.elements)),
        edges_(BandEdges(region)) {}

  // The row at which the caption parts from the table.
  std::optional<int> Run() const {
    // With edges 0, 20 and 60 this visits the band from 20 to 60, then the one from 0 to 20. Fewer
    // than two edges give no band.
    for (size_t band = edges_.size(); band-- > 1;) {
      const std::vector<TableGridBand> rows = RowsOfBand(band - 1);
      for (size_t row = rows.size(); row-- > 0;) {
        if (!IsCaptionRow(rows[row])) continue;
        const PixelRect caption = PixelsOf(region_, rows[row].elements);
        if (caption.IsEmpty()) break;
        if (row > 0) {
          const int top = edges_[band - 1];
          // Other text stands higher in the same band, so one blank row above the caption is
          // enough. The maximum keeps the start inside the band when the caption touches its rule.
          if (const auto cut = FindEmptyRow(picture_, std::max(caption.y - 1, top), top)) return cut;
        }
        if (band == 1) return std::nullopt;  // a heading of the first row
        // Here band is at least 2, so FindCutAround may look at the band above.
        if (const auto cut = FindCutAround(band - 1, caption, rows.size() > 1)) return cut;
        break;
      }
    }
    return std::nullopt;
  }

 private:
  PixelRect Band(size_t index) const {
    return {0, edges_[index], picture_.width(), edges_[index + 1] - edges_[index]};
  }
  ElementList ElementsOfBand(size_t index) const {
    const CJXQDFLR_Rect place = BandOnPage(region_, places_, Band(index));
    ElementList inside;
    for (const int element : boxes_.Meeting(place)) {
      if (LiesInBand(place, boxes_[element])) inside.push_back(region_.elements[element]);
    }
    return inside;
  }
  std::vector<TableGridBand> RowsOfBand(size_t index) const {
    return BuildRowBandsFromElements(ElementsOfBand(index));
  }
  // How many empty rows follow each other from `row` on, up to `end`.
  int CountEmptyRows(int row, int end) const {
    const int step = row < end ? 1 : -1;
    int count = 0;
    for (; row != end && IsRowEmpty(picture_, row); row += step) ++count;
    return count;
  }

  std::optional<int> FindCutAround(size_t index, const PixelRect& caption, bool has_other_rows) const {
    const PixelRect band = Band(index);
    const int below = caption.Rows().end, end = band.Rows().end;
    if (caption.y - band.y > 1) {
      const int above_caption = CountEmptyRows(band.y + 1, caption.y);
      const int below_caption = end - 1 > below ? CountEmptyRows(end - 1, below) : 0;
      // The caption sits low in its band. With the rule at 40, the caption on rows 46 to 51 and
      // the next rule at 54, five blank rows above and one below give a cut at 45.
      if (above_caption - below_caption > 1 && below_caption < 2) return caption.y - 1;
    }
    if (has_other_rows && below + 1 < end && CountEmptyRows(below + 1, end) > 1) return below;
    // With two blank rows above the band's rule, the rule stays on the caption's side.
    if (IsRowEmpty(picture_, band.y - 2) && IsRowEmpty(picture_, band.y - 1)) return band.y - 1;

    const bool is_free_above = IsRowEmpty(picture_, band.y - 1);
    if (ElementsOfBand(index - 1).empty()) return band.y - 1;
    const std::vector<TableGridBand> rows_above = RowsOfBand(index - 1);
    // Two or more rows above whose first and last share columns look like a table's body; then the
    // cut is sought from this band's rule downwards.
    if (is_free_above && (rows_above.size() < 2 || !HaveSameColumns(rows_above.front(), rows_above.back())))
      return band.y - 1;
    const std::optional<int> first_empty = FindEmptyRow(picture_, band.y, end);
    if (rows_above.size() < 2 && first_empty) return first_empty;
    return IsRowEmpty(picture_, below) ? below : first_empty;
  }

  static bool HaveSameColumns(const TableGridBand& a, const TableGridBand& b) {
    // A row of one block has no clear gap, so it never counts as having columns.
    return CountClearGaps(a.cross_extents, a.char_height) > 0 &&
           CountClearGaps(b.cross_extents, b.char_height) > 0 &&
           AreRangeListsAligned(a.cross_extents, b.cross_extents, std::max(a.char_height, b.char_height));
  }

  const TableRegion& region_;
  const KeyBitmap picture_;
  const RulingPlaces places_;
  const BoxGrid boxes_;  // of the region's elements
  const std::vector<int> edges_;
};

}  // namespace

bool HasCaptionNumber(std::u16string_view text) {
  // The first match wins, so 表格 must stand before 表; otherwise "表格1" would leave "格1" and fail.
  constexpr std::u16string_view kWords[] = {u"表格", u"表", u"table", u"tab.", u"图表", u"图"};
  const auto word = std::ranges::find_if(kWords, [&](std::u16string_view w) { return text.starts_with(w); });
  if (word == std::end(kWords)) return false;
  // A repeated word is skipped too: "表表3" ends up as "3".
  text.remove_prefix(word->size());
  while (text.size() > word->size() && text.starts_with(*word)) text.remove_prefix(word->size());
  return !text.empty() && IsOneOf(kDigits, text.front());
}

std::optional<SectionCut> FindCaptionSplit(const TableRegion& region) {
  if (region.rulings.rows().size() < 2 || region.elements.empty()) return std::nullopt;
  const std::optional<int> row = CaptionSearch(region).Run();
  if (!row) return std::nullopt;
  return SectionCut{.axis = Axis::X, .band = CJXQDFLR_IntRange::At(*row)};
}

}  // namespace layout
