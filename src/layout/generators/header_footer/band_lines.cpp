#include "layout/generators/header_footer/band_lines.h"

#include "layout/basics/range_places.h"
#include "layout/basics/turns.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/font_size.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/document_memory.h"
#include "layout/framework/fonts/font_utils.h"
#include "layout/framework/verdicts.h"

namespace layout {
namespace {

// More lines than any header has. Comparing each with each would take too long.
constexpr size_t kMaxMergedLines = 2000;

// How far the second of two boxes on one line lies behind the first.
class BandLineDirection {
 public:
  explicit BandLineDirection(const CJXQDFLR_ContentElement& first)
      : orientation_(first.GetOwner() ? first.GetOwner()->GetOrientation().WithDefaults()
                                      : BlockOrientation()) {}

  float Gap(const CJXQDFLR_Rect& from, const CJXQDFLR_Rect& to) const {
    return (to.Edge(orientation_.MapEdge(kLineStart)) - from.Edge(orientation_.MapEdge(kLineEnd))) *
           orientation_.Sign(kLineStart);
  }

 private:
  BlockOrientation orientation_;
};

bool IsSmallGraphic(const CJXQDFLR_ContentElement& element) {
  if (HasPathOrImageParts(element)) return true;
  const CJXQDFLR_Rect box = BoxOf(element);
  return box.IsRuleLike() ? box.Width() < 25 && box.Height() < 2 : box.Width() < 20 && box.Height() < 20;
}

bool StandInOneRow(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return a.Vertical().Intersects(b.Vertical()) ||
         (a.Horizontal().Intersects(b.Horizontal()) &&
          std::fabs(a.Vertical().Center() - b.Vertical().Center()) < 5);
}

int WeightOf(const CJXQDFLR_ContentElement& element) {
  constexpr int kBold = 700;
  const CJXQPDF_TextObject* text = GetTextObjectOfElement(*element.link());
  if (!text) return 0;
  CJXQDFLR_FontUtils& fonts = element.GetFontUtils();
  const int weight = fonts.GetFontWeight(*text);
  const bool is_bold = weight < kBold && (fonts.IsBoldFont(*text, StyleBy::kName) ||
                                          fonts.IsBoldFont(*text, StyleBy::kFontData));
  return is_bold ? kBold : weight;
}

CJXQ_WideString TextWithParts(const CJXQDFLR_ContentElement& element) {
  if (!HasPathOrImageParts(element)) return element.GetText();
  CJXQ_WideString text;
  for (int index = 0; index < element.GetPartCount(); ++index) text += element.GetPart(index)->text;
  return text;
}

JXQDFLR_CrossPageText MakeBandLine(const ElementList& group, BandLineText text) {
  JXQDFLR_CrossPageText line;
  int weights = 0;
  for (const CJXQDFLR_ContentElement* element : group) {
    line.box.Union(BoxOf(*element));
    line.size = std::max(line.size, GetElementFontSize(*element).value_or(0));
    line.text += TextWithParts(*element);
    if (element->IsText()) weights += WeightOf(*element);
  }
  line.weight = weights / static_cast<int>(group.size());
  if (text == BandLineText::kWithoutPunctuation) {
    std::erase_if(line.text, [](char16_t c) { return IsDotLeaderChar(c) || IsPunctuation(c); });
  }
  return line;
}

bool AreOneBandLine(const JXQDFLR_CrossPageText& line, const JXQDFLR_CrossPageText& other) {
  if (!(std::fabs(line.box.Vertical().Center() - other.box.Vertical().Center()) < 3)) return false;
  const CJXQ_FloatRect box = line.box.ToFloatRect(), next = other.box.ToFloatRect();
  return box.HorizontalGapWithinRatio(next, other.text.size() == 1 ? 2.5f : 1.4f) &&
         box.VerticalOverlapAtLeast(next, 0.85f) && line.box.Intersection(other.box).Area() < 150;
}

}  // namespace

CJXQDFLR_RangeList ProjectElementsToRangeList(ElementSpan elements, float gap, Axis axis) {
  CJXQDFLR_RangeList covered = ProjectBoxes(elements, axis);
  covered.MergeCloserThan(gap);
  return covered;
}

CJXQDFLR_RangeList ProjectLinesToRangeList(const std::vector<JXQDFLR_CrossPageText>& lines, float gap,
                                           Axis axis) {
  CJXQDFLR_RangeList covered;
  for (const JXQDFLR_CrossPageText& line : lines) covered.InsertRange(Along(line.box.NullIfZero(), axis));
  covered.MergeCloserThan(gap);
  return covered;
}

ElementGroups GroupGraphicsIntoRuns(ElementSpan elements) {
  ElementList graphics;
  std::ranges::copy_if(elements, std::back_inserter(graphics),
                       [](const auto* element) { return !element->IsText() && IsSmallGraphic(*element); });
  if (graphics.empty()) return {};

  const BandLineDirection direction(*graphics.front());
  const CJXQDFLR_RangeList rows = ProjectElementsToRangeList(graphics, 1, Axis::Y);
  std::vector<ElementList> members(rows.Count());
  for (CJXQDFLR_ContentElement* graphic : graphics) {
    const int row = IndexOfRangeHolding(rows, BoxOf(*graphic).Vertical());
    if (row >= 0) members[row].push_back(graphic);
  }
  ElementGroups runs;
  for (ElementList& row : members) {
    std::ranges::stable_sort(row, {}, [](const auto* element) { return BoxOf(*element).left; });
    const ElementGroups parts = SplitWhere(row, [&](const auto* previous, const auto* next) {
      return direction.Gap(BoxOf(*previous), BoxOf(*next)) > 10;
    });
    runs.insert(runs.end(), parts.begin(), parts.end());
  }
  return runs;
}

ElementGroups GroupTextIntoLines(ElementSpan elements) {
  ElementList texts;
  std::ranges::copy_if(elements, std::back_inserter(texts),
                       [](const auto* element) { return element->IsText(); });
  if (texts.empty()) return {};

  const BandLineDirection direction(*texts.front());
  ElementGroups lines;
  for (const ElementList& run : GroupElementsByExactIndexRuns(texts)) {
    const ElementGroups parts = SplitWhere(run, [&](const auto* previous, const auto* next) {
      const CJXQDFLR_Rect before = BoxOf(*previous), box = BoxOf(*next);
      return !StandInOneRow(before, box) || std::fabs(direction.Gap(before, box)) > 15;
    });
    lines.insert(lines.end(), parts.begin(), parts.end());
  }
  return lines;
}

bool IsUprightText(const CJXQDFLR_ContentElement& element) {
  const int angle = MatrixQuarterTurnAngle(element.GetMatrix());
  return std::min(angle, 360 - angle) <= 5;
}

ElementGroups GroupBandElementsIntoLines(ElementSpan elements) {
  ElementGroups groups = GroupGraphicsIntoRuns(elements);
  ElementList upright;
  std::ranges::copy_if(elements, std::back_inserter(upright),
                       [](const auto* element) { return element->IsText() && IsUprightText(*element); });
  const ElementGroups lines = GroupTextIntoLines(upright);
  groups.insert(groups.end(), lines.begin(), lines.end());
  return groups;
}

std::vector<JXQDFLR_CrossPageText> MakeBandLines(const ElementGroups& groups, BandLineText text) {
  std::vector<JXQDFLR_CrossPageText> lines;
  for (const ElementList& group : groups) lines.push_back(MakeBandLine(group, text));
  MergeBandTextLines(lines);
  return lines;
}

void MergeBandTextLines(std::vector<JXQDFLR_CrossPageText>& lines) {
  if (lines.size() > kMaxMergedLines) return;
  for (size_t before = lines.size() + 1; lines.size() < before;) {
    before = lines.size();
    std::vector<JXQDFLR_CrossPageText> merged;
    std::vector<bool> is_merged(lines.size());
    for (size_t i = 0; i < lines.size(); ++i) {
      if (is_merged[i]) continue;
      JXQDFLR_CrossPageText& line = merged.emplace_back(std::move(lines[i]));
      for (size_t next = i + 1; next < lines.size(); ++next) {
        if (is_merged[next] || !AreOneBandLine(line, lines[next])) continue;
        line.Merge(lines[next]);
        is_merged[next] = true;
      }
    }
    lines = std::move(merged);
  }
}

std::vector<JXQDFLR_CrossPageBox> MakeBandItems(ElementSpan elements) {
  std::vector<JXQDFLR_CrossPageBox> items;
  for (const CJXQDFLR_ContentElement* element : elements)
    items.push_back({element->GetBBox(), element->GetKind()});
  return items;
}

void RecordGeneratedBand(ElementSpan elements, Decoration kind) {
  // A rule alone leaves open what stands below it, so the page's candidates stay recorded.
  if (std::ranges::all_of(elements, [](const auto* element) { return BoxOf(*element).IsRuleLike(); })) return;
  const CJXQDFLR_RecognizeContext& context = elements.front()->GetRecognizeContext();
  const DocumentMemory* memory = context.options.memory;
  if (!memory || !memory->history) return;
  JXQDFLR_CrossPageRecord* record = memory->history->FindPage(context.GetPageIndex());
  if (!record) return;
  RepeatedContent& band = kind == Decoration::kHeader ? record->header : record->footer;
  if (band.is_recognised) return;

  ElementGroups groups = GroupGraphicsIntoRuns(elements);
  const ElementGroups lines = GroupTextIntoLines(elements);
  groups.insert(groups.end(), lines.begin(), lines.end());
  band = {.is_recognised = true,
          .items = MakeBandItems(elements),
          .lines = MakeBandLines(groups, BandLineText::kWithoutPunctuation)};
}

}  // namespace layout
