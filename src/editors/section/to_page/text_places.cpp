#include "editors/section/to_page/text_places.h"

#include <algorithm>
#include <unordered_map>

#include "pdf/page/text_object.h"

namespace editors {
namespace {

bool AreLevel(const CJXQPDF_PageObject& a, const CJXQPDF_PageObject& b) {
  const CJXQ_FloatRect &p = a.GetPaintedBox(), &q = b.GetPaintedBox();
  return (std::min(p.top, q.top) - std::max(p.bottom, q.bottom)) * 2 > std::min(p.Height(), q.Height());
}

constexpr size_t kNoNeighbour = SIZE_MAX;

// Returns for each object, in the order of reading, the kept text next to which it is drawn, by its index in
// `texts`; that may hold null. New text goes with the one before it, or with the next if only this is on its
// line. Lines and marks stay with the text that they belong to, and so do its `shadows`, which come before
// it.
std::vector<size_t> FindNeighbours(const ObjectLoan::Objects& objects,
                                   const std::vector<const CJXQPDF_PageObject*>& texts,
                                   const std::unordered_set<const CJXQPDF_PageObject*>& shadows) {
  std::unordered_map<const CJXQPDF_PageObject*, size_t> kept;
  for (size_t i = 0; i < texts.size(); ++i)
    if (texts[i]) kept.emplace(texts[i], i);
  std::vector<size_t> neighbours(objects.size(), kNoNeighbour);
  const CJXQPDF_PageObject* next = nullptr;
  for (size_t i = objects.size(); i-- > 0;) {
    const auto text = kept.find(objects[i].get());
    if (text != kept.end()) next = text->first;
    if (text != kept.end() || (next && objects[i]->IsText() && AreLevel(*objects[i], *next)))
      neighbours[i] = kept.at(next);
  }
  const CJXQPDF_PageObject* last = nullptr;
  for (size_t i = 0; i < objects.size(); ++i) {
    if (kept.contains(objects[i].get())) {
      last = objects[i].get();
    } else if (!objects[i]->IsText()) {
      neighbours[i] = i > 0 ? neighbours[i - 1] : kNoNeighbour;
    } else if (last && (neighbours[i] == kNoNeighbour || AreLevel(*objects[i], *last))) {
      neighbours[i] = kept.at(last);
    }
  }
  for (size_t i = objects.size(); i-- > 0;) {
    if (shadows.contains(objects[i].get())) neighbours[i] = neighbours[i + 1];
  }
  // What stands before all that is left.
  const auto first = std::ranges::find_if(neighbours, [](size_t text) { return text != kNoNeighbour; });
  if (first != neighbours.end()) std::fill(neighbours.begin(), first, *first);
  return neighbours;
}

// The texts of which nothing is left, and what now stands in their place.
class GoneTexts {
 public:
  GoneTexts(const CJXQPDF_PageSectionEdit& section, const std::vector<KeptText>& kept) {
    std::unordered_set<const CJXQPDF_PageObject*> left;
    for (const KeptText& text : kept) left.insert(text.source);
    for (const auto& object : section.GetReplacedObjects())
      if (object->IsText() && !left.contains(object.get())) texts_.push_back(object.get());
  }
  // Returns null if the text stands where there was none, or where some of it is left.
  const CJXQPDF_PageObject* Below(const CJXQPDF_PageObject& text) const {
    const CJXQ_FloatRect& box = text.GetPaintedBox();
    const CJXQPDF_PageObject* below = nullptr;
    float widest = 0;
    for (const CJXQPDF_PageObject* const gone : texts_) {
      CJXQ_FloatRect shared = gone->GetPaintedBox();
      const float height = std::min(shared.Height(), box.Height());
      shared.Intersect(box);
      if (shared.Height() * 2 < height || shared.Width() <= widest) continue;
      widest = shared.Width();
      below = gone;
    }
    return below;
  }

 private:
  std::vector<const CJXQPDF_PageObject*> texts_;
};

}  // namespace

ObjectLoan::Places OrderAsDrawn(const CJXQPDF_PageSectionEdit& section,
                                const std::vector<const CJXQPDF_PageObject*>& texts,
                                const std::vector<KeptText>& kept,
                                const std::unordered_set<const CJXQPDF_PageObject*>& shadows,
                                ObjectLoan::Objects& objects) {
  struct Drawn {
    size_t neighbour;
    std::unique_ptr<CJXQPDF_PageObject> object;
  };
  const std::vector<size_t> neighbours = FindNeighbours(objects, texts, shadows);
  std::vector<Drawn> order;
  for (size_t i = 0; i < objects.size(); ++i) order.push_back({neighbours[i], std::move(objects[i])});
  std::ranges::stable_sort(order, {}, &Drawn::neighbour);

  const GoneTexts gone(section, kept);
  ObjectLoan::Places places;
  const CJXQPDF_PageObject* place = nullptr;
  for (size_t i = 0; i < order.size(); ++i) {
    const auto& [neighbour, object] = order[i];
    const bool is_kept = neighbour != kNoNeighbour && texts[neighbour] == object.get();
    if (neighbour != kNoNeighbour && (is_kept || object->IsText())) place = kept[neighbour].source;
    // Once its neighbour has moved, something else may have stood here.
    if (object->IsText() && !is_kept && (neighbour == kNoNeighbour || !kept[neighbour].has_moved)) {
      if (const CJXQPDF_PageObject* const old = gone.Below(*object)) place = old;
    }
    if (place) std::ranges::replace(places, nullptr, place);
    places.push_back(place);
  }
  if (!place) places.clear();
  for (size_t i = 0; i < order.size(); ++i) objects[i] = std::move(order[i].object);
  return places;
}

}  // namespace editors
