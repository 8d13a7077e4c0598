// Underlines, and blanks to be filled in: AddUnderlineRuns of strokes.h.

#include "layout/elements/element_access.h"
#include "layout/generators/tables/fill/content/strokes.h"

namespace layout {
namespace {

struct RowStrokes {
  float y = kNaN;  // of the last one
  CJXQDFLR_RangeList extents;
};

// The strokes lie at the foot of the line: under its words, behind them, or in a blank between them.
bool BelongsToLine(const TableGridBand& line, float y, const CJXQDFLR_FloatRange& strokes) {
  constexpr float kFromFoot = 0.2f;  // of the height of a character
  // Written as a negation so that a y still at kNaN, which fails the comparison, is turned away as
  // well.
  if (line.along_extents.IsEmpty() || line.cross_extents.IsEmpty() ||
      !(std::fabs(y - line.along_extents.LeadingEdgeAt(0)) <= kFromFoot * line.char_height)) {
    return false;
  }
  const CJXQDFLR_FloatRange text = line.cross_extents.Extent();
  // Two cases need no gap: the strokes overlap the words by more than one character's width, or
  // begin right of where the text ends, as a blank after a label does.
  if (text.Intersection(strokes).Length() > line.char_width || text.hi < strokes.lo) return true;
  for (int i = 0; i < line.cross_extents.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = line.cross_extents.GapAt(i);
    if (gap.lo < strokes.lo && strokes.hi < gap.hi) return true;
  }
  return false;
}

// Neighbours among the positions between which the range lies.
std::optional<CJXQDFLR_IntRange> FindCell(std::span<const int> positions, CJXQDFLR_IntRange range) {
  // Expects ascending positions; a range that crosses one of them has no cell. With positions 0,
  // 24, 48 the range 26 to 40 gets 24 to 48, and 20 to 30 gets nothing.
  for (size_t i = 1; i < positions.size(); ++i) {
    const CJXQDFLR_IntRange cell{positions[i - 1], positions[i]};
    if (cell.HasLength() && cell.Contains(range)) return cell;
  }
  return std::nullopt;
}

}  // namespace

// Matches thin paths against the candidate rows, then walks the runs of each row column by column
// and adds to `rows` those whose strokes belong to a line of text in their cell.
void AddUnderlineRuns(Fill& fill, LineRuns& rows) {
  constexpr float kThin = 0.25f;  // of a pixel
  constexpr float kMostOfTable = 0.75f;
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  const LineRuns candidates = CollectStrokeCandidateRows(fill, rows);
  if (candidates.empty()) return;

  std::map<int, RowStrokes> strokes;
  std::vector<RowContent::Entry> texts;
  for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      const PixelRect& pixels = mark.place.box;
      if (entry.element->IsText()) texts.push_back({entry.element, pixels.Rows()});
      if (!entry.element->IsPath() || pixels.height != 1 || pixels.width == 1) continue;
      const CJXQDFLR_Rect box = BoxOf(*entry.element);
      const auto row = candidates.find(pixels.y);
      // A box one pixel high can still come from a thicker path, so the height on the page is
      // measured too.
      if (row == candidates.end() || !row->second.ContainsRange(pixels.Columns()) ||
          !(box.Height() <= kThin * lines.region_pixel())) {
        continue;
      }
      RowStrokes& here = strokes[pixels.y];
      here.y = box.Vertical().Center();
      here.extents.InsertRange(box.Horizontal());
    }
  }
  // The keys of `strokes` are candidate rows, so equal sizes mean that each candidate has a thin
  // path. If one row has none, nothing is added.
  if (strokes.size() != candidates.size()) return;

  const RowContent text(std::move(texts));
  const int width = lines.TableBox().width;
  const std::vector<int> rulings = CollectSpanRulings(lines, kRowLines, {0, width});
  for (const auto& [row, runs] : candidates) {
    // In a table 80 pixels wide, a lone run of more than 60 is passed over.
    if (runs.Count() == 1 &&
        static_cast<float>(runs.At(0).Length()) > kMostOfTable * static_cast<float>(width)) {
      continue;
    }
    const std::optional<CJXQDFLR_IntRange> band = FindCell(rulings, CJXQDFLR_IntRange::At(row));
    if (!band) continue;
    const std::vector<int> columns = CollectSpanRulings(lines, kColumnLines, *band);
    for (int i = 0; i < runs.Count();) {
      const std::optional<CJXQDFLR_IntRange> column = FindCell(columns, runs.At(i));
      if (!column) {
        ++i;
        continue;
      }
      const Area cell(lines, text, PixelRect::FromRanges(Axis::X, *column, *band));
      const std::optional<CJXQDFLR_Rect> page = cell.PageBox();
      if (!page) return;
      CJXQDFLR_FloatRange inside;
      for (const CJXQDFLR_FloatRange& extent : strokes[row].extents) {
        if (page->Horizontal().Contains(extent)) inside.Union(extent);
      }
      const bool belongs_to_text =
          inside.IsValid() && std::ranges::any_of(cell.Text(), [&](const TableGridBand& line) {
            return BelongsToLine(line, strokes[row].y, inside);
          });
      if (!belongs_to_text) {
        ++i;
        continue;
      }
      // The strokes of a column were judged together, so its remaining runs are taken in one go.
      // The first passes the test because `column` was found from it, so `i` moves on.
      for (; i < runs.Count() && column->Contains(runs.At(i)); ++i) rows[row].Insert(runs.At(i));
    }
  }
}

}  // namespace layout
