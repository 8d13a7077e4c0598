/*
 * Parts the elements of a table region into what is written in the table and what draws it, and
 * leaves the result in the fill. BuildElementRowMap clears the old lists, and a RegionSorter first
 * finds the symbols and strokes of the whole region, since a single path cannot be judged without
 * them. Each entry then goes through Sort, mark by mark, and what was taken becomes a RowContent.
 * PaintedAt does no sorting and can already be asked while the strokes are being collected.
 */
#include "layout/generators/tables/fill/content/region_content.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/fill/content/strokes.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"

namespace layout {
namespace {

// Relies on ascending positions. With separators at 4 and 12, a box over {5, 12} holds none, as
// its end is exclusive; one over {5, 13} holds the second.
bool HoldsLine(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box) {
  const CJXQDFLR_IntRange across = Along(box, Other(axis));
  const std::vector<int>& positions = lines.Separators(axis);
  const auto line = std::ranges::lower_bound(positions, across.begin);
  return line != positions.end() && *line < across.end;
}

bool HasRecognisedText(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_ElementPartList* const parts = element.FindPartList();
  return parts && !parts->IsEmpty();
}

// Up or down the page, give or take half a degree.
bool RunsUpOrDown(const CJXQDFLR_ContentElement& text) {
  const CJXQ_Matrix matrix = text.GetMatrix();
  // The vector is the direction in which the text's own x axis points on the page: {0, 1} gives 90
  // degrees.
  const float angle = VectorAngleDegrees({matrix.a, matrix.b});
  return (angle > 89.5f && angle < 90.5f) || (angle > 269.5f && angle < 270.5f);
}

// A row of dashes draws a rule. The character for "one", U+4E00, looks like a dash, but it is a word.
bool HoldsLetter(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* const text = AsTextElement(&element);
  return text && std::ranges::any_of(MeasuredChars(*text), [](const MeasuredChar& character) {
           return base::MajorClassOf(character.code_point) == base::MajorClass::Letter;
         });
}

class RegionSorter {
 public:
  // The order matters. The short runs replace all of `strokes_`, so the two additions must follow
  // them, and the first of these also leaves out stretches already known. The coordinates come
  // last, because they skip all that was found to be a stroke or a symbol.
  RegionSorter(Fill& fill, Images images) : fill_(fill), takes_images_(images == Images::kTaken) {
    drawn_ = SortDrawnObjects(fill);
    strokes_ = CollectShortLineRuns(fill);
    AddInTextStrokeRuns(fill, strokes_[kRowLines]);
    AddUnderlineRuns(fill, strokes_[kRowLines]);
    RecordRulingCoordinates(fill, strokes_, drawn_);
  }

  void Sort(const ElementMarks::Entry& entry) {
    CJXQDFLR_ContentElement& element = *entry.element;
    // Paths are left out here, as SortPath has its own tests for thin ones. For the rest one rule
    // among the marks is enough, unless a letter shows that it is writing.
    const bool draws_ruling =
        !element.IsPath() && std::ranges::any_of(entry.marks, &ElementMark::IsRule) && !HoldsLetter(element);
    for (const ElementMark& mark : entry.marks) {
      const PixelRect& box = mark.place.box;
      if (draws_ruling) {
        // Must be asked before the separators: on a row of strokes such a mark is an underline,
        // hence content.
        if (box.height == 1 && strokes_[kRowLines].contains(box.y)) {
          Take(element, box);
          continue;
        }
        // The mark draws a line of the table and is dropped. If no separator runs through it, it
        // goes on and is sorted like any other.
        if (HoldsLine(fill_.lines, kRowLines, box) || HoldsLine(fill_.lines, kColumnLines, box)) continue;
      }
      if (element.IsPath()) {
        SortPath(element, box);
      } else if (element.IsRegion()) {
        Take(element, box);
      } else if (element.IsText()) {
        // Turned text is listed in addition, and still counts as content.
        if (RunsUpOrDown(element)) fill_.turned_texts.push_back({box, &element});
        Take(element, box);
      } else if (element.IsImage() && takes_images_ && !mark.IsRule()) {
        if (HasRecognisedText(element)) {
          Take(element, box);
        } else {
          // Images without text do not enter the content. A region that holds nothing else makes
          // BuildElementRowMap return false, though `images` is filled.
          fill_.images.push_back({box, &element});
        }
      }
    }
  }
  // Moves the entries out, so it is to be called once, after the last Sort.
  RowContent Content() { return RowContent(std::move(content_)); }

 private:
  void Take(CJXQDFLR_ContentElement& element, const PixelRect& box) {
    content_.push_back({&element, box.Rows()});
  }
  void TakeAsShading(CJXQDFLR_ContentElement& element, const PixelRect& box) {
    // Called for paths only, which is why the cast is not tested. A path without a fill is dropped
    // here without a trace.
    if (AsPathElement(&element)->IsFilledPath()) fill_.shaded_areas.push_back({box, &element});
  }

  void SortPath(CJXQDFLR_ContentElement& path, const PixelRect& box) {
    if (drawn_.white_fills.contains(&path)) return;
    const CJXQDFLR_Rect rect = BoxOf(path);
    const float pixel = fill_.lines.region_pixel();
    // Both measures must agree. A box one pixel high whose path is thicker than a pixel on the
    // page is no thin one.
    const bool is_thin =
        (box.height == 1 && rect.Height() <= pixel) || (box.width == 1 && rect.Width() <= pixel);
    if (is_thin && fill_.IsBorderless()) return;
    // For a thin path being a symbol is not enough; it must hold text, or pass the stroke tests
    // below.
    if ((!is_thin && drawn_.IsContent(path)) || HasRecognisedText(path)) {
      Take(path, box);
    } else if (!is_thin) {
      TakeAsShading(path, box);
    } else if (!IsRuleOrDot(rect) && !fill_.lines.IsSeparator(kRowLines, box.y) &&
               !fill_.lines.IsSeparator(kColumnLines, box.x)) {
      if (IsInsideLargeFill(fill_, box)) {
        TakeAsShading(path, box);
      } else {
        Take(path, box);
      }
    } else {
      // What reaches this point looks like a rule or lies on a separator. It is content only if
      // SortStroke finds a reason, and otherwise it is left to the lines.
      SortStroke(path, box);
    }
  }

  void SortStroke(CJXQDFLR_ContentElement& path, const PixelRect& box) {
    for (const Axis axis : base::kAxes) {
      const CJXQDFLR_IntRange across = Along(box, Other(axis));
      if (across.Length() != 1) continue;
      const auto stroke = strokes_[axis].find(across.begin);
      const bool is_content =
          stroke != strokes_[axis].end() && stroke->second.ContainsRange(Along(box, axis));
      // For a known stroke the second test is not run, so no coordinate is recorded. A dot may be
      // taken on both axes; RowContent joins the two entries.
      if (is_content || RecordThinPathRuling(fill_, axis, BoxOf(path), box)) Take(path, box);
    }
  }

  Fill& fill_;
  bool takes_images_;
  DrawnObjects drawn_;
  StrokeRuns strokes_;
  std::vector<RowContent::Entry> content_;
};

}  // namespace

bool BuildElementRowMap(Fill& fill, Images images) {
  constexpr int kLeastWidth = 10, kLeastHeight = 4;  // pixels
  const TableRegion& region = fill.region();
  // Too small a region returns before the lists are cleared, and the fill keeps what it had.
  if (region.width() < kLeastWidth || region.height() < kLeastHeight) return false;
  fill.images.clear();
  fill.shaded_areas.clear();
  fill.turned_texts.clear();
  RegionSorter sorter(fill, images);
  for (const ElementMarks::Entry& entry : region.marks.entries()) sorter.Sort(entry);
  fill.content = sorter.Content();
  return !fill.content.IsEmpty();
}

Area PaintedAt(const Fill& fill, const PixelRect& box) {
  // Built at the first question and then kept in the fill, for all later boxes. Marks that change
  // afterwards do not show in it.
  if (fill.painted.IsEmpty()) {
    std::vector<RowContent::Entry> entries;
    for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
      for (const ElementMark& mark : entry.marks) entries.push_back({entry.element, mark.place.box.Rows()});
    }
    fill.painted = RowContent(std::move(entries));
  }
  return Area(fill.lines, fill.painted, box);
}

}  // namespace layout
