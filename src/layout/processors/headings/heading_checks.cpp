// Checks whether a line that may be the title of the document stands out as one.

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/headings/heading_score.h"

namespace layout {
namespace {

// Lives for one check only, as it refers to the page without owning it. The index must be that of
// an existing block.
struct HeadingCandidate {
  const HeadingPage& page;
  const int index;
  const float line_size;  // of the page

  const HeadingBlock& block() const { return page.blocks[index]; }
  float size() const { return block().text.mean_size; }
};

bool StandsFreely(const HeadingCandidate& title) {
  using enum StructureType;
  // The whole chain of ancestors is searched, so a paragraph nested deeper inside a cell or frame
  // is refused as well.
  return title.block().IsTextBlock() && !FindAncestorIf(*title.block().element, [](const auto& element) {
           return element.Is(kTableCell) || element.Is(kTableHeaderCell) || element.Is(kFrame);
         });
}

int CountTitleLines(const HeadingCandidate& title) {
  return static_cast<int>(CollectDescendants(*title.block().element, StructureType::kLine).size());
}

bool IsShort(const HeadingCandidate& title) {
  constexpr int kMaxLines = 4;
  return CountTitleLines(title) <= kMaxLines;
}

// ---- Larger than the text, or else set apart in another way

bool IsIndentedAndCentred(const HeadingCandidate& title) {
  // With text from 50 to 550 and lines of 12 points, both margins must exceed 18 points and the
  // centres may differ by about 12. A line from 250 to 350 passes.
  constexpr float kLeastIndent = 1.5f;  // in lines of the page
  if (!title.page.sections_box.HasArea()) return false;
  const CJXQDFLR_FloatRange line = title.block().box.Horizontal(),
                            text = title.page.sections_box.Horizontal();
  return line.lo - text.lo > kLeastIndent * title.line_size &&
         text.hi - line.hi > kLeastIndent * title.line_size &&
         FloatNearlyEqual(line.Center(), text.Center(), title.line_size);
}

// "Please hand in your key at the desk." is a short paragraph, on whatever page it stands.
bool EndsLikeSentence(const CJXQDFLR_StructureElement& block) {
  CJXQ_WideString text = TextOfLines(block);
  text.TrimRight();
  // A text that ends with a colon does not count as a sentence. Trailing space is trimmed first,
  // as it would hide the last character.
  return !text.empty() && IsSentenceEndChar(text.back()) && !IsBasicColonChar(text.back());
}

bool IsOnSparsePage(const HeadingCandidate& title) {
  // On a page 800 points high, the sections must cover less than 320 points of the height.
  constexpr float kSparse = 0.4f;
  constexpr int kMaxLines = 3;
  const int lines = CountTitleLines(title);
  return title.page.page_box.HasArea() &&
         title.page.SectionsProjection().TotalLength() < kSparse * title.page.page_box.Height() &&
         lines >= 1 && lines <= kMaxLines && !EndsLikeSentence(*title.block().element);
}

// With a mean of 10 on the page, a size above 10.5 is enough by itself. Above 9.5 the block must
// also be bold or centred. A smaller one passes only on a sparse page.
bool StandsOutBySize(const HeadingCandidate& title) {
  constexpr float kDifference = 0.5f;
  const float size = title.size();
  return size > title.line_size + kDifference ||
         (title.line_size < size + kDifference && (title.block().IsBold() || IsIndentedAndCentred(title))) ||
         IsOnSparsePage(title);
}

// ---- Its neighbours

bool NeighbourAllowsHeading(const HeadingCandidate& title, const HeadingBlock& neighbour) {
  constexpr float kClearlyLarger = 1, kFarAway = 1.5f, kSamePlace = 0.2f;
  constexpr float kIndent = 3;  // of a centred title, against flush text
  const HeadingBlock& block = title.block();
  const float larger_by = title.size() - neighbour.text.mean_size;
  if (title.page.IsIgnored(neighbour) || larger_by > kClearlyLarger) return true;
  // The intersection of two separate ranges has a negative length, so its negation is the gap
  // between them. With lines of 10 points, a neighbour more than 15 points away has no say.
  if (-block.box.Vertical().Intersection(neighbour.box.Vertical()).Length() > kFarAway * title.line_size) {
    return true;
  }
  const bool is_large = title.size() - title.line_size > kClearlyLarger;
  const bool is_alike = std::fabs(larger_by) < kClearlyLarger;
  const CJXQDFLR_FloatRange line = block.box.Horizontal(), other = neighbour.box.Horizontal();
  // Two blocks of like size, both well above the text, tolerate each other if their left edges or
  // centres agree: within 4 points at size 20.
  const float near = kSamePlace * title.size();
  if (is_alike && is_large &&
      (FloatNearlyEqual(line.lo, other.lo, near) || FloatNearlyEqual(line.Center(), other.Center(), near))) {
    return true;
  }
  // Neighbours smaller by more than a point have passed above. One that is not alike here is thus
  // larger, or smaller by exactly a point, and stands too close.
  if (!is_alike) return false;
  const bool is_bold = block.IsBold();
  if (is_bold && is_large) return true;
  // If just one of the two is bold, that one wins. With equal weight, only another writing
  // direction or a deep indent can still set the title apart.
  if (is_bold != neighbour.IsBold()) return is_bold;
  return block.direction != neighbour.direction ||
         (IsIndentedAndCentred(title) && line.lo - other.lo > kIndent * title.size());
}

bool NeighboursAllowHeading(const HeadingCandidate& title) {
  const auto allows = [&](int index) {
    // The first and the last block lack a neighbour on one side, and a missing one does not
    // object. Neighbours are those in reading order.
    return index < 0 || index >= std::ssize(title.page.blocks) ||
           NeighbourAllowsHeading(title, title.page.blocks[index]);
  };
  return allows(title.index - 1) && allows(title.index + 1);
}

// The first paragraph, on a page whose mean size is lowered by a listing or by notes.
bool IsParagraphLikeOthers(const HeadingCandidate& title) {
  constexpr float kSameSize = 0.5f;  // points
  return EndsLikeSentence(*title.block().element) &&
         std::ranges::any_of(title.page.blocks, [&](const HeadingBlock& other) {
           // Comparing addresses is enough to skip the block itself, since both references point
           // into the same vector.
           return &other != &title.block() && other.IsTextBlock() && !title.page.IsIgnored(other) &&
                  other.IsBold() == title.block().IsBold() &&
                  FloatNearlyEqual(other.text.mean_size, title.size(), kSameSize) &&
                  EndsLikeSentence(*other.element);
         });
}

// In any language. "pLaTeX 2 for beginners" is no plate.
bool IsFigureCaption(const HeadingCandidate& title) {
  CJXQ_WideString text = TextOfLines(*title.block().element);
  // Must be read before the text is put in lower case, after which the first letter would tell
  // nothing.
  const bool begins_small = !text.empty() && GetCharClass(text.front()) == base::CharClass::LowerLetter;
  LowerCaseWithoutSpaces(text);
  return StartsWithFigureCaption(text) ||
         (!begins_small && IsNumberedCaption(text) && !StartsWithTableCaption(text));
}

// No text of the same size beside it, across the whole page, and little of any size.
bool IsAloneOnItsBand(const HeadingCandidate& title) {
  constexpr float kSameSize = 0.5f;    // points
  constexpr float kMostBeside = 0.3f;  // of its own length
  const HeadingBlock& block = title.block();
  // Boxes are turned by the block's own direction here, not by that of the page, so the stored
  // boxes can't be used.
  const ReadingFrame frame(block.element->GetOrientation());
  const CJXQDFLR_Rect box = frame.Turn(BoxOf(*block.element));
  const CJXQDFLR_Rect page = frame.Turn(title.page.context.GetPageRect());
  const CJXQDFLR_Rect band{page.left, page.right, box.bottom, box.top};
  CJXQDFLR_RangeList beside;
  for (const HeadingBlock& other : title.page.blocks) {
    if (&other == &block || other.direction != block.direction || title.page.IsIgnored(other)) continue;
    const CJXQDFLR_Rect other_box = frame.Turn(BoxOf(*other.element));
    if (!other_box.Intersects(band)) continue;
    // Anything that reaches into the band above or below the title's own extent is refused, and so
    // is text beside it that is not at least half a point smaller. Smaller text may take up 60
    // points beside a title 200 points wide.
    if (other_box.Horizontal().Intersects(box.Horizontal()) ||
        title.size() - other.text.mean_size < kSameSize) {
      return false;
    }
    beside.InsertRange(other_box.Horizontal());
  }
  return beside.TotalLength() <= kMostBeside * box.Width();
}

// On a poster all text is large; on a page with a few small words none of them is a title.
bool IsLargeEnoughForPage(const HeadingCandidate& title) {
  constexpr float kLinesOnPage = 50;
  if (title.page.sections.size() != 1) return true;
  const float length = static_cast<float>(TextOfLines(*title.block().element).size());
  // Short texts must be larger: one character gives a factor of 1.75, four give 1, five or more
  // give 0.75.
  const float factor = 1 + std::max(1 - 0.25f * length, -0.25f);
  const float least = factor * std::min(title.page.page_box.ShortSide() / kLinesOnPage, kDefaultFontSize);
  // The bound is held against the mean line size of the page first, and then against the longer
  // side of the title's own box.
  if (least > title.line_size) return false;
  return least <= BoxOf(GetContentElementsDeep(*title.block().element), Measure::kFontClipped).LongSide();
}

// All of these must hold. Two are negated in a lambda because their functions return true for a
// block that is no title.
constexpr Rule<bool(const HeadingCandidate&)> kConditions[] = {
    {"the title stands outside tables", StandsFreely},
    {"the title has few lines", IsShort},
    {"the title is larger than the text", StandsOutBySize},
    {"the title is no paragraph like others",
     [](const auto& title) { return !IsParagraphLikeOthers(title); }},
    {"the title is no caption of a figure", [](const auto& title) { return !IsFigureCaption(title); }},
    {"the title stands out from its neighbours", NeighboursAllowHeading},
    {"the title stands alone on its band", IsAloneOnItsBand},
    {"the title is large enough for the page", IsLargeEnoughForPage},
};

}  // namespace

// Sections count by their number of measured lines: three lines of 10 and one of 20 give 50 / 4 =
// 12.5. The result is 0 if no line could be measured.
float MeanLineSize(const HeadingPage& page) {
  float sum = 0;
  int count = 0;
  for (const CJXQDFLR_StructureElement* section : page.sections) {
    const CJXQDFLR_DocHeadingTextMetrics& text = page.MetricsOf(*section);
    sum += text.mean_size * static_cast<float>(text.line_count);
    count += text.line_count;
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

bool VerifyHeadingCandidate(const HeadingPage& page, int index, float line_size) {
  NoteSubject(page.context, *page.blocks[index].element);
  return AllOf(page.context, kConditions, HeadingCandidate{page, index, line_size});
}

}  // namespace layout
