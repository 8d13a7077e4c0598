/*
 * Tells whether a long upright line inside a region cuts through the letters of the text around
 * it, as no ruling between columns does. The candidates are collected first; then, for each, the
 * texts near it are sorted into lines, and every line keeps the letters closest to the rule on
 * either side. One rule that cuts enough lines decides for the region.
 */
#include "layout/generators/tables/frame/crossed_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "layout/elements/path_element.h"
#include "layout/elements/text/measured_chars.h"

namespace layout {
namespace {

struct UprightRule {
  float x;
  CJXQDFLR_FloatRange extent;
};

// Without what may reach into the next line.
CJXQDFLR_FloatRange MiddleOf(const CJXQDFLR_Rect& text) {
  // Text from 100 to 110 keeps 103 to 107, so lines that touch or overlap slightly stay separate
  // bands.
  const float margin = 0.3f * text.Height();
  return text.Vertical().Deflate(margin, margin);
}

// Nothing where there are none, or too many for axes.
std::vector<UprightRule> FindInnerUprightRules(const TableRegion& region) {
  constexpr float kUpright = 0.05f, kSame = 1, kLong = 0.5f;
  constexpr size_t kMost = 4;
  const CJXQDFLR_Rect& whole = region.content_rect;
  std::vector<UprightRule> rules;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (!path || !path->IsStrokedPath()) continue;
    const CJXQDFLR_IntRange segments = path->GetSegmentRange();
    for (int i = segments.begin; i < segments.end; ++i) {
      if (path->PartIsCurve(i)) continue;
      const CJXQDFLR_Segment line = path->GetSegmentLine(i);
      const float x = line.start.x;
      const CJXQDFLR_FloatRange extent{std::min(line.start.y, line.end.y),
                                       std::max(line.start.y, line.end.y)};
      // Each segment must be long enough by itself; shorter pieces are not added up. The sides of
      // the frame are left out, and of lines less than one unit apart only the first is kept.
      if (std::fabs(line.end.x - x) > kUpright || !(extent.Length() > kLong * whole.Height()) ||
          !(x > whole.left + kSame && x < whole.right - kSame) ||
          std::ranges::any_of(rules, [&](const auto& rule) { return std::fabs(rule.x - x) < kSame; })) {
        continue;
      }
      // A fifth rule discards the other four as well, so such a region is never reported.
      if (rules.size() == kMost) return {};
      rules.push_back({x, extent});
    }
  }
  return rules;
}

// The letters of a line of text that are next to a rule.
struct NextToRule {
  // These starting values keep a side without letters from counting as crossed.
  float left = -std::numeric_limits<float>::max(), right = std::numeric_limits<float>::max();
};

void AddLetters(const CJXQDFLR_TextElement& text, float x, NextToRule& line) {
  for (const MeasuredChar& character : MeasuredChars(text)) {
    const CJXQDFLR_FloatRange extent = character.Box().Horizontal();
    if (character.kind != CharKind::kOther || !extent.IsValid()) continue;
    // The center decides the side, so a letter under the rule reaches past it: with the rule at
    // 200, a letter from 197 to 202 belongs to the left and sets that side to 202.
    if (extent.Center() < x) {
      line.left = std::max(line.left, extent.hi);
    } else {
      line.right = std::min(line.right, extent.lo);
    }
  }
}

bool RunsThroughText(const UprightRule& rule, ElementSpan elements) {
  constexpr int kFewest = 3;
  constexpr float kClear = 0.5f;
  CJXQDFLR_RangeList bands;
  ElementList texts;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* const text = AsTextElement(element);
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!text || text->IsVertical() || !rule.extent.Contains(box.Vertical())) continue;
    // Texts that merely end near the rule are included too. They count as lines that are not
    // crossed and weigh against it.
    const float margin = box.Height();
    if (!box.Horizontal().Inflated(margin, margin).ContainsValue(rule.x)) continue;
    texts.push_back(element);
    bands.InsertRange(MiddleOf(box));
  }
  // Needs all bands in place, since a text inserted later could still join two of them or shift
  // their indices.
  std::vector<NextToRule> lines(bands.Count());
  for (const CJXQDFLR_ContentElement* element : texts) {
    NextToRule& line = lines[bands.FindContainingRange(MiddleOf(BoxOf(*element)))];
    AddLetters(*AsTextElement(element), rule.x, line);
  }
  const auto crossed = std::ranges::count_if(lines, [&](const NextToRule& line) {
    return line.left > rule.x + kClear || line.right < rule.x - kClear;
  });
  // Three of five lines are enough, three of six are not, and neither are two of two.
  return crossed >= kFewest && 2 * crossed > std::ssize(lines);
}

}  // namespace

bool HasRuleThroughText(const TableRegion& region) {
  return std::ranges::any_of(FindInnerUprightRules(region),
                             [&](const UprightRule& rule) { return RunsThroughText(rule, region.elements); });
}

}  // namespace layout
