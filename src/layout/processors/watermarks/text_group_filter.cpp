#include "layout/processors/watermarks/text_group_filter.h"

#include <map>
#include <unordered_map>

#include "base/ascii.h"
#include "layout/basics/turns.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/watermarks/tilted_line.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// Gives text objects that show the same codes the same number.
class TextNumbers {
 public:
  // -1 for what is no text.
  int Of(const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    if (!text) return -1;
    const auto [known, is_new] = by_object_.try_emplace(&text->GetTextObject(), 0);
    if (is_new) {
      const auto next = static_cast<int>(by_codes_.size());
      known->second = by_codes_.try_emplace(text->GetTextObject().GetCharCodes(), next).first->second;
    }
    return known->second;
  }

  bool TextObjectsHaveSameCodes(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b) {
    return Of(a) >= 0 && Of(a) == Of(b);
  }
  bool TextLinesHaveSameCodes(const ElementList& a, const ElementList& b) {
    return !a.empty() && std::ranges::equal(a, b, [this](const auto* first, const auto* second) {
      return TextObjectsHaveSameCodes(*first, *second);
    });
  }

 private:
  std::unordered_map<const CJXQPDF_TextObject*, int> by_object_;
  std::map<std::vector<uint32_t>, int> by_codes_;
};

bool IsFaintTiltedText(const CJXQDFLR_ContentElement* element) {
  const CJXQDFLR_TextElement* text = AsTextElement(element);
  return text && IsTiltedText(*text) && IsLightOrTranslucentText(*text);
}

// ---- One stamp

// Its letters stand at one slant or along a slanted line, and not all on one spot.
bool IsSlantedOrSpreadLine(const ElementList& line) {
  constexpr float kMargin = 0.2f;
  std::vector<int> angles;
  std::vector<CJXQDFLR_Rect> letters;
  for (const CJXQDFLR_ContentElement* element : line) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) return false;
    angles.push_back(AngleOffAxis(*text));
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int index = range.begin; index < range.end; ++index) {
      const CJXQDFLR_Rect box = text->GetCharBBox(index);
      if (box.HasArea()) letters.push_back(box);
    }
  }
  if (angles.empty()) return false;
  const auto [lowest, highest] = std::ranges::minmax(angles);
  if (lowest == highest && lowest >= 15 && lowest <= 74) return true;
  if (!RectsLieOnTiltedLine(letters)) return false;

  const CJXQDFLR_Rect largest = *std::ranges::max_element(letters, {}, &CJXQDFLR_Rect::Area);
  const CJXQDFLR_Rect spot = largest.Inflated(kMargin * largest.Width(), kMargin * largest.Height());
  return !std::ranges::all_of(letters, [&](const CJXQDFLR_Rect& letter) { return spot.Contains(letter); });
}

// What share of the page a stamp must cover. The longer the text, the more; large type needs less.
float NeededShare(const ElementList& line) {
  constexpr float kShare = 0.06f, kShareOfLargeType = 0.05f, kShareOfHugeType = 0.01f;
  constexpr float kShareOfDiagonal = 0.025f;
  const std::optional<float> size = GetElementFontSize(*line.front());
  const bool is_even = size && std::ranges::all_of(line, [&](const CJXQDFLR_ContentElement* element) {
                         const std::optional<float> other =
                             element->IsText() ? GetElementFontSize(*element) : std::nullopt;
                         return element == line.front() || (other && std::fabs(*other - *size) <= 0.1f);
                       });
  const float base = is_even && *size > 72   ? kShareOfHugeType
                     : is_even && *size > 48 ? kShareOfLargeType
                                             : kShare;

  int characters = 0;
  for (const CJXQDFLR_ContentElement* element : line) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) return 0;
    characters += text->GetCharCount();
  }
  const float share = static_cast<float>(characters) / 10 * base;
  const int angle = CommonTiltAngle(line);
  return angle >= 30 && angle <= 75 ? std::min(share, kShareOfDiagonal) : share;
}

bool TextColorsMatch(const CJXQDFLR_ContentElement* a, const CJXQDFLR_ContentElement* b) {
  constexpr int kTolerance = 5;
  const auto match = [](std::optional<Argb> first, std::optional<Argb> second) {
    if (!first || !second) return first.has_value() == second.has_value();
    for (int shift = 0; shift < 32; shift += 8) {
      const int difference =
          static_cast<int>(*first >> shift & 0xFF) - static_cast<int>(*second >> shift & 0xFF);
      if (std::abs(difference) > kTolerance) return false;
    }
    return true;
  };
  const PaintColors first = TextColorsOf(*a), second = TextColorsOf(*b);
  return match(first.fill, second.fill) && match(first.stroke, second.stroke);
}

// The text at one angle, of one colour and painted in one go, that fills most of the page.
std::optional<ElementList> SelectAngleGroupedLines(const ExaminedLeaf& leaf, const ElementList& line) {
  constexpr float kMostOfPage = 0.58f;
  std::map<int, ElementList> by_angle;
  for (CJXQDFLR_ContentElement* element : line) {
    if (!element->IsText()) continue;
    const int angle = MatrixQuarterTurnAngle(element->GetMatrix());
    if (angle >= 11 && angle <= 349) by_angle[angle].push_back(element);
  }
  for (auto& [angle, texts] : by_angle) {
    const auto differ = [](const auto* a, const auto* b) { return !TextColorsMatch(a, b); };
    if (std::ranges::adjacent_find(texts, differ) == texts.end() &&
        BoxOf(texts).Area() >= kMostOfPage * leaf.page.Area() &&
        PageObjectIndexGapsCovered(leaf.context(), texts))
      return texts;
  }
  return std::nullopt;
}

// ---- One text again and again

struct RepeatedTexts {
  ElementGroups groups;  // of the same text, the largest last
  size_t first_chosen;   // this one and those after it have enough copies
};

std::optional<RepeatedTexts> GroupIdenticalTextObjects(const ElementList& texts, TextNumbers& numbers,
                                                       std::optional<bool> tilted) {
  ElementGroups groups;
  std::unordered_map<int, size_t> group_of_text;
  for (CJXQDFLR_ContentElement* element : texts) {
    const int number = numbers.Of(*element);
    const auto [group, is_new] = group_of_text.try_emplace(number, groups.size());
    if (is_new || number < 0) {
      group->second = groups.size();
      groups.emplace_back();
    }
    groups[group->second].push_back(element);
  }
  std::ranges::stable_sort(groups, {}, &ElementList::size);

  const size_t count = texts.size(), largest = groups.back().size();
  size_t needed;
  if (count >= 30) {
    const bool needs_few = tilted ? *tilted : count > 200 && std::ranges::all_of(texts, IsFaintTiltedText);
    needed = count / (needs_few ? 10 : 4);
  } else if (count >= 20) {
    needed = count / 3;
  } else {
    const float size = MeanFontSize(groups.back()).value_or(0);
    needed = size > 72 ? 4 : size > 48 ? 5 : 6;
  }
  if (largest < needed) return std::nullopt;
  size_t first = groups.size() - 1;
  while (count >= 30 && first > 0 && groups[first - 1].size() >= needed) --first;
  return RepeatedTexts{std::move(groups), first};
}

// At what distance in painting order the texts follow each other, set-aside content not counted: 1 when they
// were painted in one go. Nothing when the distances differ.
std::optional<int> PageObjectIndexStride(CJXQDFLR_RecognizeContext& context, const ElementList& texts) {
  const CJXQDFLR_IntRangeSet indices = CollectElementIndexRanges(texts);
  if (indices.Count() == 1 || GapsCoveredByContent(context, indices)) return 1;
  if (indices.IsEmpty() || indices.ExtremeLength(Extreme::kLargest) != 1) return std::nullopt;

  const int stride = indices.ExtremeGap(Extreme::kSmallest) + 1;
  const CJXQDFLR_IntRangeSet& set_aside = ArtifactIndices(context);
  for (int i = 1; i < indices.Count(); ++i) {
    const int index = indices.At(i).begin;
    int expected = indices.At(i - 1).begin + stride;
    while (expected < index && set_aside.ContainsRange(CJXQDFLR_IntRange::At(expected))) expected += stride;
    if (expected != index) return std::nullopt;
  }
  return stride;
}

// The copies of one text, or of several, that were painted in one go or in turns.
std::optional<ElementList> SelectRepeatedTextObjects(CJXQDFLR_RecognizeContext& context, ElementList texts,
                                                     TextNumbers& numbers, std::optional<bool> tilted = {}) {
  constexpr size_t kFewest = 5;
  if (texts.size() < kFewest) return std::nullopt;
  SortInPaintingOrder(texts);
  std::optional<RepeatedTexts> repeated = GroupIdenticalTextObjects(texts, numbers, tilted);
  if (!repeated) return std::nullopt;

  const ElementGroups& groups = repeated->groups;
  if (groups.size() - repeated->first_chosen >= 2) {
    ElementList all = JoinGroups({groups.begin() + repeated->first_chosen, groups.end()});
    if (PageObjectIndexGapsCovered(context, all)) return all;
  }
  if (PageObjectIndexGapsCovered(context, groups.back())) return groups.back();

  const std::optional<int> stride = PageObjectIndexStride(context, groups.back());
  if (!stride || *stride <= 1) return std::nullopt;
  ElementList in_turns;
  for (const ElementList& group : groups) {
    if (PageObjectIndexStride(context, group) == stride)
      in_turns.insert(in_turns.end(), group.begin(), group.end());
  }
  return PageObjectIndexGapsCovered(context, in_turns) ? std::optional(in_turns) : std::nullopt;
}

// ---- The two kinds of candidate sets

std::optional<ElementList> FilterSingleLine(const ExaminedLeaf& leaf, const ElementList& line,
                                            TextNumbers& numbers) {
  constexpr float kMostOfPage = 0.58f, kNearlyAllOfPage = 0.8f;
  const float share = BoxOf(line).Area() / leaf.page.Area(), needed = NeededShare(line);
  if (needed > 0 && share > needed && IsSlantedOrSpreadLine(line)) return line;
  if (!(share > kMostOfPage)) return std::nullopt;
  if (std::optional<ElementList> at_angle = SelectAngleGroupedLines(leaf, line)) return at_angle;
  if (!(share > kNearlyAllOfPage)) return std::nullopt;
  std::optional<ElementList> repeated = SelectRepeatedTextObjects(leaf.context(), line, numbers);
  const bool fills_page = repeated && BoxOf(*repeated).Area() >= kNearlyAllOfPage * leaf.page.Area();
  return fills_page ? repeated : std::nullopt;
}

// Of many lines it is enough if most are alike: some may be cut by the page's edge.
bool LinesAreAlike(const ElementGroups& lines, TextNumbers& numbers) {
  constexpr size_t kFewLines = 10, kSomeLines = 30;
  if (lines.size() <= kFewLines) {
    return std::ranges::all_of(lines, [&](const ElementList& line) {
      return &line == &lines.front() || numbers.TextLinesHaveSameCodes(line, lines.front());
    });
  }
  const ElementList* model = &lines.front();
  for (const ElementList& line : lines) {
    if (line.size() > lines.front().size()) model = &line;
  }
  size_t alike = 0;
  for (const ElementList& line : lines) {
    if (line.size() != model->size()) continue;
    if (!numbers.TextLinesHaveSameCodes(line, *model)) return false;
    ++alike;
  }
  const auto count = static_cast<float>(lines.size());
  return static_cast<float>(alike) > count * (lines.size() <= kSomeLines ? 0.8f : 0.75f);
}

std::optional<ElementList> FilterLines(const ExaminedLeaf& leaf, const ElementGroups& lines,
                                       TextNumbers& numbers) {
  constexpr float kNearlyAllOfPage = 0.8f;
  const bool are_alike = LinesAreAlike(lines, numbers);
  const bool is_address = are_alike && ContainsWebAddressFragment(ConcatElementText(lines.front()));
  const ElementList all = JoinGroups(lines);
  const bool is_tilted =
      are_alike && !is_address && lines.size() >= 4 && std::ranges::all_of(all, IsFaintTiltedText);
  std::optional<ElementList> repeated = SelectRepeatedTextObjects(leaf.context(), all, numbers, is_tilted);
  if (!repeated || is_address || is_tilted) return repeated;
  const CJXQDFLR_Rect box = BoxOf(*repeated);
  const bool fills_page = box.Height() >= kNearlyAllOfPage * leaf.page.Height() &&
                          box.Width() >= kNearlyAllOfPage * leaf.page.Width();
  return fills_page ? repeated : std::nullopt;
}

}  // namespace

bool ContainsWebAddressFragment(std::u32string_view text) {
  std::u32string lower(text);
  for (char32_t& c : lower) c = base::ToAsciiLower(c);
  return std::ranges::any_of(std::initializer_list<std::u32string_view>{U"www.", U".com", U".cn"},
                             [&](std::u32string_view part) { return lower.find(part) != lower.npos; });
}

ElementGroups FilterTextWatermarkGroups(const ExaminedLeaf& leaf, const std::vector<ElementGroups>& sets) {
  ElementGroups watermarks;
  if (!(leaf.page.Area() >= kEpsilon)) return watermarks;
  TextNumbers numbers;
  for (const ElementGroups& lines : sets) {
    if (lines.empty()) continue;
    std::optional<ElementList> found = lines.size() == 1 ? FilterSingleLine(leaf, lines.front(), numbers)
                                                         : FilterLines(leaf, lines, numbers);
    if (found) watermarks.push_back(std::move(*found));
  }
  return watermarks;
}

}  // namespace layout
