// How lines stand on their page: by their look, beside each other, and over text or tables.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/detected_headings/heading_rules.h"
#include "layout/processors/detected_headings/plain_line.h"

namespace layout::plain_headings {

// Over text of size 10, a line of 12.5 is much larger. A page without characters has the text size
// 0, and then every line passes.
bool IsMuchLarger(float size, float text_size) {
  constexpr float kMuchLarger = 1.25f;
  return size >= kMuchLarger * text_size;
}

// The tolerance is a twentieth of the first line's size: beside 10, a size of 10.4 looks alike and
// 10.6 does not. Swapping the arguments can change the answer close to the limit.
bool LookAlike(const HeadingCandidate& a, const HeadingCandidate& b) {
  constexpr float kSameSize = 0.05f;
  return a.looks_bold == b.looks_bold && std::fabs(a.size - b.size) < kSameSize * a.size;
}

// Both boxes are measured in the reading direction of the lower line. They must share some stretch
// along it, and the gap may be negative where boxes overlap: for a line of size 10 it lies between
// -10 and 10.
bool IsNextLine(const HeadingCandidate& above, const HeadingCandidate& line) {
  constexpr float kNextLine = 1;  // type sizes
  const CJXQDFLR_Rect box = BoxOf(*line.element), other = BoxOf(*above.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(other, box);
  return frame.Along(box).Intersects(frame.Along(other)) && gap > -line.size && gap < kNextLine * line.size;
}

bool AreClose(const HeadingCandidate& above, const HeadingCandidate& line) {
  return LookAlike(line, above) && IsNextLine(above, line);
}

bool IsCentred(const HeadingCandidate& line) { return line.alignment == HeadingAlignment::kCentred; }

// The starts of centred lines differ with their lengths, so they are not compared. Other lines
// must start less than one type size of b apart.
bool AreAligned(const HeadingCandidate& a, const HeadingCandidate& b) {
  return a.alignment == b.alignment && (IsCentred(a) || std::fabs(a.start - b.start) < b.size);
}

// Walks up and down from the line while each pair of neighbours goes on, so one break ends the
// title on that side. An internet address is looked for in the lower line of a pair, so the top
// line of a title may hold one.
TitleLines FindTitleLines(const PlainLine& place) {
  const auto go_on = [](const auto& above, const auto& line) {
    return AreClose(*above, *line) && AreAligned(*above, *line) && GoesOnIn(above->words, line->words) &&
           !HoldsInternetAddress(*line);
  };
  const HeadingCandidates& lines = place.page.candidates;
  // The line has to be among the candidates of its page, since first and last are read without a
  // check for the end.
  auto first = std::ranges::find(lines, &place.line, [](const auto& line) { return line.get(); });
  auto last = first;
  while (first != lines.begin() && go_on(*std::prev(first), *first)) --first;
  while (std::next(last) != lines.end() && go_on(*last, *std::next(last))) ++last;
  const auto below = std::next(last);
  return {first->get(), last->get(), below == lines.end() ? nullptr : below->get(),
          static_cast<int>(below - first)};
}

// A tab may follow the number.
bool HasWideGaps(const HeadingCandidate& line) {
  const auto has_gap = [&](const CJXQDFLR_StructureElement* part) {
    return !LineGapsWithinLimit(*part, line.size, line.alignment, line.LabelLength());
  };
  // A candidate is measured as one line or, if it is not a line itself, child by child; one wide
  // gap is enough.
  return line.element->Is(StructureType::kLine) ? has_gap(line.element)
                                                : std::ranges::any_of(Children(*line.element), has_gap);
}

// The band is the extent of the line across its reading direction. The line itself is left out by
// its address, since it would always overlap its own band.
bool IsAloneOnItsBand(const HeadingCandidate& line, const HeadingCandidates& candidates) {
  const ReadingFrame frame(line.element->GetOrientation());
  const CJXQDFLR_FloatRange band = frame.Across(BoxOf(*line.element));
  return std::ranges::none_of(candidates, [&](const auto& other) {
    return other.get() != &line && LookAlike(*other, line) &&
           RangesOverlap(band, frame.Across(BoxOf(*other->element)));
  });
}

bool IsOfParagraph(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* owner = element.GetOwner();
  return element.Is(StructureType::kParagraph) || (owner && owner->Is(StructureType::kParagraph));
}

// The tests go from sure signs to weaker ones. More than 4 lines, or a place in a list item,
// decide at once; then comes the end of the block, and last the width of several lines that are
// not centred, which at size 10 must be over 200.
bool IsBodyText(const HeadingCandidate& line, const HeadingCandidates& candidates) {
  constexpr int kFewLines = 4;
  constexpr float kLongLine = 20;  // type sizes
  constexpr int kSentence = 20;
  constexpr CharSet kSentenceEnds = U".:?!\u3002\uFF1A";
  const CJXQDFLR_StructureElement* block = line.element->GetOwner();
  if (line.line_count > kFewLines || (block && block->Is(StructureType::kListItem))) return true;
  const HeadingCandidate* last = &line;
  // A single line is judged by how its block ends. The last child may not be a candidate; then the
  // test for a sentence end is skipped.
  if (line.element->Is(StructureType::kLine) && block) last = candidates.Find(Children(*block).back());
  // A short line that is its own last line may end with a colon or a stop, as "Summary:" does.
  // From 21 characters on, such an end makes it running text.
  if (last && (last != &line || line.text.GetLength() > kSentence) && kSentenceEnds(last->text.back()))
    return true;
  const ReadingFrame frame(line.element->GetOrientation());
  return line.line_count > 1 && line.alignment != HeadingAlignment::kCentred &&
         frame.Along(BoxOf(*line.element)).Length() > kLongLine * line.size;
}

namespace {

// The label of a drawing stands anywhere over the text below it.
bool IsAlignedOver(CJXQDFLR_FloatRange line, CJXQDFLR_FloatRange text, float size) {
  // Over text from 0 to 300 in size 10, a line may start anywhere before 120. One from 250 to 290
  // starts too late, but passes because its end is within 20 of the text's end. Starting left of
  // the text also passes, as long as the two overlap.
  constexpr float kNear = 2, kIndent = 0.4f;  // type sizes, and of the text's length
  return line.Intersects(text) && (line.lo - text.lo < std::max(kIndent * text.Length(), kNear * size) ||
                                   std::fabs(line.Center() - text.Center()) < kNear * size ||
                                   std::fabs(line.hi - text.hi) < kNear * size);
}

}  // namespace

// Allows three times the gap of IsNextLine, and the two need not look alike. The limits follow the
// size of the upper line.
bool IsCloselyOver(const HeadingCandidate& line, const HeadingCandidate& next) {
  constexpr float kFarBelow = 3;  // type sizes
  const CJXQDFLR_Rect box = BoxOf(*line.element), below = BoxOf(*next.element);
  const ReadingFrame frame(line.element->GetOrientation());
  const float gap = frame.GapAcross(box, below);
  return IsAlignedOver(frame.Along(box), frame.Along(below), line.size) && gap > -line.size &&
         gap < kFarBelow * line.size;
}

TablesBelow FindTablesBelow(const PlainLine& place) {
  const HeadingCandidate& line = place.line;
  constexpr float kClose = 3;  // type sizes
  constexpr float kAsLarge = 0.95f;
  const CJXQDFLR_Rect box = BoxOf(*line.element);
  const ReadingFrame frame(line.element->GetOrientation());
  TablesBelow below;
  for (const CJXQDFLR_StructureElement* table : CollectDescendants(place.page.root, StructureType::kTable)) {
    const CJXQDFLR_FloatRange along = frame.Along(BoxOf(*table));
    const float gap = frame.GapAcross(box, BoxOf(*table));
    // Skips tables that are above the line, touch it or stand beside its stretch. What remains
    // counts for has_any at any distance.
    if (gap <= 0 || !frame.Along(box).Intersects(along)) continue;
    below.has_any = true;
    // A table of size 10 needs a line larger than 9.5. A table without a mean size does not rule
    // the line out. If several tables qualify, the last one visited is kept.
    if (gap < kClose * line.size && IsAlignedOver(frame.Along(box), along, line.size) &&
        line.size > kAsLarge * MeanFontSize(*table).value_or(0)) {
      below.close = table;
    }
  }
  return below;
}

// The words of a title in larger type may stand there by chance.
bool HeadsColumns(const HeadingCandidate& line, const CJXQDFLR_StructureElement& row) {
  constexpr float kBetweenColumns = 0.6f, kSameStart = 0.2f;  // type sizes
  constexpr float kMuchLarger = 1.4f;
  constexpr int kFewestColumns = 3;
  // If the row has no mean size, the line is compared with itself and passes.
  if (line.size > kMuchLarger * MeanFontSize(row).value_or(line.size)) return false;
  const ReadingFrame frame(line.element->GetOrientation());
  const ElementList words = GetContentElementsDeep(*line.element);
  CJXQDFLR_RangeList texts;
  for (const CJXQDFLR_ContentElement* text : GetContentElementsDeep(row))
    texts.InsertRange(frame.Along(BoxOf(*text)));
  // Each wide gap opens one more column, so two gaps make the three that are needed. The first
  // column has no gap before it, and no word is looked for at its start.
  int columns = 1;
  for (const RangeGap& gap : Gaps(texts)) {
    // At size 10, gaps below 6 are taken as blanks within a column. After a wider gap, some word
    // must start less than 2 from where the text goes on, or the line is no head of columns.
    if (gap.Width() < kBetweenColumns * line.size) continue;
    if (std::ranges::none_of(words, [&](const CJXQDFLR_ContentElement* word) {
          return std::fabs(frame.Along(BoxOf(*word)).lo - gap.after.lo) < kSameStart * line.size;
        })) {
      return false;
    }
    ++columns;
  }
  return columns >= kFewestColumns;
}

}  // namespace layout::plain_headings
