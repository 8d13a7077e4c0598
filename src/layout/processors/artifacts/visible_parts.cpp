/*
 * Sorts a block's elements into those a reader can see and those to be set aside, one element at a
 * time. The constructor reads the whole content first, for the typical text size and for the
 * elements that are clipped by text. Add then asks about the place, next about annotations and
 * paths, and the first verdict that is not undecided settles the matter. What is still undecided
 * is cut at its clip if it is text, and judged by its ink. Paths and texts may be filed as several
 * pieces; all results gather in one store, which Take moves out at the end.
 */
#include "layout/processors/artifacts/visible_parts.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/element_splitting.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"

namespace layout {
namespace {

constexpr float kPageMargin = 0.1f;

// Maps and directories: thousands of texts in small print on a large page.
bool IsCrowded(ElementSpan content, const CJXQDFLR_Rect& page, float size) {
  constexpr size_t kMany = 8500;
  constexpr float kSmallPrint = 8.5f, kLeastSized = 0.65f, kShortSide = 650,
                  kLongSide = 1000;  // points; the second is a share
  // The cheap tests come first, so that font sizes are collected only for pages that pass them. Of
  // 10000 elements, at least 6500 sizes must be found.
  return content.size() >= kMany && size <= kSmallPrint && page.ShortSide() >= kShortSide &&
         page.LongSide() >= kLongSide &&
         CollectElementFontSizes(content).size() >= kLeastSized * content.size();
}

}  // namespace

VisiblePartFinder::VisiblePartFinder(CJXQDFLR_RecognizeContext& context, ElementSpan content,
                                     bool splits_paths)
    : context_(context),
      edition_(context.edition()),
      page_(context.GetPageRect()),
      size_(TypicalElementSize(content)),
      splits_paths_(splits_paths) {
  constexpr Editions kLeavesCrowdedPages = kLiteOnly;
  // Other editions skip the test altogether. The flag is only reported: Add judges elements in the
  // same way whether it is set or not, so the caller has to act on it.
  is_crowded_ = kLeavesCrowdedPages[edition_] && IsCrowded(content, page_, size_);
  for (CJXQDFLR_ContentElement* element : content) {
    const CJXQPDF_PageObject* object = element->GetPageObject();
    if (object && object->clip_path && !object->clip_path->text_groups.empty())
      painted_through_text_.push_back(element);
  }
}

// Text that only clips is seen by what is painted through it afterwards, such as a gradient.
bool VisiblePartFinder::IsPaintedThrough(const CJXQDFLR_TextElement& text) const {
  constexpr float kMostOfText = 0.5f;
  // With no element clipped by text there is nothing that could show through, and the render mode
  // need not be read.
  if (painted_through_text_.empty() || RenderModeOf(*text.link()) != pdf::TextRenderMode::Clip) return false;
  const CJXQDFLR_Rect box = BoxOf(text);
  // A higher page object index means painted later. A text box of 100 by 20 has an area of 2000,
  // so a single later element must cover more than 1000 of it; the shares of several are not added
  // up.
  return std::ranges::any_of(painted_through_text_, [&](const CJXQDFLR_ContentElement* element) {
    return element->GetPageObjectIndex() > text.GetPageObjectIndex() &&
           element->GetClippedBBox().Intersection(box).Area() > kMostOfText * box.Area();
  });
}

// The element's box, cut by its clip, by the forms around it and by the page.
CJXQDFLR_Rect VisiblePartFinder::ClippedBox(const CJXQDFLR_ContentElement& element) const {
  CJXQDFLR_Rect box = element.GetClippedBBox();
  if (element.IsInsideForm()) {
    // An empty rectangle from the forms counts as no clip at all. Cutting with it would leave
    // nothing of the box and set the element aside.
    const CJXQDFLR_Rect forms = element.GetEnclosingFormsClipRect();
    if (!forms.IsEmpty()) box.Intersect(forms);
  }
  if (!box.IsEmpty()) box.Intersect(page_);
  return box;
}

// Never answers that an element is visible, only that its place speaks against it or that others
// must decide.
VisiblePartFinder::Verdict VisiblePartFinder::JudgePlace(const CJXQDFLR_ContentElement& element) const {
  constexpr float kHugeSize = 1638;  // points
  const CJXQDFLR_Rect box = BoxOf(element);
  if (element.GetCharIntRange().Length() < 1 || box.IsEmpty() || !TouchesPage(page_, box)) {
    return Verdict::kAside;
  }
  // A box without area need not be empty: a thin rule has length and goes on. Images of that kind
  // go, and so do points in the outermost strip of the page. On a page 600 wide, a point at 0.05
  // lies outside the inner range from 0.1 to 599.9. If the page is too small to be shrunk, points
  // are not tested.
  if (!box.HasArea()) {
    const CJXQDFLR_Rect inner = page_.Inflated(-kPageMargin, -kPageMargin);
    const bool is_point = box.Width() < kEpsilon && box.Height() < kEpsilon;
    if (element.IsImage() || (is_point && !inner.IsInvalid() && !TouchesPage(inner, box))) {
      return Verdict::kAside;
    }
  }
  // A hidden link passes here, but still has to meet the tests of size and clip that follow.
  if (IsAnnotElementHidden(element) && !IsLinkAnnotElement(element)) return Verdict::kAside;
  if (GetElementFontSize(element).value_or(0) > kHugeSize) return Verdict::kAside;
  const CJXQDFLR_Rect clipped = ClippedBox(element);
  if (clipped.IsEmpty() || !TouchesPage(page_, clipped)) return Verdict::kAside;
  return Verdict::kUndecided;
}

// The verdict is final in every case, so Add files an annotation whole, neither split nor cut at
// its clip.
VisiblePartFinder::Verdict VisiblePartFinder::JudgeAnnotation(const CJXQDFLR_ContentElement& element) const {
  constexpr float kNarrow = 5 * kDefaultFontSize, kShareOfPage = 1.0f / 7;
  if (IsLinkOrMarkupAnnotElement(element)) {
    return IsLinkAnnotElement(element) || ElementLeavesVisibleInk(element) ? Verdict::kVisible
                                                                           : Verdict::kAside;
  }
  if (!ElementLeavesVisibleInk(element)) return Verdict::kAside;
  const CJXQDFLR_Rect box = BoxOf(element);
  // Large means wider than five default font sizes and taller than a seventh of the page, or the
  // same with the sides exchanged. On a page 840 high, the height must exceed 120.
  const bool is_large = (box.Width() > kNarrow && box.Height() > kShareOfPage * page_.Height()) ||
                        (box.Height() > kNarrow && box.Width() > kShareOfPage * page_.Width());
  return is_large && !IsAnnotElementVisible(element) ? Verdict::kAside : Verdict::kVisible;
}

VisiblePartFinder::Verdict VisiblePartFinder::JudgePath(const CJXQDFLR_PathElement& path) const {
  if (!path.IsStrokedPath() && !path.IsFilledPath()) return Verdict::kAside;
  // This skips the splitting, the test against the page and the test of ink that an undecided path
  // still has to pass.
  if (IsLinkOrMarkupAnnotElement(path) || IsPathWithParts(path)) return Verdict::kVisible;
  return path.GetSegmentRange().HasLength() || path.GetShapeRange().HasLength() ? Verdict::kUndecided
                                                                                : Verdict::kAside;
}

// False when the path is one thing.
bool VisiblePartFinder::AddPathPieces(CJXQDFLR_PathElement& path) {
  // The second way of splitting is tried only when the first finds nothing. Without pieces the
  // path is left unfiled and Add goes on judging it; with pieces everything is filed here, and Add
  // must not file the path again.
  ElementList pieces = SplitBrokenRule(path, size_);
  if (pieces.empty()) pieces = SplitSparsePath(path, size_);
  if (pieces.empty()) return false;

  const auto is_on_page = [&](const auto* piece) {
    const CJXQDFLR_Rect box = BoxOf(*piece);
    return !box.IsEmpty() && TouchesPage(page_, box);
  };
  // As many rules across as down are the sides of boxes, and stay together.
  const auto is_rule = [](const auto* piece) { return BoxOf(*piece).IsRuleLike(); };
  const size_t lying = std::ranges::count_if(
      pieces, [](const auto* piece) { return BoxOf(*piece).Width() > BoxOf(*piece).Height(); });
  // Two lying and two standing rules give 2 * 2 == 4, so if one of them is on the page all four
  // stay, even a side that is off the page or shows no ink. With three lying and one standing,
  // each piece is judged alone.
  const bool is_boxes = std::ranges::all_of(pieces, is_rule) && 2 * lying == pieces.size() &&
                        std::ranges::any_of(pieces, is_on_page);
  for (CJXQDFLR_ContentElement* piece : pieces) {
    const bool is_visible = is_boxes || (is_on_page(piece) && ElementLeavesVisibleInk(*piece));
    (is_visible ? found_.visible : found_.aside).push_back(piece);
  }
  return true;
}

bool VisiblePartFinder::ShowsOnlySliver(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& clipped) const {
  // Here only a slice flush with the top or bottom of the box counts. Of a text 12 high, a slice
  // of 3.9 along the top is a sliver, since the limit is 3.96; the same slice in the middle is
  // not.
  if (edition_ == Edition::Lite) {
    constexpr float kShare = 0.33f, kAtEdge = 0.01f;
    return clipped.Height() < kShare * box.Height() &&
           (FloatNearlyEqual(clipped.top, box.top, kAtEdge) ||
            FloatNearlyEqual(clipped.bottom, box.bottom, kAtEdge)) &&
           box.HasArea();
  }
  constexpr float kThin = 0.75f, kShare = 0.15f;
  const float seen = clipped.ShortSide(), whole = box.ShortSide();
  // Both limits must hold. A seen side of 0.7 is a sliver of a box whose short side is 12, as 0.15
  // * 12 is 1.8, but not of one of 4, where the limit is 0.6. Nothing seen at all is not a sliver.
  return seen > 0 && seen < kThin && whole > kThin && seen < kShare * whole;
}

// The characters that the clip hides go.
void VisiblePartFinder::CutAtClip(CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& clipped) {
  constexpr float kLeastShown = 0.5f;
  const std::optional<CJXQDFLR_IntRange> shown = text.FindCharRangeInRect(clipped, kLeastShown);
  // When no run of characters is found in the clip, the text stays whole and its ink decides.
  if (!shown || !shown->HasLength()) return;
  const CJXQDFLR_IntRange all = text.GetCharIntRange();
  // With characters 0 to 20 and 5 to 15 shown, 15 to 20 go first and then 0 to 5, and the text
  // itself keeps the middle. The range is read anew for the head because the first cut has
  // shortened the text.
  if (shown->end > all.begin && shown->end < all.end) SetAside(text.SplitOffTail(shown->end));
  if (shown->begin > all.begin && shown->begin < text.GetCharIntRange().end) {
    SetAside(text.SplitOffHead(shown->begin));
  }
}

void VisiblePartFinder::AddWords(CJXQDFLR_TextElement& text, bool is_sliver) {
  const SplitText words = SplitTextAtGaps(text);
  // Leaders are looked for only in a text that has no gaps to split it at. If neither way yields
  // pieces, the text is filed as it is.
  ElementList pieces = words.WasSplit() ? words.pieces : SplitTextAtLeaders(text);
  found_.aside.insert(found_.aside.end(), words.others.begin(), words.others.end());
  if (!words.WasSplit() && pieces.empty()) pieces.push_back(&text);
  ElementList& found = is_sliver ? found_.aside : found_.visible;
  found.insert(found.end(), pieces.begin(), pieces.end());
}

void VisiblePartFinder::Add(CJXQDFLR_ContentElement& element) {
  Verdict verdict = JudgePlace(element);
  CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (verdict == Verdict::kUndecided && element.IsAnnotation()) verdict = JudgeAnnotation(element);
  if (verdict == Verdict::kUndecided && path) {
    verdict = JudgePath(*path);
    if (verdict == Verdict::kUndecided && splits_paths_ && AddPathPieces(*path)) return;
    // The box of a path can touch the page while none of its parts does, as with a frame drawn
    // around the page.
    if (verdict == Verdict::kUndecided && !ElementHasPartInRect(*path, page_)) verdict = Verdict::kAside;
  }
  if (verdict != Verdict::kUndecided) {
    (verdict == Verdict::kVisible ? found_.visible : found_.aside).push_back(&element);
    return;
  }

  CJXQDFLR_TextElement* const text = AsTextElement(&element);
  bool is_sliver = false;
  if (text) {
    // Both boxes are taken before the cut, which changes the text and with it the share that the
    // clip leaves.
    const CJXQDFLR_Rect box = BoxOf(*text), clipped = ClippedBox(*text);
    is_sliver = ShowsOnlySliver(box, clipped);
    if (clipped.HasArea() && !clipped.Contains(box)) CutAtClip(*text, clipped);
  }
  // Ink is judged after the cut, on what is left of the text. A text that only clips gets a second
  // chance through what is painted in its shape.
  if (ElementLeavesVisibleInk(element) || (text && IsPaintedThrough(*text))) {
    text ? AddWords(*text, is_sliver) : found_.visible.push_back(&element);
    return;
  }
  // The text layer of a scan.
  const bool stays = text && edition_ == Edition::Lite && context_.options.lite_mode == LiteMode::kTextOnly &&
                     RenderModeOf(*text->link()) == pdf::TextRenderMode::Invisible;
  (stays ? found_.visible : found_.aside).push_back(&element);
}

SeenAndUnseen VisiblePartFinder::Take() { return std::move(found_); }

}  // namespace layout
