// Fonts and scripts settle most groups. What is left is mostly Chinese or Japanese set character by
// character; it is painted at one pixel for a character, and the direction that shows more gaps between lines
// wins:
//
//   #.#.#.#      #######
//   #.#.#.#      .......
//   #.#.#.#      #######
//   vertical     horizontal

#include "layout/elements/order/writing_direction.h"

#include "base/text/unicode_classes.h"
#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/order/direction_tally.h"
#include "layout/elements/order/text_bands.h"
#include "layout/elements/order/text_cores.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"

namespace layout {
namespace {

using Verdict = std::optional<WritingDirection>;
using Bands = CJXQDFLR_IntRangeSet;

constexpr WritingDirection kHorizontal = WritingDirection::kLeftToRight;
constexpr WritingDirection kVertical = WritingDirection::kVerticalRightToLeft;
// The axis is that of the line itself, so bands split by kColumns are ranges of x, and gaps
// between them speak for vertical text.
constexpr Axis kRows = Axis::X, kColumns = Axis::Y;

// In pixels, that is in characters.
constexpr int kShortestVerticalLine = 3;
constexpr int kLineThickness = 3;
constexpr int kThinLineThickness = 2;

constexpr float kMajority = 0.51f;

// Borrows all but the picture from Analyse, so it must not outlive that call. The picture stays
// empty until Decide has painted it, which is after ByFontsAndScripts.
struct Group {
  ElementSpan elements;
  const std::optional<ElementRectRotation>& rotation;
  const DirectionTally& tally;
  std::span<const PlacedCore> cores;
  KeyBitmap picture{};
};

// ---- What the texts say

// Whether there are several votes, and more than that share of the texts.
bool Exceeds(int votes, float share, const DirectionTally& tally) {
  // One vote is not enough, whatever the share. Of five texts, a share of 0.52 asks for more than
  // 2.6, so for three votes.
  return votes > std::max(1.0f, share * tally.texts);
}

bool IsMostlyMongolian(const DirectionTally& tally) {
  return tally.mongolian_running_down > kMajority * tally.texts;
}

// A tall group is vertical text, unless it is horizontal text that has been turned as a whole.
WritingDirection OfTallGroup(const DirectionTally& tally) {
  return tally.all_quarter_turned ? kHorizontal : kVertical;
}

bool VerticalFontsDominate(const DirectionTally& tally) {
  constexpr float kShareOfTexts = 0.6f, kShareOfCharacters = 0.85f;
  constexpr int kFewCharacters = 10;
  const int vertical = tally.vertical.Characters(), all = vertical + tally.horizontal.Characters();
  // A single graphic rules this out, since its characters are in no font. With 14 characters, 12
  // vertical ones pass (12 > 11.9); with 13, 11 do not (11 < 11.05).
  return tally.graphics == 0 && tally.VerticalVotes() > kShareOfTexts * tally.texts &&
         tally.vertical.run_chars > tally.horizontal.run_chars && vertical > kFewCharacters &&
         vertical > kShareOfCharacters * all;
}

// Returns nothing when the fonts leave it open, and Decide then goes on to paint the cores. The
// order matters: text that is Western and sideways throughout is settled before vertical votes are
// looked at.
Verdict ByFontsAndScripts(const Group& group) {
  const DirectionTally& tally = group.tally;
  if (tally.all_western_sideways) return kHorizontal;
  if (tally.HorizontalVotes() == 0 && tally.VerticalVotes() == tally.texts && tally.vertical.runs > 0)
    return kVertical;
  // The cores include graphics with recognised text, so CJK in a picture keeps the question open
  // too.
  if (tally.mongolian == 0 && std::ranges::none_of(group.cores, &PlacedCore::has_cjk)) return kHorizontal;
  if (tally.any_western_upright && !tally.any_western_sideways && !VerticalFontsDominate(tally))
    return kHorizontal;
  return std::nullopt;
}

bool IsRuledIntoRows(const Group& group) {
  constexpr float kReach = 0.1f;  // points
  PerAxis<int> rules;
  for (const CJXQDFLR_ContentElement* element : group.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText() || element->IsAnnotation() || !box.IsRuleLike(/*max_thickness=*/-1)) continue;
    const Axis axis = box.Width() <= box.Height() ? Axis::Y : Axis::X;
    // A horizontal rule adds to `rules.x` if its height on the page falls within the font box,
    // give or take kReach. Whether it also lies beside the text does not matter.
    rules[axis] += Across(box, axis).Inflated(kReach, kReach).Intersects(Across(group.tally.font_box, axis));
  }
  // As many rules one way as the other do not make rows.
  return rules.x > rules.y;
}

struct Reading {
  std::u32string characters;  // up to the first that runs from right to left
  bool any_right_to_left = false;
};
Reading ReadCharacters(const Group& group) {
  Reading reading;
  // Ends at the first element with such a character, so `characters` lacks the text of the
  // elements behind it.
  reading.any_right_to_left = std::ranges::any_of(group.elements, [&](const auto* element) {
    return GetElementFontSize(*element) && HasRightToLeftCharacter(*element, reading.characters);
  });
  return reading;
}

// Such as the ticks or the units in a table.
bool IsColumnOfCells(const Group& group) {
  const std::u32string characters = ReadCharacters(group).characters;
  const bool all_alike =
      !characters.empty() && characters.find_first_not_of(characters[0]) == characters.npos;
  // A single character counts as all alike; no characters at all do not.
  return all_alike || IsRuledIntoRows(group);
}

// ---- Small pictures

WritingDirection OfSingleColumn(const Group& group) {
  // Mongolian comes before the test of the height, so it is vertical even in one or two pixels.
  // CJK text that short is horizontal whatever its fonts say.
  if (IsMostlyMongolian(group.tally)) return kVertical;
  if (group.picture.height() < kShortestVerticalLine) return kHorizontal;
  if (group.tally.AllVertical()) return kVertical;
  return IsColumnOfCells(group) ? kHorizontal : OfTallGroup(group.tally);
}

// A title in large type has too few pixels to show its gaps, so it is painted again as finely as body text.
bool IsLargeVerticalTitle(const Group& group) {
  constexpr float kLargeType = 2.5f * kDefaultFontSize;
  const PixelRect size = group.picture.Bounds();
  // A picture of 4 by 7 has 28 pixels and passes; one of 4 by 8 has 32 and does not.
  if (size.width >= 5 || size.height <= 3 || size.Area() >= 30 || !(group.tally.MeanFontSize() > kLargeType))
    return false;
  const TrimmedBitmap fine = PaintTextCoresToBitmap(
      PlaceTextCores({group.tally.area, kDefaultFontSize}, group.elements, group.rotation));
  // On the finer grid the title must show a gap between columns and none between rows.
  return fine && SplitBitmapIntoBands(*fine.bitmap, kColumns).Count() >= 2 &&
         SplitBitmapIntoBands(*fine.bitmap, kRows).Count() <= 1;
}

// Whether two pixel columns mostly have their ink in the same rows.
bool ColumnsArePaired(const KeyBitmap& picture) {
  constexpr float kShare = 0.6f;
  const int left = picture.Count<IsPaintedPixel>(picture.Line(kColumns, 0));
  const int right = picture.Count<IsPaintedPixel>(picture.Line(kColumns, 1));
  // Rows inked in both columns are those of the left plus those of the right, less the rows with
  // any ink. With 5, 4 and 6 that is 3, which is below 0.6 * 6, so the columns are not paired;
  // with 5, 4 and 5 it is 4 and they are.
  const int either = SplitBitmapIntoBands(picture, kRows).TotalLength(), both = left + right - either;
  return kShare * std::max(left, right) <= std::min(left, right) && kShare * either <= both;
}

// ---- Bands

struct Projection {
  // The inked sizes are measured before Project merges a label into its neighbour, so
  // `inked_width` need not equal the total length of `columns` afterwards.
  Bands columns, rows;
  int inked_width = 0, inked_height = 0;
};

// Whether there is so little blank that a few stray characters could hide the gaps between lines.
bool HasHiddenGaps(const Group& group, const Projection& found) {
  constexpr float kDense = 0.49f, kSparse = 0.5f;
  const KeyBitmap& picture = group.picture;
  const int blank_columns = found.columns.TotalGap(), blank_rows = found.rows.TotalGap();
  // The thirds are whole numbers: a picture under three pixels wide or high has a third of 0 and
  // always ends here. At 10 by 10, two blank lines each way go on and three do not.
  if (blank_columns >= picture.width() / 3 || blank_rows >= picture.height() / 3) return false;
  const int ink = picture.Count<IsPaintedPixel>(picture.Bounds());
  const int64_t pixels = picture.Bounds().Area();
  // The two limits overlap, so with sideways Western text and no more blank columns than blank
  // rows, any amount of ink will do.
  return ink > kDense * pixels ||
         (group.tally.any_western_sideways && blank_columns <= blank_rows && ink < kSparse * pixels);
}

Projection Project(const Group& group) {
  const auto measured = [](Bands columns, Bands rows) {
    return Projection{columns, rows, columns.TotalLength(), rows.TotalLength()};
  };
  const KeyBitmap& picture = group.picture;
  Projection found = measured(SplitBitmapIntoBands(picture, kColumns), SplitBitmapIntoBands(picture, kRows));
  if (HasHiddenGaps(group, found)) {
    // A filled column is as long as the inked height, and a filled row as the inked width. Both
    // come from the first split, which is still in `found` while the new one is worked out.
    found = measured(SplitBitmapIntoBands(picture, kColumns, found.inked_height),
                     SplitBitmapIntoBands(picture, kRows, found.inked_width));
  }
  // A label or two that stand out on the left are no line.
  if (group.elements.size() >= 3 && found.columns.GapCount() > 0 &&
      FewTextCoresInColumns(group.cores, found.columns.Front())) {
    // Done once: the united band is not tested again.
    found.columns.MergeWithNext(0);
  }
  return found;
}

// The bands that are left when only the gaps between lines of text stay open.
struct Lines {
  Bands columns, rows;
  bool a_column_has_cjk = false;
};

bool HasFarMoreGaps(const Bands& bands, const Bands& others) {
  // Five gaps against one pass; five against two do not, as six would be needed.
  return bands.GapCount() > 4 && bands.GapCount() >= 3 * others.GapCount();
}

// Leaves the first `first` gaps open and closes those behind them. Working from the end keeps the
// indices of the remaining gaps valid; with 0 a single band is left.
void MergeFrom(Bands& bands, int first) {
  while (bands.GapCount() > first) bands.MergeWithNext(bands.GapCount() - 1);
}

// Of two bands, one is much narrower: the numbers beside horizontal lines.
bool AreLabelsBesideText(const DirectionTally& tally, const Projection& found, const Bands& columns) {
  // Expects two bands, as FindLines checks before the call.
  const int narrow = columns.ExtremeLength(Extreme::kSmallest),
            wide = columns.ExtremeLength(Extreme::kLargest);
  // Next to a narrow band of 2, the wide one needs 17 pixels here, but 12 are enough at the end of
  // this function, where the shape and the fonts have to agree as well.
  if (Exceeds(tally.HorizontalVotes(), 0.48f, tally)) return wide > 8 * narrow;

  const bool is_flat = found.inked_width > 4 * found.inked_height;
  const bool has_lines =
      found.inked_height >= 4
          ? tally.horizontal.has_long_run && tally.horizontal.run_chars > 0.4f * tally.horizontal.single_chars
          : found.inked_width > 10;
  return is_flat && has_lines && tally.vertical.texts == 0 && wide > 5.95f * narrow;
}

Lines FindLines(const Group& group, const Projection& found) {
  const DirectionTally& tally = group.tally;
  // Works on copies: `found` keeps the unmerged bands, which ByShape and IsFilledGrid still need.
  Lines lines{found.columns, found.rows};

  const bool is_narrow_and_horizontal =
      found.inked_width < 7 && Exceeds(tally.HorizontalVotes(), 0.8f, tally);
  // The thinner limit lets fewer neighbours pass as similar lines, so MergeSimilarBands closes
  // more gaps. That tempers a lead in gaps that may come from blanks within the text.
  const int column_thickness = HasFarMoreGaps(lines.columns, lines.rows) || is_narrow_and_horizontal
                                   ? kThinLineThickness
                                   : kLineThickness;
  MergeSimilarBands(group.picture, lines.columns, std::min(column_thickness, found.inked_height), kColumns,
                    found.inked_height, BandPairs::kDistinct);
  if (Exceeds(tally.HorizontalVotes(), 0.52f, tally) ||
      (lines.columns.Count() == 2 && AreLabelsBesideText(tally, found, lines.columns))) {
    // With one column band left there is no column gap, so ByNumberOfLines can no longer choose
    // vertical.
    MergeFrom(lines.columns, 0);
  }

  // The marks go by the index of a band, so they must be made after the merging above.
  const std::vector<BandMarks> marks = MarkBandsWithText(lines.columns, group.cores);
  lines.a_column_has_cjk = std::ranges::any_of(marks, &BandMarks::has_cjk);
  if (!lines.a_column_has_cjk && !tally.any_western_sideways && tally.mongolian == 0) {
    // Upright text of other scripts stands in no vertical line.
    const auto upright = std::ranges::find(marks, false, &BandMarks::all_sideways);
    // If the first mark with upright text is at 2, one gap stays open; if it is at 0 or 1, none
    // does.
    if (upright != marks.end()) MergeFrom(lines.columns, std::max<int>(upright - marks.begin() - 1, 0));
  }

  // Compares with the columns as they are after merging, whereas the column limit above was set
  // against unmerged rows. Swapping the two steps would change both limits.
  const int row_thickness = HasFarMoreGaps(lines.rows, lines.columns) ? kThinLineThickness : kLineThickness;
  MergeSimilarBands(group.picture, lines.rows, std::min(row_thickness, found.inked_width), kRows,
                    found.inked_width, BandPairs::kDistinct);
  return lines;
}

// ---- As many lines one way as the other: the shape decides

Verdict ByThicknessOfRows(const Group& group, const Projection& found) {
  const int width = found.columns.TotalLength(), height = found.rows.TotalLength();
  int dense_rows = 0, thickest = 0;
  // Sums up the longest dense stretch of each row band. Faint lines at the edge of a band thus do
  // not make it look thicker.
  for (const CJXQDFLR_IntRange band : found.rows) {
    const int dense = LongestDenseBand(group.picture, band, kRows);
    dense_rows += dense;
    thickest = std::max(thickest, dense);
  }
  const DirectionTally& tally = group.tally;
  // Mostly vertical fonts with sideways Western text among them win if the dense rows outnumber
  // the inked columns.
  if (tally.texts > 0 && 2 * tally.VerticalVotes() > tally.texts && tally.any_western_sideways &&
      width < dense_rows)
    return kVertical;
  // In a picture with more than three inked columns, a third of the rows being dense is enough: 4
  // of 12. In a narrower one, no row band may be three pixels thick.
  if (width > kLineThickness ? dense_rows > 0.33f * height : thickest < kShortestVerticalLine)
    return kHorizontal;
  // With 8 inked rows, three gaps are enough, which is close to a gap after every other row.
  if (found.rows.GapCount() >= 0.5f * height - 1) return kHorizontal;
  return std::nullopt;
}

// For a narrow column with gaps in it: short horizontal lines, or one vertical line with blanks?
bool IsStackOfShortLines(const Group& group, const Projection& found) {
  const int width = group.picture.width(), height = found.rows.TotalLength();
  // A column two pixels wide counts as a stack up to 8 inked rows. Above that the gaps, the cells
  // or the pairing of its columns must show it, and purely vertical fonts rule it out.
  if (width == 3 || 4 * width >= height) return true;
  return !group.tally.AllVertical() && (found.rows.GapCount() >= 0.33f * height || IsColumnOfCells(group) ||
                                        ColumnsArePaired(group.picture));
}

// For a picture that is two or three pixels wide.
Verdict OfNarrowGroup(const Group& group, const Projection& found) {
  const DirectionTally& tally = group.tally;
  const bool has_gutter = std::ranges::any_of(
      Gaps(tally.x_extents), [&](const RangeGap& gap) { return 4 * gap.Width() > tally.MeanFontSize(); });
  if (has_gutter && group.picture.height() > 3 * group.picture.width()) {
    // A turned parenthesis belongs to vertical text, an ordinary one to horizontal text. Turned
    // ones are asked about first, so they win in a group that has both.
    if (IsMostlyMongolian(tally) || tally.any_turned_parenthesis) return kVertical;
    return tally.any_parenthesis ? kHorizontal : OfTallGroup(tally);
  }
  if (found.columns.GapCount() > 0 || tally.any_western_sideways) return OfTallGroup(tally);
  // No gap between columns is left at this point, so three inked columns are one solid block.
  if (found.inked_width == 3 || ReadCharacters(group).any_right_to_left) return kHorizontal;
  if (found.rows.GapCount() > 0 && IsStackOfShortLines(group, found)) return kHorizontal;
  return std::nullopt;
}

// For a picture that is four pixels wide.
bool HasManyRowGaps(const Projection& found) {
  const int width = found.columns.TotalLength(), height = found.rows.TotalLength();
  const int row_gaps = found.rows.GapCount(), column_gaps = found.columns.GapCount();
  if (row_gaps >= std::max(1.0f, 0.5f * height - 2) && row_gaps > 3 * column_gaps) return true;
  // A long line may show fewer gaps: 40 inked rows at a width of 4 need 10 here, where the test
  // above asks for 18.
  return height >= 10 * width && column_gaps == 0 && row_gaps >= std::max(7.0f, 0.25f * height);
}

WritingDirection ByProportions(const Group& group, const Projection& found, const Lines& lines) {
  const int width = found.columns.TotalLength(), height = found.rows.TotalLength();
  // Comes before the test for CJK, so tall sideways Western text can be vertical without any CJK
  // column.
  if (height > 1.8f * width && group.tally.any_western_sideways) return OfTallGroup(group.tally);
  if (!lines.a_column_has_cjk || height < 2 * width) return kHorizontal;
  if (group.picture.width() == 4 && HasManyRowGaps(found)) return kHorizontal;
  // The height is at least twice the width by now, so this catches a solid block of 2 by 4. One of
  // 2 by 5 goes by its height.
  const bool is_small_block =
      width == 2 && height <= 4 && found.columns.GapCount() + found.rows.GapCount() == 0;
  return is_small_block ? kHorizontal : OfTallGroup(group.tally);
}

WritingDirection ByShape(const Group& group, const Projection& found, const Lines& lines) {
  const DirectionTally& tally = group.tally;
  // Without a single vertical vote, a quarter of the texts settles it, provided that there are at
  // least two votes.
  if (tally.texts > 0 && tally.VerticalVotes() == 0) {
    if (Exceeds(tally.mongolian, 0.25f, tally)) return kVertical;
    if (Exceeds(tally.HorizontalVotes(), 0.25f, tally)) return kHorizontal;
  }
  Verdict verdict = ByThicknessOfRows(group, found);
  // Decide has dealt with a width of 1, so two or three pixels are left.
  if (!verdict && group.picture.width() <= 3) verdict = OfNarrowGroup(group, found);
  return verdict ? *verdict : ByProportions(group, found, lines);
}

// ---- More lines one way than the other

// Whether similar bands add up to more than a third of the picture.
bool HasLargeBlock(const KeyBitmap& picture, Bands bands, Axis axis, int breadth) {
  // `bands` is a copy, so the merging does not reach the projection of the caller.
  MergeSimilarBands(picture, bands, std::min(kLineThickness, breadth), axis, breadth, BandPairs::kSimilar);
  return bands.ExtremeLength(Extreme::kLargest) > Across(picture.Bounds(), axis).Length() / 3;
}

// A few scattered cells of which most are filled.
bool IsFilledGrid(const KeyBitmap& picture, const Projection& found) {
  constexpr int kMaxColumns = 7, kMaxRows = 8;
  constexpr float kSparse = 0.4f;
  const int columns = found.columns.Count(), rows = found.rows.Count();
  if (columns < 2 || rows < 2 || columns > kMaxColumns || rows > kMaxRows) return false;
  if (HasLargeBlock(picture, found.columns, kColumns, found.inked_height) ||
      HasLargeBlock(picture, found.rows, kRows, found.inked_width))
    return false;

  const auto is_sparse = [&](CJXQDFLR_IntRange row) {
    const auto is_empty = [&](CJXQDFLR_IntRange column) {
      return !picture.Any<IsPaintedPixel>(PixelRect::FromRanges(Axis::X, column, row));
    };
    // In a grid of 4 by 4, a row is sparse from two empty cells on (2 >= 1.6), and at most one row
    // may be sparse.
    return std::ranges::count_if(found.columns, is_empty) >= kSparse * columns;
  };
  return std::ranges::count_if(found.rows, is_sparse) < kSparse * rows;
}

WritingDirection ByNumberOfLines(const Group& group, const Projection& found, const Lines& lines) {
  const int column_gaps = lines.columns.GapCount(), row_gaps = lines.rows.GapCount();
  const bool is_turned_text = group.tally.all_quarter_turned && group.tally.texts > 0;
  // Text that has been turned as a whole shows its lines as columns, so more column gaps prove
  // nothing there.
  if (column_gaps > row_gaps && !is_turned_text) return kVertical;
  const bool has_few_gaps = column_gaps < group.picture.width() / 3 && row_gaps < group.picture.height() / 3;
  // Equal numbers of bands went to ByShape, so rows have more gaps here or the text is turned. A
  // filled grid with many gaps reads neither way and gives kNone.
  return !has_few_gaps && IsFilledGrid(group.picture, found) ? WritingDirection::kNone : kHorizontal;
}

// Goes from cheap evidence to costly: fonts, then the size of the picture, then its bands. The
// group is taken by value because the picture is put into it. A width of 1 must be handled before
// the low height, as Mongolian in one or two pixels is still vertical.
WritingDirection Decide(Group group) {
  if (group.cores.empty()) return WritingDirection::kUndetermined;
  if (const Verdict verdict = ByFontsAndScripts(group)) return *verdict;

  const TrimmedBitmap painted = PaintTextCoresToBitmap(group.cores);
  if (!painted) return WritingDirection::kUndetermined;
  group.picture = *painted.bitmap;
  if (group.picture.width() == 1) return OfSingleColumn(group);
  if (group.picture.height() < kShortestVerticalLine) return kHorizontal;
  if (IsLargeVerticalTitle(group)) return kVertical;

  const Projection found = Project(group);
  const Lines lines = FindLines(group, found);
  return lines.columns.Count() == lines.rows.Count() ? ByShape(group, found, lines)
                                                     : ByNumberOfLines(group, found, lines);
}

GroupAnalysis Analyse(ElementSpan elements, const std::optional<ElementRectRotation>& rotation) {
  const DirectionTally tally(elements, rotation);
  // Without texts and graphics there is no mean size to build a grid from, so the default analysis
  // is returned.
  if (tally.texts + tally.graphics == 0) return {};
  const CJXQDFLR_PixelGrid grid{tally.area, tally.MeanFontSize()};
  const std::vector<PlacedCore> cores = PlaceTextCores(grid, elements, rotation);
  // The group refers to `tally`, `rotation` and `cores`, which live until Decide has returned.
  return {Decide({elements, rotation, tally, cores}), grid};
}

// One generator after the other asks about the same section.
struct LastGroup {
  struct Answer {
    ElementList elements;
    GroupAnalysis analysis;
  };
  // Holds one answer: asking about other elements replaces it.
  UntilEdited<Answer> answer;
};

// Whether there is anything that vertical lines are made of.
bool MayRunDown(ElementSpan elements) {
  return std::ranges::any_of(elements, [](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) return HasPathOrImageParts(*element);
    return text->IsVertical() ||
           text->HasChar([](char32_t c) { return base::IsCjk(c) || IsMongolianChar(c); });
  });
}

}  // namespace

GroupAnalysis AnalyseElementsToBitmap(ElementSpan elements,
                                      const std::optional<ElementRectRotation>& rotation) {
  // An empty group has no element to give a context. A rotation is not kept with the answer, so a
  // rotated analysis must neither be stored nor be served from there.
  if (elements.empty() || rotation) return Analyse(elements, rotation);
  CJXQDFLR_RecognizeContext& context = elements.front()->GetRecognizeContext();
  LastGroup::Answer& last = context.PerJob<LastGroup>().answer.Current(context);
  // Compares the elements one by one in order, so the same group in another order is analysed
  // again.
  if (!std::ranges::equal(last.elements, elements)) {
    // The elements are copied into a list, as the span points to storage of the caller.
    last = {ElementList(elements.begin(), elements.end()), Analyse(elements, {})};
  }
  return last.analysis;
}

bool RunsDown(ElementSpan elements) {
  // The quick look at the characters comes first and spares groups without CJK, Mongolian,
  // vertical text or graphics the whole analysis.
  return MayRunDown(elements) &&
         DetectGroupWritingDirection(elements) == WritingDirection::kVerticalRightToLeft;
}

}  // namespace layout
