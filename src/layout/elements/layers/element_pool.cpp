#include "layout/elements/layers/element_pool.h"

#include <algorithm>

#include "layout/elements/content_element.h"

namespace layout {

ElementPool::ElementPool(ElementSpan elements)
    : elements_(elements.begin(), elements.end()), left_(elements.size()) {
  places_.reserve(elements.size());
  for (size_t i = 0; i < elements.size(); ++i) places_.emplace_back(elements[i]->GetPageObjectIndex(), i);
  std::ranges::sort(places_);
}

ElementList ElementPool::Take(const CJXQDFLR_SectRecipeLayer& layer) {
  std::vector<size_t> taken;
  const auto try_element = [&](size_t position) {
    if (elements_[position] && layer.ContainsElement(*elements_[position])) taken.push_back(position);
  };
  if (layer.HasRanges()) {
    for (const CJXQDFLR_IntRange& range : layer.index_ranges().Stored()) {
      auto place = std::ranges::lower_bound(places_, Place{range.begin, 0});
      for (; place != places_.end() && place->first < range.end; ++place) try_element(place->second);
    }
    std::ranges::sort(taken);
  } else {
    for (size_t i = 0; i < elements_.size(); ++i) try_element(i);
  }

  ElementList members;
  for (const size_t position : taken) members.push_back(std::exchange(elements_[position], nullptr));
  left_ -= members.size();
  return members;
}

ElementList ElementPool::Rest() const {
  ElementList rest = elements_;
  std::erase(rest, nullptr);
  return rest;
}

}  // namespace layout
