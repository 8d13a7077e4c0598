// Decides which elements belong to the stamps and codes that were detected.

#include <algorithm>

#include "layout/elements/ink/argb_pixels.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/figures/marks.h"
#include "layout/processors/detection/figures/stamp_color.h"

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

// ---- Which box an element belongs to

bool Takes(const Box& box, const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& own, bool is_lite) {
  constexpr float kSameMiddle = 3;
  if (is_lite) {
    const bool is_wide = box.rect.Width() > 1.3f * box.rect.Height();
    const bool is_rule = own.Width() > box.rect.Width() && is_wide && own.Width() > 10 * own.Height();
    return !is_rule && box.rect.NearlyContains(own, kNearlyAll);
  }
  if (box.label != Box::kBarCode) return box.rect.NearlyContains(own, kNearlyAll);
  return box.rect.Contains(own) || (element.IsText() && box.rect.Meets(own) &&
                                    std::abs(box.rect.Center().x - own.Center().x) < kSameMiddle);
}

// ---- A stamp is red or blue; a code has one colour

struct Member {
  CJXQDFLR_ContentElement* element;
  StampColor color;
};

ColorVotes CountPixels(const CJXQDFLR_ContentElement& element, float scale, bool is_lite) {
  constexpr Argb kFaint = 10, kNearlyWhite = 250;
  constexpr float kPaper = 10;
  ColorVotes votes;
  const std::optional<ElementPicture> picture =
      RenderElementToBitmap(element, element.GetCharIntRange(), GetElementBox(element), scale);
  if (!picture) return votes;
  const ArgbPixels pixels(picture->bitmap);
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    if (pdf::AlphaOf(pixel) < kFaint) return;
    const bool is_paper =
        is_lite ? std::min({pdf::RedOf(pixel), pdf::GreenOf(pixel), pdf::BlueOf(pixel)}) > kNearlyWhite
                : ArgbColorDistance(pixel, (pixel & 0xFF000000) | 0xFFFFFF) < kPaper;
    if (!is_paper) ++votes.Of(ClassifyStampColor(pixel));
  });
  return votes;
}

// Keeps only members that show a colour of their own. Returns the colour of all together.
StampColor KeepColored(std::vector<Member>& members, const Box& box, bool is_lite, ElementList& refused) {
  const float side = box.rect.ShortSide(), scale = side < 100 ? 80 / side : 0.8f;
  ColorVotes all;
  std::erase_if(members, [&](Member& member) {
    const ColorVotes votes = CountPixels(*member.element, scale, is_lite);
    member.color = votes.ColorOfElement(is_lite);
    if (member.color == StampColor::kOther) {
      refused.push_back(member.element);
      return true;
    }
    all += votes;
    return false;
  });
  return all.ColorOfMark(is_lite);
}

// ---- Which members make a stamp or a code

size_t TextLength(const ElementList& elements) {
  size_t length = 0;
  for (const CJXQDFLR_ContentElement* element : elements)
    length += element->IsText() ? element->GetText().size() : 0;
  return length;
}

// Stamps that a program has put on the page are annotations or images; then what they cover is none of them.
bool IsStampItself(const CJXQDFLR_ContentElement& element) {
  if (element.IsImage()) return true;
  const std::string_view subtype = element.IsAnnotation() ? GetAnnotSubtypeString(element) : "";
  return subtype == "Stamp" || subtype == "Widget";
}

void KeepStamp(ElementList& members, ElementList& refused) {
  constexpr size_t kLongestText = 60;
  const size_t length = TextLength(members);
  if (std::ranges::any_of(members, [](const auto* element) { return IsStampItself(*element); })) {
    AppendElements(refused,
                   TakeElements(members, [](const auto& element) { return !IsStampItself(element); }));
  }
  if (length > kLongestText) AppendElements(refused, std::exchange(members, {}));
}

// Words and bare numbers beside a code are none of it.
void KeepCode(ElementList& members, int label, ElementList& refused) {
  bool has_han = false, has_digit = false, has_other = false;
  SortInPaintingOrder(members);
  AppendElements(refused, TakeElements(members, [&](const CJXQDFLR_ContentElement& element) {
                   if (!GetElementBox(element).HasArea()) return true;
                   const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
                   for (const char16_t c : text) {
                     const bool is_han = GetUnicodeScript(c) == base::Script::Han;
                     has_han |= is_han;
                     if (is_han || c == u'(' || c == u')' || c == u'（' || c == u'）') return true;
                     (c >= u'0' && c <= u'9' ? has_digit : has_other) = true;
                   }
                   has_other |= !element.IsText();
                   return false;
                 }));
  if ((has_digit && !has_other) || (has_han && label == Box::kQrCode)) {
    AppendElements(refused, std::exchange(members, {}));
  }
}

void KeepLite(std::vector<Member>& members, StampColor color, const Box& box, ElementList& refused) {
  constexpr size_t kShortestText = 3, kLongestText = 60;
  std::erase_if(members, [&](const Member& member) {
    if (member.color == color) return false;
    refused.push_back(member.element);
    return true;
  });
  ElementList elements;
  for (const Member& member : members) elements.push_back(member.element);
  const size_t length = TextLength(elements);
  if (box.label == Box::kStamp &&
      ((color == StampColor::kBlack && length < kShortestText) || length > kLongestText)) {
    AppendElements(refused, elements);
    members.clear();
  }
}

// By its shape; in the lite edition by how well it fills its box.
bool IsAccepted(const ElementList& members, const Box& box, CJXQDFLR_Rect han, bool is_lite) {
  constexpr float kLeastAspect = 0.4f;
  const CJXQDFLR_Rect around = BoxOf(members);
  if (is_lite) {
    if (box.label != Box::kBarCode) return SharedOfBoth(around, box.rect) > 0.8f;
    return SharedOfBoth(around, box.rect) > 0.66f && SharedOfBoth(han, box.rect) < 0.4f;
  }
  return box.label == Box::kBarCode ||
         (around.HasArea() && around.ShortSide() >= kLeastAspect * around.LongSide());
}

constexpr Decoration KindOf(int label) {
  return label == Box::kStamp    ? Decoration::kStamp
         : label == Box::kQrCode ? Decoration::kQrCode
                                 : Decoration::kBarCode;
}

}  // namespace

void CollectStampsAndCodes(Claim& claim) {
  const bool is_lite = claim.page.context.edition() == Edition::Lite;
  std::vector<std::vector<Member>> groups(claim.boxes.size());
  ElementList& loose = claim.leaf.loose;
  TakeElements(loose, [&](CJXQDFLR_ContentElement& element) {
    if (!claim.candidates.contains(&element) || element.IsShading() || element.IsRegion()) return false;
    const CJXQDFLR_Rect own = GetElementBox(element);
    const auto box = std::ranges::find_if(
        claim.boxes, [&](const Box& each) { return Takes(each, element, own, is_lite); });
    if (box == claim.boxes.end()) return false;
    groups[box - claim.boxes.begin()].push_back({&element, StampColor::kOther});
    return true;
  });

  for (size_t i = 0; i < groups.size(); ++i) {
    std::vector<Member>& group = groups[i];
    const Box& box = claim.boxes[i];
    if (group.empty()) continue;
    const StampColor color = KeepColored(group, box, is_lite, loose);
    if (is_lite) KeepLite(group, color, box, loose);

    ElementList members;
    CJXQDFLR_Rect han;
    for (const Member& member : group) {
      const bool fits = box.label != Box::kStamp || is_lite || member.color == color;
      (fits ? members : loose).push_back(member.element);
    }
    if (is_lite && box.label == Box::kBarCode) {
      AppendElements(loose, TakeElements(members, [&](const CJXQDFLR_ContentElement& element) {
                       const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
                       const bool is_han = std::ranges::any_of(
                           text, [](char16_t c) { return GetUnicodeScript(c) == base::Script::Han; });
                       if (is_han) han.Union(GetElementBox(element));
                       return is_han;
                     }));
    } else if (!is_lite) {
      if (box.label == Box::kStamp) {
        KeepStamp(members, loose);
      } else {
        KeepCode(members, box.label, loose);
      }
    }
    if (members.empty()) continue;
    if (!IsAccepted(members, box, han, is_lite)) {
      AppendElements(loose, members);
      continue;
    }
    if (!is_lite && box.label == Box::kBarCode) {
      const CJXQDFLR_Rect around = BoxOf(members);
      AppendElements(members, TakeElements(loose, [&](const CJXQDFLR_ContentElement& element) {
                       return around.Contains(BoxOf(element));
                     }));
    }
    claim.leaf.regions.push_back({KindOf(box.label), std::move(members)});
  }
}

}  // namespace layout
