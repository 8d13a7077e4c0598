// Watermarks that say so themselves, or that no reader could take for anything else. Those that only a close
// look at the whole page tells have a step of their own.

#include <unordered_map>

#include "layout/basics/turns.h"
#include "layout/elements/artifact_marks.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text_element.h"
#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/marked_artifacts.h"
#include "pdf/core/objects/object.h"

namespace layout {
namespace {

// Both ends count. Text that is level or upright, or nearly so, is not steep.
bool IsSteep(int slant) { return slant >= 15 && slant <= 75; }

// ---- Content of translucent forms that are placed at a slant

using FormOrder = std::unordered_map<const CJXQDFLR_PageObjectElement*, int>;

bool IsStampForm(const CJXQDFLR_PageObjectElement& link) {
  constexpr float kLeastAlpha = 7.65f, kMostAlpha = 191.25f;
  // The remainder drops whole quarter turns: 135 becomes 45 and is steep, 100 becomes 10 and is
  // not.
  if (!IsSteep(MatrixQuarterTurnAngle(link.GetMatrix()) % 90)) return false;
  const std::optional<int> alpha = GetPageObjectAlpha(link, Paint::kFill);
  // Alpha is a whole number here, so 8 to 191 pass: fainter forms and nearly solid ones are no
  // stamps, nor are forms whose alpha is not known.
  return alpha && *alpha >= kLeastAlpha && *alpha <= kMostAlpha;
}

// The outermost come first.
FormOrder FindStampForms(const CJXQDFLR_RecognizeContext& context) {
  std::vector<const CJXQDFLR_PageObjectElement*> forms;
  for (const LinkRef& link : context.form_links) {
    if (IsStampForm(*link)) forms.push_back(link.Get());
  }
  // The sort is stable, so forms of equal depth keep their order among the links.
  std::ranges::stable_sort(forms, {}, [](const auto* form) { return GetFormNestingDepth(*form); });
  FormOrder order;
  // The number of a form is the size of the map before it goes in. A form that is listed twice
  // keeps its first number, and the numbers stay without gaps, as they serve as indexes later.
  for (const auto* form : forms) order.emplace(form, static_cast<int>(order.size()));
  return order;
}

ElementGroups TakeStampForms(ElementList& content, const CJXQDFLR_RecognizeContext& context) {
  const FormOrder forms = FindStampForms(context);
  if (forms.empty()) return {};
  // One group for each form, so that a form's number is the index of its group.
  ElementGroups groups(forms.size());
  ElementList rest;
  for (CJXQDFLR_ContentElement* element : content) {
    int group = -1;
    // The walk goes up to the top without stopping, so the outermost stamp form wins. If form 0
    // holds form 1, an element in form 1 finds 1 and then 0, and joins group 0. Group 1 may stay
    // empty, which is why empty groups are erased below.
    for (const CJXQDFLR_PageObjectElement* link = element->link().Get(); link; link = link->GetParent()) {
      if (const auto found = forms.find(link); found != forms.end()) group = found->second;
    }
    (group >= 0 ? groups[group] : rest).push_back(element);
  }
  content = std::move(rest);
  std::erase_if(groups, [](const ElementList& group) { return group.empty(); });
  return groups;
}

// ---- Large text at a slant

bool IsStampText(const CJXQDFLR_TextElement& text) {
  constexpr float kLarge = 36, kHuge = 327.6f;  // points
  const pdf::TextRenderMode mode = RenderModeOf(*text.link());
  if (mode == pdf::TextRenderMode::Invisible) return false;
  const float size = GetScaledFontSize(*text.link());
  // Huge text passes at any slant, large text only at a steep one: size 40 passes at 45 degrees
  // but not when level, size 400 passes both ways. Written this way, the tests also refuse a size
  // that is not a number.
  if (!(size >= kLarge) || !(size >= kHuge || IsSteep(SlantOfText(text)))) return false;
  return mode == pdf::TextRenderMode::Stroke || text.LetsContentShowThrough();
}

// Texts at about the same slant make one stamp.
ElementGroups TakeStampTexts(ElementList& content) {
  constexpr int kSameSlant = 5;  // degrees
  ElementGroups groups;
  int slant = 0;
  const ElementList stamps = TakeElementsIf(content, [](const CJXQDFLR_ContentElement& element) {
    return element.IsText() && IsStampText(*AsTextElement(&element));
  });
  for (CJXQDFLR_ContentElement* stamp : stamps) {
    const int own = SlantOfText(*AsTextElement(stamp));
    // Each text is compared with the running mean of the latest group only. Slants of 45 and 47
    // give 46, and 50 still joins and moves it to 48; 43 is then 5 away and opens a new group.
    const bool is_new = groups.empty() || std::abs(own - slant) >= kSameSlant;
    if (is_new) groups.emplace_back();
    groups.back().push_back(stamp);
    slant = is_new ? own : (slant + own) / 2;
  }
  return groups;
}

ElementGroups CollectUnmarkedWatermarkGroups(ElementList& content, const CJXQDFLR_RecognizeContext& context) {
  // Forms go first and take their elements out of the content, so a large text inside such a form
  // is not taken a second time.
  ElementGroups groups = TakeStampForms(content, context);
  std::ranges::move(TakeStampTexts(content), std::back_inserter(groups));
  return groups;
}

// ---- Sparse drawings that are marked as a header or footer, but are none

// Whether two of the boxes stand side by side. Those of slanted letters reach over each other.
bool ShareLine(std::vector<CJXQDFLR_Rect> boxes) {
  std::erase_if(boxes, [](const CJXQDFLR_Rect& box) { return box.IsInvalid(); });
  const auto middle = [](const CJXQDFLR_Rect& box) { return box.Vertical().Center(); };
  std::ranges::sort(boxes, {}, middle);
  for (auto box = boxes.begin(); box != boxes.end(); ++box) {
    for (auto next = box + 1; next != boxes.end(); ++next) {
      // The boxes are sorted by their middles, so once one is too far down, all later ones are
      // too. For a box 20 high the search ends at a middle 10 or more away.
      if (!(middle(*next) - middle(*box) < 0.5f * box->Height())) break;
      if (CentresAcrossLinesClose(*box, *next, {}) && !box->Horizontal().Intersects(next->Horizontal()))
        return true;
    }
  }
  return false;
}

bool IsWatermarkGraphicGroups(ElementSpan elements) {
  constexpr int kLeastSegments = 10;
  constexpr float kCells = 30, kMostInk = 0.33f;
  const auto may_belong = [](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    // Paths of fewer than ten segments, such as plain rules and frames, rule the whole set out, as
    // does any text.
    return !element->IsText() && !(path && path->GetPartCounts().Segments() < kLeastSegments) &&
           element->LetsContentShowThrough();
  };
  // The elements must form a single run of indexes; other content in between speaks against one
  // drawing.
  if (elements.size() < 2 || CollectElementIndexRanges(elements).Count() != 1) return false;
  if (!std::ranges::all_of(elements, may_belong) || ShareLine(BoxesOf(elements))) return false;
  const CJXQDFLR_Rect box = BoxOf(elements);
  // The cells follow the size of the drawing: a long side of 300 gives cells of 10. If no share
  // can be computed, the drawing is not taken for a watermark.
  const std::optional<float> share = ComputeLayerColorProfile({box, box.LongSide() / kCells}, elements);
  return share && *share <= kMostInk;
}

bool IsMarkedAsFooter(const CJXQDFLR_ContentElement& element) {
  const CJXQPDF_Dictionary* properties = GetArtifactProperties(element.GetPageObject());
  return properties && properties->GetConstStringFor("Subtype") == "Footer";
}

}  // namespace

void RecognizeWatermark(CJXQDFLR_StructureElement& block, Partition& partition) {
  // A copy, because the steps below take elements out of it. Until the partition is filled at the
  // end, the block is unchanged, and an early return leaves it so.
  ElementList content(Content(block).begin(), Content(block).end());
  ElementGroups groups = CollectMarkedArtifactGroups(content, ArtifactMark::kWatermark);
  // Looks are consulted only when no element is marked as a watermark, and headers and footers
  // only when looks find nothing either.
  if (groups.empty()) groups = CollectUnmarkedWatermarkGroups(content, block.GetRecognizeContext());
  if (groups.empty()) {
    ElementList marked;
    for (const ElementList& group : CollectMarkedArtifactGroups(content, ArtifactMark::kHeaderOrFooter)) {
      marked.insert(marked.end(), group.begin(), group.end());
    }
    if (!IsWatermarkGraphicGroups(marked)) {
      // Word processors draw watermarks with the head of the page. Its foot has a number of its own.
      const ElementList footer =
          TakeElementsIf(marked, [](const auto& element) { return IsMarkedAsFooter(element); });
      // The second try is made without the footer, and only if there was one to take out, as the
      // same elements would fail again.
      if (footer.empty() || !IsWatermarkGraphicGroups(marked)) return;
      content.insert(content.end(), footer.begin(), footer.end());
      // The footer was added at the end, and the content must be in painting order again before
      // the block is divided.
      SortInPaintingOrder(content);
    }
    groups.push_back(std::move(marked));
  }
  for (ElementList& group : groups) partition.Add(GroupKind::kWatermark, std::move(group));
  partition.Divide(block, std::move(content));
}

}  // namespace layout
