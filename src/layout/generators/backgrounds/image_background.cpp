// Finds a picture that lies behind the rest of a section.

#include <algorithm>

#include "layout/elements/ink/element_color.h"
#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/layer_plan.h"

namespace layout::CJXQDFLR_Background2Generator {
namespace {

constexpr double kLeastSectionSide = 50;  // points

// From edge to edge one way, and not just a strip the other way.
bool SpansSection(const CJXQDFLR_Rect& image, const CJXQDFLR_Rect& section) {
  constexpr double kNearlyWhole = 0.85f;
  // In a section of 400 by 300, a picture of 350 by 40 spans the width, but its height is below
  // min(75, 50) and it is a strip. With a height of 60 it passes.
  const auto is_no_strip = [](double side, double whole) { return side >= std::min(0.25 * whole, 50.0); };
  const bool full_width = image.Width() >= kNearlyWhole * section.Width();
  const bool full_height = image.Height() >= kNearlyWhole * section.Height();
  return (full_width || full_height) && (!full_width || is_no_strip(image.Height(), section.Height())) &&
         (!full_height || is_no_strip(image.Width(), section.Width()));
}

// 0 for a picture that only one colour dominates; nothing for a colourful one.
std::optional<Argb> ColorOfPlainImage(const CJXQDFLR_ContentElement& image) {
  constexpr double kMostPixels = 0.85f;
  ColorCounts counts;
  // The call also fills the counts, which matter only when it finds no single colour.
  if (const std::optional<Argb> color = GetElementColor(image, {.cluster_counts = &counts})) return color;
  int64_t total = 0, most = 0;
  for (const auto& [color, count] : counts) {
    total += count;
    most = std::max<int64_t>(most, count);
  }
  // With 1000 pixels counted, a largest cluster of 800 is below 850 and the picture is colourful;
  // one of 900 gives 0. Empty counts give 0 as well.
  return kMostPixels * static_cast<double>(total) > static_cast<double>(most) ? std::nullopt
                                                                              : std::optional<Argb>(0);
}

}  // namespace

bool TryImageBackground(Attempt& attempt) {
  const CJXQDFLR_Rect section = BoxOf(attempt.section);
  if (!(section.Width() >= kLeastSectionSide && section.Height() >= kLeastSectionSide)) return false;

  const ElementSpan painted = attempt.painted();
  std::optional<Argb> color;
  // Taken by reference, since the address of the entry yields its position in the list. The search
  // stops at the first match, so the colour set on the way belongs to the picture found.
  const auto image = std::ranges::find_if(painted, [&](CJXQDFLR_ContentElement* const& element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!element->IsImage() || !SpansSection(box, section)) return false;
    const ElementSpan earlier = painted.first(&element - painted.data());
    color = ColorOfPlainImage(*element);
    // What was painted before the picture may hardly overlap it, or the picture would lie over
    // that and not behind it.
    return color && std::ranges::all_of(earlier, [&](const CJXQDFLR_ContentElement* other) {
             return box.OverlapIsMarginal(BoxOf(*other));
           });
  });
  // A picture with nothing else in the section is no background.
  if (image == painted.end() || painted.size() == 1) return false;

  ElementList content(painted.begin(), painted.end());
  std::erase(content, *image);
  const CJXQDFLR_Rect ground_box = BoxOf(**image), common = BoxOf(content).Intersection(ground_box);
  LayerPlan plan(attempt);
  CJXQDFLR_SectRecipeLayer& ground = plan.AddSettled({&*image, 1});
  ground.attributes.SetAttr(attr::kPlacement, Placement::kBackground);
  // 0 means that no plain colour is known, so none is entered.
  if (*color != 0) ground.attributes.SetAttr(attr::kColor, *color);

  constexpr double kMostOfGround = 0.6f;
  CJXQDFLR_SectRecipeLayer& front = plan.Add(content);
  // The box around all content counts, not the sum of its parts: over a ground of 500 by 400 it
  // must share more than 120000, which two small texts in opposite corners can reach.
  if (common.HasArea() && common.Area() > kMostOfGround * ground_box.Area()) {
    front.attributes.SetAttr(attr::kBackgroundRef, {});  // the element made from the ground is entered later
  }
  return plan.Apply();
}

}  // namespace layout::CJXQDFLR_Background2Generator
