// Takes the rules of a table out of the graphics, so that they mark no text.

#include <map>

#include "layout/basics/box_grid.h"
#include "layout/generators/text/marks/mark_finders.h"

namespace layout {
namespace {

// Strokes that hang together. Many programs draw the rules of a table cell by cell, with squares at the
// corners.
class StrokeNets {
 public:
  explicit StrokeNets(ElementSpan graphics) : net_of_(graphics.size(), -1) {
    // A heap of strokes on one spot counts as one.
    constexpr float kSameSpot = 0.5f;
    std::map<std::array<int, 4>, int> places;
    for (size_t i = 0; i < graphics.size(); ++i) {
      const CJXQDFLR_Rect box = BoxOf(*graphics[i]);
      if (!graphics[i]->IsPath() || (!box.IsRuleLike() && !box.IsDotLike())) continue;
      const auto place = [](float edge) { return base::ToIntClamped(edge / kSameSpot); };
      const std::array<int, 4> key{place(box.left), place(box.right), place(box.bottom), place(box.top)};
      const auto [known, is_new] = places.try_emplace(key, static_cast<int>(boxes_.size()));
      if (is_new) boxes_.push_back(box);
      net_of_[i] = known->second;
    }
    Connect();
    for (int& net : net_of_) {
      if (net >= 0) net = net_of_box_[net];
    }
  }

  // -1 for what is no stroke.
  int NetOf(size_t element) const { return net_of_[element]; }

  // Where its strokes along the axis run.
  std::vector<int> CountRules(Axis axis) const {
    std::vector<CJXQDFLR_RangeList> places(net_count_);
    for (size_t i = 0; i < boxes_.size(); ++i) {
      const CJXQDFLR_Rect& box = boxes_[i];
      if (box.IsRuleLike() && Along(box, axis).Length() > Across(box, axis).Length())
        places[net_of_box_[i]].InsertRange(Across(box, axis).Inflated(kTolerance, kTolerance));
    }
    std::vector<int> counts;
    for (const CJXQDFLR_RangeList& list : places) counts.push_back(list.Count());
    return counts;
  }

 private:
  static constexpr float kTolerance = 0.5f;  // points

  void Connect() {
    const BoxGrid grid(boxes_);
    net_of_box_.assign(boxes_.size(), -1);
    for (size_t first = 0; first < boxes_.size(); ++first) {
      if (net_of_box_[first] >= 0) continue;
      std::vector<int> waiting{static_cast<int>(first)};
      net_of_box_[first] = net_count_;
      while (!waiting.empty()) {
        const CJXQDFLR_Rect& box = boxes_[waiting.back()];
        waiting.pop_back();
        for (const int other : grid.Meeting(box.Inflated(kTolerance, kTolerance))) {
          if (net_of_box_[other] >= 0) continue;
          net_of_box_[other] = net_count_;
          waiting.push_back(other);
        }
      }
      ++net_count_;
    }
  }

  std::vector<int> net_of_;
  std::vector<CJXQDFLR_Rect> boxes_;
  std::vector<int> net_of_box_;
  int net_count_ = 0;
};

}  // namespace

ElementList TakeRulings(const MarkView& view, ElementList& graphics) {
  constexpr int kLeastColumnRules = 3, kLeastRowRules = 2;
  const StrokeNets nets(graphics);
  const std::vector<int> row_rules = nets.CountRules(view.LineAxis()),
                         column_rules = nets.CountRules(Other(view.LineAxis()));
  ElementList rulings, rest;
  for (size_t i = 0; i < graphics.size(); ++i) {
    const int net = nets.NetOf(i);
    const bool is_ruling =
        net >= 0 && row_rules[net] >= kLeastRowRules && column_rules[net] >= kLeastColumnRules;
    (is_ruling ? rulings : rest).push_back(graphics[i]);
  }
  graphics = std::move(rest);
  return rulings;
}

}  // namespace layout
