/*
 * Sorts a list of elements in place, in one or two stable passes over records that hold each
 * element's box, page object index and class, so that comparisons need not work them out again.
 * The first pass goes by class and area and, in long lists, by painting order where boxes overlap.
 * The second takes the front element of that result as an anchor and gathers behind it those of
 * its class, with its colour first. At the end the pointers are written back over the list.
 */
#include "layout/generators/backgrounds/element_orders.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

constexpr size_t kLongList = 200;

// What the orders ask for again and again.
struct Candidate {
  CJXQDFLR_ContentElement* element;
  CJXQDFLR_Rect box;
  int painted;  // the index of its page object
  int kind;     // its class
};

// The order of the arguments does not matter as long as the indices differ: the pair is first put
// into painting order, then the later one is asked whether the earlier shows through.
bool PaintsOver(const Candidate& a, const Candidate& b) {
  const auto& [earlier, later] = a.painted < b.painted ? std::tie(a, b) : std::tie(b, a);
  return !later.element->LetsContentShowThroughIn(earlier.box);
}

// Neither of the two is a strict weak order: std::stable_sort ends, and stays in the list, all the same.
bool BackgroundElementLess(const Candidate& a, const Candidate& b, bool is_long_list) {
  constexpr double kMuchInCommon = 0.2f;
  if (a.element == b.element) return false;
  // Short lists leave this empty, so that only class and area decide. In a long one, boxes with
  // areas of 100 and 400 that share 30 pass the test below, as 30 > 0.2 * 100, and painting order
  // then outranks even the class.
  const CJXQDFLR_Rect common = is_long_list ? a.box.Intersection(b.box) : CJXQDFLR_Rect();
  if (common.HasArea() && common.Area() > kMuchInCommon * std::min(a.box.Area(), b.box.Area()) &&
      PaintsOver(a, b)) {
    return a.painted < b.painted;
  }
  if (a.kind != b.kind) return a.kind < b.kind;
  return common.HasArea() ? a.painted < b.painted : a.box.Area() > b.box.Area();
}

class AnchorColorOrder {
 public:
  AnchorColorOrder(const Candidate& anchor, Argb color) : anchor_(anchor), color_(color) {}

  bool operator()(const Candidate& a, const Candidate& b) const {
    // With an earlier box of 100 and 60 in common, 60 > 52.5 keeps the earlier one in front
    // whatever the colours are. Otherwise a later element of the anchor's colour could move ahead
    // of the area it lies on.
    constexpr double kMostOfEarlier = 0.525f;
    if (a.element == b.element || b.element == anchor_.element) return false;
    if (a.element == anchor_.element) return true;
    if (a.kind != anchor_.kind) return false;
    if (b.kind != anchor_.kind) return true;
    if (a.painted != b.painted) {
      const auto& [earlier, later] = a.painted < b.painted ? std::tie(a, b) : std::tie(b, a);
      const CJXQDFLR_Rect common = a.box.Intersection(b.box);
      if (earlier.box.Contains(later.box) ||
          (common.HasArea() && common.Area() > kMostOfEarlier * earlier.box.Area())) {
        return a.painted < b.painted;
      }
    }
    return HasColor(a) && !HasColor(b);
  }

 private:
  bool HasColor(const Candidate& candidate) const { return GetElementColor(*candidate.element) == color_; }

  const Candidate anchor_;
  const Argb color_;
};

}  // namespace

void OrderCandidatesForBackground(ElementList& elements, GroundSearch search) {
  constexpr Argb kLeastColor = 0x10000000;  // by its alpha
  if (elements.size() < 2) return;
  const bool is_long_list = elements.size() >= kLongList;
  std::vector<Candidate> candidates;
  for (CJXQDFLR_ContentElement* element : elements) {
    const int kind =
        search == GroundSearch::kBeforeColumns ? ElementOrderClass(*element) : ElementLayerClass(*element);
    candidates.push_back({element, BoxOf(*element), element->GetPageObjectIndex(), kind});
  }
  std::stable_sort(candidates.begin(), candidates.end(), [&](const Candidate& a, const Candidate& b) {
    return BackgroundElementLess(a, b, is_long_list);
  });

  if (search == GroundSearch::kBeforeColumns || !is_long_list) {
    // A copy, because the sort below moves the records about and a reference would then show
    // another one.
    const Candidate first = candidates.front();
    // An anchor without a colour gives 0, and one with an alpha below 0x10 is too faint; both stay
    // under the limit, and the first order stands.
    const Argb color = GetElementColor(*first.element).value_or(0);
    if (color >= kLeastColor) {
      std::stable_sort(candidates.begin(), candidates.end(), AnchorColorOrder(first, color));
    }
  }
  std::ranges::transform(candidates, elements.begin(), &Candidate::element);
}

}  // namespace layout
