// Decides which elements belong to the stamps and codes that were detected.

#include <algorithm>

#include "base/ascii.h"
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

// In the lite edition, rules that stick out of a wide box belong to what is around it.
bool IsLongerRule(const CJXQDFLR_Rect& own, const CJXQDFLR_Rect& box) {
  // For a box of 200 by 100, which is wide as 200 > 130, a rule of 205 by 2 is refused: it is
  // longer than the box and more than ten times as wide as high.
  constexpr float kWide = 1.3f, kSlender = 10;
  return own.Width() > box.Width() && box.Width() > kWide * box.Height() &&
         own.Width() > kSlender * own.Height();
}

bool Takes(const Box& box, const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& own) {
  constexpr float kSameMiddle = 3;  // points
  if (element.GetVersion() == Edition::Lite)
    return box.rect.NearlyContains(own, kNearlyAll) && !IsLongerRule(own, box.rect);
  if (box.label != Box::kBarCode) return box.rect.NearlyContains(own, kNearlyAll);
  // Outside Lite a bar code is strict about graphics, which must lie wholly inside. Text may stick
  // out if it meets the box and is centred on it: middles at 150 and 152 match, 150 and 153 do
  // not.
  return box.rect.Contains(own) || (element.IsText() && box.rect.Meets(own) &&
                                    std::abs(box.rect.Center().x - own.Center().x) < kSameMiddle);
}

// ---- A stamp is red or blue; a code has one colour

bool IsPaper(Argb pixel, Edition edition) {
  constexpr float kNearWhite = 10;
  constexpr int kLeastChannel = 250;
  // White is given the pixel's own alpha, so that transparency does not add to the distance.
  if (edition == Edition::Full) return ArgbColorDistance(pixel, (pixel & 0xFF000000) | 0xFFFFFF) < kNearWhite;
  // The darkest channel decides: 251 in all three is paper, but a single 250 is not.
  return std::min({pdf::RedOf(pixel), pdf::GreenOf(pixel), pdf::BlueOf(pixel)}) > kLeastChannel;
}

struct Member {
  CJXQDFLR_ContentElement* element;
  StampColor color;
};

ColorVotes CountPixels(const CJXQDFLR_ContentElement& element, float scale) {
  constexpr Argb kFaint = 10;
  ColorVotes votes;
  const std::optional<ElementPicture> picture =
      RenderElementToBitmap(element, element.GetCharIntRange(), GetElementBox(element), scale);
  // When nothing could be rendered, the votes stay empty.
  if (!picture) return votes;
  const ArgbPixels pixels(picture->bitmap);
  pixels.ForEach(pixels.Bounds(), [&](Argb pixel) {
    // Faint and paper-like pixels do not vote, so the white ground of a scanned mark cannot
    // outweigh its ink.
    if (pdf::AlphaOf(pixel) < kFaint || IsPaper(pixel, element.GetVersion())) return;
    ++votes.Of(ClassifyStampColor(pixel));
  });
  return votes;
}

// Keeps only members that show a colour of their own. Returns the colour of all together.
StampColor KeepColored(std::vector<Member>& members, const Box& box, ElementList& refused, Edition edition) {
  // The scale comes from the detected box and not from the member, so pixel counts of different
  // members can be added up. A short side of 40 gives scale 2, about 80 pixels across; from 100
  // upwards the scale is 0.8.
  const float side = box.rect.ShortSide(), scale = side < 100 ? 80 / side : 0.8f;
  ColorVotes all;
  std::erase_if(members, [&](Member& member) {
    const ColorVotes votes = CountPixels(*member.element, scale);
    // The colour is stored in the member, because CollectStampsAndCodes later compares it with
    // that of the whole mark.
    member.color = votes.ColorOfElement(edition);
    if (member.color == StampColor::kOther) {
      refused.push_back(member.element);
      return true;
    }
    // Refused members do not reach the sum, so they have no say in the colour of the mark.
    all += votes;
    return false;
  });
  return all.ColorOfMark(edition);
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

void KeepStamp(ElementList& members, StampColor color, ElementList& refused, Edition edition) {
  constexpr Editions kKnowsAnnotations = kFullOnly;
  constexpr size_t kShortestBlackText = 3, kLongestText = 60;
  // Measured before anything is released, so words that lie under an image or annotation still
  // count towards the limit of 60.
  const size_t length = TextLength(members);
  if (kKnowsAnnotations[edition] &&
      std::ranges::any_of(members, [](const auto* element) { return IsStampItself(*element); })) {
    AppendElements(refused,
                   TakeElements(members, [](const auto& element) { return !IsStampItself(element); }));
  }
  // Black line work with fewer than three characters is taken for an ordinary drawing. Emptying
  // the list is how the caller learns that there is no stamp.
  const bool is_black_drawing = color == StampColor::kBlack && length < kShortestBlackText;
  if (is_black_drawing || length > kLongestText) AppendElements(refused, std::exchange(members, {}));
}

// Words and bare numbers beside a code are none of it.
void KeepCode(ElementList& members, int label, ElementList& refused) {
  bool has_han = false, has_digit = false, has_other = false;
  SortInPaintingOrder(members);
  // The test also gathers flags about what it has seen. An element is given up at its first Han
  // character or bracket, yet characters before that have already been noted: "12号" sets both the
  // digit and the Han flag.
  AppendElements(refused, TakeElements(members, [&](const CJXQDFLR_ContentElement& element) {
                   if (!GetElementBox(element).HasArea()) return true;
                   const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
                   for (const char16_t c : text) {
                     const bool is_han = GetUnicodeScript(c) == base::Script::Han;
                     has_han |= is_han;
                     if (is_han || c == u'(' || c == u')' || c == u'（' || c == u'）') return true;
                     (base::IsAsciiDigit(c) ? has_digit : has_other) = true;
                   }
                   // Any graphic that stays counts as something other than digits, so an image
                   // code with a number beside it is not mistaken for a bare number.
                   has_other |= !element.IsText();
                   return false;
                 }));
  // Digits with nothing else are a number and no code. Han text refuses a whole QR code, whereas a
  // bar code loses just the elements that contain it.
  if ((has_digit && !has_other) || (has_han && label == Box::kQrCode)) {
    AppendElements(refused, std::exchange(members, {}));
  }
}

// Returns the box around what it took out.
CJXQDFLR_Rect ReleaseChinese(ElementList& members, ElementList& refused) {
  const ElementList chinese = TakeElements(members, [](const CJXQDFLR_ContentElement& element) {
    const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
    return std::ranges::any_of(text, [](char16_t c) { return GetUnicodeScript(c) == base::Script::Han; });
  });
  AppendElements(refused, chinese);
  // FillsBox uses this box to see how much of the detected one the Chinese text had taken.
  return BoxOf(chinese);
}

// Stamps and QR codes are compact.
bool HasShapeOf(int label, const ElementList& members) {
  constexpr float kLeastAspect = 0.4f;
  const CJXQDFLR_Rect around = BoxOf(members);
  // A mark of 40 by 100 is just compact enough and one of 39 by 100 is not. Bar codes may have any
  // shape.
  return label == Box::kBarCode ||
         (around.HasArea() && around.ShortSide() >= kLeastAspect * around.LongSide());
}

// The lite edition goes by how much of its box a mark fills, whatever its shape. Bars may leave more of it to
// their digits, but not to Chinese text.
bool FillsBox(const Box& box, const ElementList& members, const CJXQDFLR_Rect& chinese) {
  constexpr float kMark = 0.8f, kBars = 0.66f, kMostChinese = 0.4f;
  CJXQDFLR_Rect around;
  for (const CJXQDFLR_ContentElement* element : members) around.Union(GetElementBox(*element));
  const float filled = SharedOfBoth(around, box.rect);
  // A stamp or QR code has to exceed 0.8. The lower limit of 0.66 for bars comes with the second
  // condition on Chinese text.
  if (box.label != Box::kBarCode) return filled > kMark;
  return filled > kBars && SharedOfBoth(chinese, box.rect) < kMostChinese;
}

// A label other than stamp or QR code is treated as a bar code.
constexpr Decoration KindOf(int label) {
  return label == Box::kStamp    ? Decoration::kStamp
         : label == Box::kQrCode ? Decoration::kQrCode
                                 : Decoration::kBarCode;
}

}  // namespace

// Elements are first divided among the boxes, then each group is filtered by colour, by content
// and by shape. Whatever a step refuses goes straight back to the loose list, but is not offered
// to the other boxes again, because the groups are formed once.
void CollectStampsAndCodes(Claim& claim) {
  const Edition edition = claim.leaf.edition();
  std::vector<std::vector<Member>> groups(claim.boxes.size());
  ElementList& loose = claim.leaf.loose;
  TakeElements(loose, [&](CJXQDFLR_ContentElement& element) {
    if (!claim.candidates.contains(&element) || element.IsShading() || element.IsRegion()) return false;
    const CJXQDFLR_Rect own = GetElementBox(element);
    // Where boxes overlap, the first one that takes the element keeps it.
    const auto box =
        std::ranges::find_if(claim.boxes, [&](const Box& each) { return Takes(each, element, own); });
    if (box == claim.boxes.end()) return false;
    // The colour is a placeholder until KeepColored has counted pixels.
    groups[box - claim.boxes.begin()].push_back({&element, StampColor::kOther});
    return true;
  });

  for (size_t i = 0; i < groups.size(); ++i) {
    std::vector<Member>& group = groups[i];
    const Box& box = claim.boxes[i];
    if (group.empty()) continue;
    const StampColor color = KeepColored(group, box, loose, edition);

    ElementList members;
    // Outside Lite a QR or bar code keeps members of different colours; otherwise those that
    // differ from the mark's colour become loose.
    const bool has_one_color = box.label == Box::kStamp || edition == Edition::Lite;
    for (const Member& member : group) {
      (!has_one_color || member.color == color ? members : loose).push_back(member.element);
    }
    CJXQDFLR_Rect chinese;  // beside the bars
    if (box.label == Box::kStamp) {
      KeepStamp(members, color, loose, edition);
    } else if (box.label == Box::kBarCode && edition == Edition::Lite) {
      chinese = ReleaseChinese(members, loose);
    } else {
      KeepCode(members, box.label, loose);
    }
    // The filters above may have emptied the list, which means that the box yields no region.
    if (members.empty()) continue;
    const bool is_accepted =
        edition == Edition::Lite ? FillsBox(box, members, chinese) : HasShapeOf(box.label, members);
    if (!is_accepted) {
      AppendElements(loose, members);
      continue;
    }
    // Once a bar code is accepted in Full, it takes in every loose element inside the box around
    // its members. That includes elements refused a moment ago, such as a number in brackets
    // between the bars, and ones that were no candidates. The box is fixed before the additions,
    // so it cannot grow with them.
    if (box.label == Box::kBarCode && edition == Edition::Full) {
      const CJXQDFLR_Rect around = BoxOf(members);
      AppendElements(members, TakeElements(loose, [&](const CJXQDFLR_ContentElement& element) {
                       return around.Contains(BoxOf(element));
                     }));
    }
    claim.leaf.regions.push_back({KindOf(box.label), std::move(members)});
  }
}

}  // namespace layout
