/*
 * Finds the header or footer that a page shares with an earlier one and moves its elements into a
 * decoration of their own. Text and graphics are matched separately, each with a verdict and an
 * edge, and FindBoundary weighs the two into one edge. The elements on its outer side are selected
 * and must then pass several checks. The tree is changed only after the last of these, so a
 * refusal leaves the page as it was. A second entry point goes by long rules alone, and compares
 * them with all the records in the history instead of one.
 */
#include "layout/processors/cross_page/band_match.h"

#include <set>
#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/header_footer/band_lines.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/processors/cross_page/band_graphics_match.h"
#include "layout/processors/cross_page/band_text_match.h"
#include "layout/processors/cross_page/page_tree.h"

namespace layout {
namespace {

using Line = JXQDFLR_CrossPageText;
using GraphicsKind = BandGraphicsMatch::Kind;
using TextVerdict = BandTextMatch::Verdict;

bool IsLongHorizontalRule(const CJXQDFLR_Rect& box, const PageFrame& page) {
  const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
  return box.IsRuleLike() && diagonal.IsHorizontalLine() && diagonal.Length() >= 0.5f * page.page_box.Width();
}

// ---- Where the header or footer ends

// Large text at the top of a page is its title, unless the earlier page had the same there. Slides in a row
// may share a title.
bool StartsWithTitle(const std::vector<Line>& lines, const PageFrame& page,
                     const JXQDFLR_CrossPageRecord& record, const BodyRows& body) {
  constexpr float kTiny = 5;             // points
  constexpr float kSlideTitle = 0.035f;  // of the page's height
  const std::vector<std::vector<Line>> rows = GroupLinesIntoRows(lines);
  if (rows.empty()) return false;
  const std::vector<Line>& top = rows.back();
  const auto is_repeated = [&](const Line& line) {
    return RepeatsRecordedLine(line, record.header.lines, page.PageIndex() - record.page_index);
  };
  // A repeated top row excuses only pages that are not landscape; on landscape pages the sizes are
  // still tested.
  if (!page.IsLandscape() && std::ranges::all_of(top, is_repeated)) return false;
  const float page_height = page.page_box.Height();
  float largest = -1, smallest = -1;
  int large = 0;
  for (const Line& line : top) {
    // Sizes up to 5 points are ignored. If the row has no others, largest stays -1 and the test of
    // the difference below cannot succeed.
    if (line.size > kTiny) largest = std::max(largest, line.size);
    const bool is_of_slide =
        page.IsLandscape() && line.size > kSlideTitle * page_height && body.IsLarger(line);
    // The 6 percent matter on low pages: at a height of 300 they are 18 points, less than 23. On
    // landscape pages 3.5 percent are enough if the line is also larger than the body's.
    large += line.size > 23 || line.size > 0.06f * page_height || is_of_slide;
  }
  for (const Line& line : lines) {
    if (line.size > kTiny) smallest = smallest < 0 ? line.size : std::min(smallest, line.size);
  }
  // A large line beside three or more smaller ones is not taken for a title by this test.
  if (large > 0 && static_cast<int>(top.size()) - large < 3) return true;
  // Compares the top row with all the lines: 18 over 12 is enough, 17 over 12 is not.
  if (largest - smallest > 5.9f) return true;
  const CJXQDFLR_Rect& box = lines.front().box;
  // A lone line must be larger than 14, be centred to within its own size and lie below nine
  // tenths of the page's height, which is 720 of 800.
  return lines.size() == 1 && smallest > 14 &&
         std::fabs(box.Horizontal().Center() - page.page_box.Horizontal().Center()) < smallest &&
         box.Vertical().Center() < 0.9f * page_height;
}

// The free space on the inner side of the candidates at that height. NaN when there is nothing beyond it.
float GapBesideBoundary(const ElementList& candidates, float y, PageBand band) {
  const CJXQDFLR_RangeList rows = ProjectElementsToRangeList(candidates, 3, Axis::Y);
  const int row = rows.FindContainingRange(CJXQDFLR_FloatRange::At(y));
  // A gap has the index of the row under it, and the inner side of a header is below.
  return row < 0 ? kNaN : rows.FloatGapAt(band.IsHeader() ? row - 1 : row).Length();
}

// A title, perhaps with the page's number beside it, that stands apart from the body: not the head of a
// table.
bool IsOneTitle(const std::vector<Line>& lines, CJXQDFLR_FloatRange heights, const BodyRows& body) {
  std::vector<Line> row;
  std::ranges::copy_if(lines, std::back_inserter(row),
                       [&](const Line& line) { return heights.ContainsValue(line.box.Vertical().Center()); });
  const auto is_title = [](const Line& line) { return !ParsePageNumber(line.text); };
  // Page numbers are not counted, so a title with a number beside it passes, while two titles do
  // not.
  return !row.empty() && std::ranges::count_if(row, is_title) <= 1 && body.StandsApart(BoxOfLines(row));
}

struct BoundaryFacts {
  const PageFrame& page;
  PageBand band;
  const ElementList& candidates;
  BandTextMatch text;
  BandGraphicsMatch graphics;
  const std::vector<Line>& lines;
  const BodyRows& body;
  CJXQDFLR_Rect recorded_box;
};

// Repeated text and repeated graphics may each tell where a band ends:
//
//   Annual report                 2021    <- text
//   ----------------------------------    <- graphics
//   Chapter 3: what became of the harbour
//
// NaN when neither does.
float FindBoundary(const BoundaryFacts& facts) {
  const auto& [page, band, candidates, text, graphics, lines, body, recorded_box] = facts;
  const bool has_text = text.verdict == TextVerdict::kRepeat;
  const bool is_undecided = text.verdict == TextVerdict::kUndecided;
  const bool is_refused = text.verdict == TextVerdict::kNoRepeat;
  // Without graphics, only text that repeats can set the edge.
  if (!graphics.HasMatched()) return has_text ? text.boundary : kNaN;

  // Other words than on the earlier page, but with the same graphics: "Chapter 3" over the rule of "Chapter
  // 2".
  if (is_undecided && (!band.IsHeader() || graphics.kind != GraphicsKind::kPlain)) return graphics.boundary;
  // A footer may rest on its graphics even if its text is refused, but not if they form a tall
  // band.
  if (!band.IsHeader() && is_refused && graphics.kind != GraphicsKind::kTallBand) return graphics.boundary;
  // In a header, graphics outweigh such text only where they lie wholly above it or form a long
  // rule.
  if (band.IsHeader() && (is_undecided || is_refused) && !lines.empty() &&
      (graphics.boundary > BoxOfLines(lines).top || graphics.kind == GraphicsKind::kLongRule)) {
    return graphics.boundary;
  }
  // A verdict of body text ends here too, so graphics cannot bring such text in.
  if (!has_text) return kNaN;

  // Both repeat. A long rule that text passes is none of the band's, unless that text is but a title.
  const float half_line = text.smallest_size / 2;
  // With a smallest size of 10, text that goes down to 744 passes a header's rule at 750, as 750
  // is above 744 + 5.
  const bool is_far = band.IsHeader() ? graphics.boundary > text.boundary + half_line
                                      : text.boundary > graphics.boundary + half_line;
  if (is_far && graphics.kind == GraphicsKind::kLongRule) {
    const auto [low, high] = std::minmax(text.boundary, graphics.boundary);
    return text.repeats_wholly && IsOneTitle(lines, {low, high}, body) ? text.boundary : kNaN;
  }
  // The earlier page had its inner edge at the same height, which settles it without regard to the
  // text's edge.
  if (std::fabs(band.Inner(recorded_box) - graphics.boundary) < 1) return graphics.boundary;
  // A graphic far from the text is something else, such as the frame of a picture below.
  const float distance = std::fabs(text.boundary - graphics.boundary);
  // At a size of 10, a distance below 12 is near. Further apart, say 25, more than 62.5 of free
  // space has to follow the graphic. A missing gap is NaN and fails.
  const bool both_belong = distance < 1.2f * text.smallest_size || graphics.kind == GraphicsKind::kTallBand ||
                           GapBesideBoundary(candidates, graphics.boundary, band) > 2.5f * distance;
  if (!both_belong) return text.boundary;
  // Takes the edge nearer to the body, so that both text and graphics are held.
  return band.IsFurtherIn(text.boundary, graphics.boundary) ? text.boundary : graphics.boundary;
}

// ---- What lies beyond that boundary

bool IsColoredPageGround(const CJXQDFLR_ContentElement& element, const PageFrame& page, PageBand band) {
  const CJXQDFLR_Rect box = BoxOf(element);
  // A path as wide as the page and thicker than a rule is a ground. For a footer it is left out in
  // any case, for a header only if it has a colour.
  return element.IsPath() && std::fabs(box.Width() - page.page_box.Width()) < 1 && !box.IsRuleLike() &&
         (!band.IsHeader() || GetElementColor(element));
}

ElementList SelectBand(const PageFrame& page, PageBand band, const ElementList& candidates,
                       CJXQDFLR_FloatRange heights) {
  ElementList selection;
  std::set<int> indices;
  std::unordered_set<const CJXQDFLR_ContentElement*> selected;
  for (CJXQDFLR_ContentElement* element : candidates) {
    if ((element->IsAnnotation() && !IsLinkOrMarkupAnnotElement(*element)) ||
        !FloatRangesOverlapByRatio(heights, BoxOf(*element).Vertical(), 0.85f) ||
        IsColoredPageGround(*element, page, band) || (element->IsText() && !IsUprightText(*element))) {
      continue;
    }
    indices.insert(element->GetPageObjectIndex());
    selected.insert(element);
    selection.push_back(element);
  }
  if (indices.empty()) return selection;

  // What was painted among them belongs to them.
  constexpr int kFirstPainted = 50;
  const int first = *indices.begin(), last = *indices.rbegin();
  for (CJXQDFLR_ContentElement* element : candidates) {
    const int index = element->GetPageObjectIndex();
    // With selected indices 3, 5 and 9, everything from 3 to 8 is among them. If the last index is
    // 50 or more, only other parts of the selected objects are.
    const bool is_among = last < kFirstPainted ? first <= index && index < last : indices.contains(index);
    // Shapes taller than 10 are not drawn in this way, and the set keeps an element from being
    // added twice.
    if (is_among && (element->IsText() || BoxOf(*element).Height() <= 10) &&
        selected.insert(element).second) {
      selection.push_back(element);
    }
  }
  return selection;
}

// An ornament in the corner of the page rises beside the last lines of the text. What stands on a banner is
// the banner's.
void DropTextBesideOrnament(ElementList& selection, PageBand band, const std::vector<Line>& lines,
                            float text_boundary) {
  const auto is_beside = [&](const Line& line) {
    // Even the outer edge of the line has to lie further in than the boundary, so a line across it
    // is not beside.
    return band.IsFurtherIn(band.Outer(line.box), text_boundary) &&
           std::ranges::none_of(selection, [&](const CJXQDFLR_ContentElement* element) {
             return !element->IsText() && BoxOf(*element).Contains(line.box);
           });
  };
  // Gathered first, as is_beside reads the selection that erase_if rearranges.
  std::vector<CJXQDFLR_Rect> beside;
  for (const Line& line : lines) {
    if (is_beside(line)) beside.push_back(line.box);
  }
  std::erase_if(selection, [&](const CJXQDFLR_ContentElement* element) {
    return element->IsText() && std::ranges::any_of(beside, [&](const CJXQDFLR_Rect& line) {
             return line.Contains(BoxOf(*element));
           });
  });
}

// ---- Whether that is a header or a footer

// Its long rules must span its text, and lie between it and the body, unless the text tells by itself.
bool CheckBandRuleLayout(const ElementList& selection, PageBand band, bool repeats_text) {
  CJXQDFLR_Rect text, rules;
  for (const CJXQDFLR_ContentElement* element : selection) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText()) text.Union(box);
    if ((element->IsPath() || element->IsImage()) && box.IsRuleLike() && box.Width() > 180) rules.Union(box);
  }
  if (text.IsInvalid() || rules.IsInvalid()) return true;
  // Rules at one height have to span 60 percent of the text, so 300 for a text of 500. Rules at
  // several heights may spread over an eightieth of their width, so 6.25 for 500.
  if (rules.IsRuleLike() ? 0.6f * text.Width() > rules.Width() : rules.Height() * 80 > rules.Width())
    return false;
  if (repeats_text) return true;
  // A header's rules may lie at most 3 above the top of its text, a footer's at most 1 below the
  // bottom of its text.
  return band.IsHeader() ? !(rules.bottom - text.top > 3) : !(text.bottom - rules.top > 1);
}

bool IsRuleGrid(const ElementList& selection) {
  // An empty selection counts as a grid, so a long rule whose edge selects nothing is refused
  // unless the text repeats.
  if (selection.empty()) return true;
  ElementList horizontal, vertical;
  for (CJXQDFLR_ContentElement* element : selection) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!element->IsPath() || box.IsInvalid() || !box.IsRuleLike()) continue;
    const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
    if (!diagonal.IsHorizontalLine() && !diagonal.IsVerticalLine() && box.LongSide() < 5.25f) continue;
    (box.Width() > box.Height() && box.Width() > 50 ? horizontal : vertical).push_back(element);
  }
  // Three gaps each way take at least four uprights and four level rules that stand apart.
  return ProjectElementsToRangeList(vertical, 3, Axis::X).GapCount() >= 3 &&
         ProjectElementsToRangeList(horizontal, 3, Axis::Y).GapCount() >= 3;
}

bool IsOnlyRule(const ElementList& selection) {
  return selection.size() == 1 && selection[0]->IsPath() && BoxOf(*selection[0]).IsRuleLike();
}

// A page of one line has no head, whatever the last page said.
bool IsAllContent(const ElementList& selection, const PageFrame& page) {
  return selection.size() == CollectPageContentElements(page.root, SetAside::kLeftOut).size();
}

// Part of a grid or a table.
bool HasSidesBelow(const CJXQDFLR_ContentElement& rule, const PageFrame& page) {
  constexpr float kLeastHeight = 5;  // points
  // Grown by 1, so that sides which only just reach the rule count. They must then go more than 6
  // below the rule itself.
  const CJXQDFLR_Rect box = BoxOf(rule).Inflated(1, 1);
  return std::ranges::any_of(
      CollectPageContentElements(page.root, SetAside::kLeftOut), [&](const auto* element) {
        const CJXQDFLR_Rect other = BoxOf(*element);
        return element->IsPath() && other.IsRuleLike() && other.Height() > other.Width() &&
               other.Meets(box) && box.bottom - other.bottom > kLeastHeight;
      });
}

// ---- Moving it

// On landscape pages, text painted long after the header is only part of it if it is as large.
void DropLatePainted(ElementList& selection, float smallest_size) {
  constexpr int kLongAfter = 80, kLate = 100;
  std::set<int> indices;
  for (const CJXQDFLR_ContentElement* element : selection) indices.insert(element->GetPageObjectIndex());
  std::optional<int> previous, cut;
  for (const int index : indices) {
    // With indices 5 and 120 there are 114 others between them, so the cut falls at 119. Only the
    // first such gap counts.
    if (previous && index - (*previous + 1) > kLongAfter && index > kLate) {
      cut = index - 1;
      break;
    }
    previous = index;
  }
  if (!cut) return;
  std::erase_if(selection, [&](const CJXQDFLR_ContentElement* element) {
    if (element->GetPageObjectIndex() <= *cut) return false;
    const std::optional<float> size = GetElementFontSize(*element);
    // With a smallest size of 10, text of 9.8 goes and text of 10 stays. What has no font size
    // stays too, unless the smallest size is unknown; then everything after the cut goes.
    return std::isnan(smallest_size) || (size && !(*size > smallest_size - 0.1f));
  });
}

void MarkBandElements(const PageFrame& page, const ElementList& selection, Decoration kind,
                      int repeated_page) {
  if (selection.empty()) return;
  const std::unordered_set<const CJXQDFLR_ContentElement*> moved(selection.begin(), selection.end());
  StructureList owners;
  for (const CJXQDFLR_ContentElement* element : selection) {
    if (std::ranges::find(owners, element->GetOwner()) == owners.end()) owners.push_back(element->GetOwner());
  }
  for (CJXQDFLR_StructureElement* owner : owners) {
    // The elements leave their owners before the new leaf takes them, so that none hangs in the
    // tree twice.
    ElementList kept = TakeContentElements(*owner);
    std::erase_if(kept, [&](const auto* element) { return moved.contains(element); });
    StoreChildren(*owner, std::move(kept));
  }

  CJXQDFLR_StructureElement& band = NewLeaf(page.context, StructureType::kDecoration, selection);
  band.SetAttr(attr::kDecoration, kind);
  band.SetAttr(attr::kRepeatPage, repeated_page);
  band.SetAttr(attr::kLRMode, LRMode::kDetected);

  StructureList children;
  // A root that holds its elements directly gets what is left of them wrapped in a group, so that
  // the band can stand beside it as a child.
  if (!page.root.IsLeaf()) {
    children.assign(MainChildren(page.root).begin(), MainChildren(page.root).end());
  } else if (ElementList content = TakeContentElements(page.root); !content.empty()) {
    children.push_back(&NewLeaf(page.context, StructureType::kGroup, std::move(content)));
  }
  // Artifacts in the first place keep it. A header comes right after them or first, a footer last.
  const bool after_first = !children.empty() && children[0]->Is(StructureType::kArtifacts);
  children.insert(kind == Decoration::kHeader ? children.begin() + after_first : children.end(), &band);
  page.root.GetContents().SetStructureChildren(std::move(children), ContentsKind::kComposed);
  TidyPage(page.root);
}

}  // namespace

void MatchBandWithRecord(const PageFrame& page, PageBand band, const ElementList& candidates,
                         const JXQDFLR_CrossPageRecord& record) {
  constexpr float kOtherSize = 100;  // points
  const RepeatedContent& recorded = band.Of(record);
  const CJXQDFLR_Rect recorded_box = UnionOfItemRects(recorded.items);
  // Only an earlier page of nearly the same size can be the model. The sizes are tested in the
  // negative, so that NaN refuses as well.
  if (record.page_index >= page.PageIndex() || !recorded_box.HasArea() ||
      !(std::fabs(record.page_box.Width() - page.page_box.Width()) < kOtherSize) ||
      !(std::fabs(record.page_box.Height() - page.page_box.Height()) < kOtherSize)) {
    return;
  }

  const std::vector<Line> lines = MakeBandLines(GroupBandElementsIntoLines(candidates), BandLineText::kWhole);
  const BodyRows body(page, band);
  BandTextMatch text = MatchBandText(page, band, lines, record, body);
  const BandGraphicsMatch graphics = MatchBandGraphics(page, band, candidates, recorded);
  const bool is_refused = text.verdict == TextVerdict::kNoRepeat || text.verdict == TextVerdict::kBodyText;
  // With refused text, a header needs a long rule or a tall band to go on.
  if (band.IsHeader() && is_refused && graphics.kind == GraphicsKind::kPlain) return;
  // Has to come after the test above and before FindBoundary. On a landscape page this verdict
  // rules out any boundary; on others the graphics may still set one.
  if (band.IsHeader() && !lines.empty() && StartsWithTitle(lines, page, record, body))
    text.verdict = page.IsLandscape() ? TextVerdict::kBodyText : TextVerdict::kNoRepeat;

  const float boundary = FindBoundary({page, band, candidates, text, graphics, lines, body, recorded_box});
  if (std::isnan(boundary)) return;
  // A header reaches from its boundary up to the top of its strip, a footer from 0 up to its
  // boundary.
  CJXQDFLR_FloatRange heights = band.IsHeader() ? CJXQDFLR_FloatRange{boundary, page.header_band.top}
                                                : CJXQDFLR_FloatRange{0, boundary};
  // If the record was recognised, the header reaches down at least as far as it did there.
  if (band.IsHeader() && recorded.is_recognised) heights.lo = std::min(heights.lo, recorded_box.bottom);

  ElementList selection = SelectBand(page, band, candidates, heights);
  if (text.verdict == TextVerdict::kRepeat && graphics.kind == GraphicsKind::kTallBand)
    DropTextBesideOrnament(selection, band, lines, text.boundary);
  // One recorded rule cannot account for more than ten elements.
  const bool repeats_lone_rule =
      recorded.items.size() == 1 && selection.size() > 10 && recorded_box.IsRuleLike();
  // Text that repeats outweighs the look of a grid.
  const bool is_grid = text.verdict != TextVerdict::kRepeat && graphics.boundary > 0 &&
                       graphics.kind == GraphicsKind::kLongRule && IsRuleGrid(selection);
  // A rule repeats with whatever stands above it. A heading there is the page's own.
  const bool has_heading =
      band.IsHeader() && std::ranges::any_of(lines, [&](const Line& line) {
        return heights.ContainsValue(line.box.Vertical().Center()) && body.StandsOut(line) &&
               !RepeatsRecordedLine(line, recorded.lines, page.PageIndex() - record.page_index);
      });
  const bool has_caption = band.IsHeader() && !TopLineIsNotTableCaption(selection, page.context.edition());
  if (has_heading || has_caption || (band.IsHeader() && IsAllContent(selection, page))) return;
  if (IsOnlyRule(selection) || repeats_lone_rule ||
      !CheckBandRuleLayout(selection, band, text.verdict == TextVerdict::kRepeat) || is_grid) {
    return;
  }
  if (page.IsLandscape()) DropLatePainted(selection, text.smallest_size);
  MarkBandElements(page, selection, band.kind, record.page_index);
  NoteDecision(page.context,
               band.IsHeader() ? "a header that the last pages had" : "a footer that the last pages had");
}

void MatchRecurringHeaderRule(const PageFrame& page, const ElementList& candidates) {
  ElementList rules;
  std::ranges::copy_if(candidates, std::back_inserter(rules), [&](const auto* element) {
    return element->IsPath() && IsLongHorizontalRule(BoxOf(*element), page);
  });
  const std::deque<JXQDFLR_CrossPageRecord>& records = page.history.records;
  ElementList recurring;
  for (CJXQDFLR_ContentElement* rule : rules) {
    const CJXQDFLR_Rect box = BoxOf(*rule);
    // A recorded rule is the same one if it differs by less than 5 in width and less than 3 in
    // height on the page.
    const auto has_rule = [&](const JXQDFLR_CrossPageRecord& record) {
      return std::ranges::any_of(record.header.items, [&](const JXQDFLR_CrossPageBox& item) {
        const CJXQDFLR_Rect other = item.box.NullIfZero();
        return item.kind == ElementKind::kPath && IsLongHorizontalRule(other, page) &&
               std::fabs(other.Width() - box.Width()) < 5 &&
               std::fabs(other.Vertical().Center() - box.Vertical().Center()) < 3;
      });
    };
    const auto missing = static_cast<size_t>(records.size() - std::ranges::count_if(records, has_rule));
    // The rule must be in all the records. If it is the page's only long rule, it may be missing
    // from one, so two of three are enough.
    if (missing == 0 || (missing == 1 && rules.size() == 1)) recurring.push_back(rule);
  }
  if (recurring.empty()) return;
  // The last page had its title below the rule: this one's is sought there too.
  const float lowest_rule = BoxOf(recurring).bottom;
  if (std::ranges::any_of(records.front().header.items, [&](const JXQDFLR_CrossPageBox& item) {
        return item.kind == ElementKind::kText && item.box.top < lowest_rule;
      })) {
    return;
  }

  // Rules with words between them belong to a table, whose head stands there.
  float cut = BoxOf(recurring).top;
  // Goes down to the lowest top of the rules, so that words between them are found as well as
  // words above. With rules at 780 and 760, text whose top is at 770 refuses.
  for (const CJXQDFLR_ContentElement* rule : recurring) cut = std::min(cut, BoxOf(*rule).top);
  const bool has_content_above = std::ranges::any_of(candidates, [&](const CJXQDFLR_ContentElement* element) {
    return std::ranges::find(recurring, element) == recurring.end() && BoxOf(*element).top > cut;
  });
  if (has_content_above ||
      std::ranges::any_of(recurring, [&](const auto* rule) { return HasSidesBelow(*rule, page); })) {
    return;
  }
  // The page of the first record is stored as the one that is repeated.
  MarkBandElements(page, recurring, Decoration::kHeader, records.front().page_index);
  NoteDecision(page.context, "a rule at the top that the last pages had");
}

}  // namespace layout
