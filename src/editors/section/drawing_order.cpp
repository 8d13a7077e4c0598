/*
 * Keeps the drawing order of a page or form while some of its objects are lent out for editing, so
 * that they or their replacements come back at the right depth. The entries run from the bottom to
 * the top and also hold the places of objects that are off the page, which is why a position among
 * them differs from an index on the page. Before the entries are used to place objects they are
 * matched with the page, and a noted revision saves that work while nothing has changed. Objects
 * are known by address only: the page or the borrower owns them.
 */
#include "editors/section/drawing_order.h"

#include <algorithm>
#include <unordered_set>

#include "editors/section/page_content.h"
#include "pdf/page/path_object.h"

namespace editors {
namespace {

std::unordered_set<const CJXQPDF_PageObject*> AddressesOf(const ObjectLoan::Objects& objects) {
  std::unordered_set<const CJXQPDF_PageObject*> addresses;
  for (const auto& object : objects) addresses.insert(object.get());
  return addresses;
}

bool IsOnOneLine(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  CJXQ_FloatRect shared = a;
  shared.Intersect(b);
  // Boxes 10 and 12 high count as one line if they overlap sideways and share more than 5 in
  // height.
  return shared.Width() > 0 && shared.Height() * 2 > std::min(a.Height(), b.Height());
}

// How much of the text's height the cover hides.
float HiddenHeight(const CJXQ_FloatRect& text, const CJXQ_FloatRect& cover) {
  CJXQ_FloatRect shared = text;
  shared.Intersect(cover);
  return shared.Width() > 0 ? std::max(shared.Height(), 0.0f) : 0;
}

// Whether the object is hidden there, or of a text only a part such as its descenders, and was not before.
bool IsNewlyHidden(const CJXQPDF_PageObject& object, const CJXQ_FloatRect& old_box,
                   const CJXQ_FloatRect& cover) {
  constexpr float kNoticed = 0.5f;
  const CJXQ_FloatRect& box = object.GetPaintedBox();
  // What the cover already hid in the old place is no reason to raise the object. Otherwise a text
  // also counts if the cover takes over half a unit more of its height: 1 hidden before needs more
  // than 1.5 now.
  if (IsOnOneLine(cover, old_box)) return false;
  return IsOnOneLine(cover, box) ||
         (object.IsText() && HiddenHeight(box, cover) > HiddenHeight(old_box, cover) + kNoticed);
}

// Whether text beneath the object is not seen.
bool IsOpaque(const CJXQPDF_PageObject& object) {
  // Objects other than paths count as filled, such as images. Even slight transparency makes an
  // object no cover.
  const bool is_filled = !object.IsPath() || object.AsPath()->IsFilled();
  return !object.IsText() && is_filled && object.general_state.GetFillAlpha() == 1;
}

}  // namespace

// Holders of one page or form share a single order. The page's private data has only a weak tie to
// it, so the order ends with its last holder, and the next call starts a new one without any
// remembered places.
std::shared_ptr<ObjectLoan::DrawingOrder> ObjectLoan::DrawingOrder::Of(CJXQPDF_Page& page,
                                                                       CJXQPDF_PageObjects* form) {
  const void* const key = form ? static_cast<const void*>(form) : &kKey;
  auto* const tie = page.GetPrivateData<Tie>(key);
  if (auto order = tie ? tie->order.lock() : nullptr) return order;
  page.RemovePrivateData(key);
  auto order = std::make_shared<DrawingOrder>();
  order->page_ = form ? form : &page;
  page.SetPrivateData(key, std::make_shared<Tie>(order));
  return order;
}

// Takes the order off the page so that it can be attached to another. Until then it still points
// to the old page and must not be used.
std::shared_ptr<ObjectLoan::DrawingOrder> ObjectLoan::DrawingOrder::Detach(CJXQPDF_Page& page) {
  auto* const tie = page.GetPrivateData<Tie>(&kKey);
  std::shared_ptr<DrawingOrder> order = tie ? tie->order.lock() : nullptr;
  page.RemovePrivateData(&kKey);
  return order;
}

void ObjectLoan::DrawingOrder::Attach(CJXQPDF_Page& page, const std::shared_ptr<DrawingOrder>& order) {
  page.RemovePrivateData(&kKey);
  if (!order) return;
  order->page_ = &page;
  // The noted revision belongs to the former page. Without the reset an equal number on the new
  // page would pass for a match.
  order->revision_.reset();
  page.SetPrivateData(&kKey, std::make_shared<Tie>(order));
}

// Takes objects off the page and leaves their places marked as lent. The result follows the order
// of the request, without those that were not on the page.
ObjectLoan::Objects ObjectLoan::DrawingOrder::Lend(std::span<CJXQPDF_PageObject* const> objects) {
  Update();
  Objects removed = page_->RemoveObjects({objects.begin(), objects.end()});  // in drawing order
  auto next = removed.begin();
  // One pass is enough because the removed objects and the entries are both in drawing order,
  // which holds only after the update above.
  for (Entry& entry : entries_) {
    if (next == removed.end()) break;
    if (entry.state != State::Shown || entry.object != next->get()) continue;
    entry.state = State::Lent;
    ++next;
  }
  revision_ = page_->GetRevision();
  std::unordered_map<const CJXQPDF_PageObject*, std::unique_ptr<CJXQPDF_PageObject>> taken;
  for (auto& object : removed) taken.emplace(object.get(), std::move(object));
  Objects lent;
  for (const CJXQPDF_PageObject* const object : objects) {
    // An object that was not removed, or is asked for twice, yields a null pointer here and is
    // skipped.
    if (auto& found = taken[object]) lent.push_back(std::move(found));
  }
  return lent;
}

// Rebuilds the entries from the page and puts each place that is off the page back above the
// object it followed. With A, lent X, B and a page that now holds C, A, B, the result is C, A, X,
// B.
void ObjectLoan::DrawingOrder::Update() {
  if (IsUpToDate()) {
    // The revision may differ though the order is the same. Noting it spares the comparison next
    // time.
    revision_ = page_->GetRevision();
    return;
  }
  // What is off the page follows the object below it, wherever that may have gone.
  std::unordered_map<const CJXQPDF_PageObject*, std::vector<Entry>> off_page_above;
  // Who reads one text after the other comes here for each of them, mostly with nothing off the page.
  const bool has_off_page =
      std::ranges::any_of(entries_, [](const Entry& entry) { return entry.state != State::Shown; });
  if (!has_off_page) entries_.clear();
  const auto on_page =
      has_off_page ? AddressesOf(page_->GetObjects()) : std::unordered_set<const CJXQPDF_PageObject*>();
  const CJXQPDF_PageObject* below = nullptr;
  for (const Entry& entry : entries_) {
    // The page has the last word: an object found there is shown again, whatever its entry said.
    // Shown entries that are gone from the page are dropped, and places above them follow the next
    // remaining object below.
    if (on_page.contains(entry.object)) {
      below = entry.object;
      continue;
    }
    if (entry.state != State::Shown) off_page_above[below].push_back(entry);
  }
  entries_.clear();
  const auto add_off_page = [&](const CJXQPDF_PageObject* place) {
    const auto found = off_page_above.find(place);
    if (found != off_page_above.end())
      entries_.insert(entries_.end(), found->second.begin(), found->second.end());
  };
  // Places that had no remaining object below them come first, at the very bottom.
  add_off_page(nullptr);
  for (const auto& object : page_->GetObjects()) {
    entries_.push_back({object.get(), State::Shown});
    add_off_page(object.get());
  }
  revision_ = page_->GetRevision();
}

bool ObjectLoan::DrawingOrder::IsUpToDate() const {
  if (revision_ == page_->GetRevision()) return true;
  auto object = page_->GetObjects().begin();
  const auto end = page_->GetObjects().end();
  for (const Entry& entry : entries_) {
    if (entry.state != State::Shown) continue;
    if (object == end || object->get() != entry.object) return false;
    ++object;
  }
  return object == end;
}

// Puts lent objects back where they were. An object without a lent entry gets no place and is
// destroyed with the map at the end.
void ObjectLoan::DrawingOrder::Return(Objects objects) {
  Update();
  std::unordered_map<const CJXQPDF_PageObject*, std::unique_ptr<CJXQPDF_PageObject>> returning;
  for (auto& object : objects) returning.emplace(object.get(), std::move(object));
  size_t index = 0;
  for (Entry& entry : entries_) {
    const auto found = entry.state == State::Lent ? returning.find(entry.object) : returning.end();
    if (found != returning.end()) {
      page_->InsertObject(index, std::move(found->second));
      entry.state = State::Shown;
    }
    // Counted after the insertion, so an object just returned also shifts those above it.
    if (entry.state == State::Shown) ++index;
  }
  revision_ = page_->GetRevision();
}

// Turns a place among the entries into an index on the page: with shown, lent, shown, the third
// entry has index 1.
size_t ObjectLoan::DrawingOrder::CountShownBelow(std::vector<Entry>::const_iterator place) const {
  return std::count_if(entries_.begin(), place,
                       [](const Entry& entry) { return entry.state == State::Shown; });
}

// Inserts the objects in their order, above the topmost neighbour or below the lowest. If no
// neighbour is known they go on top of everything.
void ObjectLoan::DrawingOrder::InsertBeside(Objects objects,
                                            std::span<const CJXQPDF_PageObject* const> neighbours,
                                            bool above) {
  if (objects.empty()) return;
  Update();
  Forget(objects);  // they get a new place
  const std::unordered_set<const CJXQPDF_PageObject*> sought(neighbours.begin(), neighbours.end());
  const auto is_sought = [&](const Entry& entry) { return sought.contains(entry.object); };
  auto place = std::ranges::find_if(entries_, is_sought);
  if (place != entries_.end()) {
    // The base of a reverse iterator points just behind the entry found, which is the place right
    // above the topmost neighbour.
    if (above) place = std::find_if(entries_.rbegin(), entries_.rend(), is_sought).base();
    // The next stand-ins of a text come right above what it has lent.
    while (!above && place != entries_.begin() && std::prev(place)->state != State::Shown) --place;
  }
  size_t index = CountShownBelow(place);
  std::vector<Entry> inserted;
  for (auto& object : objects) {
    inserted.push_back({object.get(), State::Shown});
    page_->InsertObject(index++, std::move(object));
  }
  // The entries change only now, since inserting makes `place` invalid.
  entries_.insert(place, inserted.begin(), inserted.end());
}

// Inserts each object right above the entry that `places` names for it and returns those without a
// known place to the caller. With A, lent X, B and new p and q placed at X, they get page indexes
// 1 and 2, which gives A, X, p, q, B.
ObjectLoan::Objects ObjectLoan::DrawingOrder::InsertInPlaces(Objects objects, PlaceOf places,
                                                             const Objects& borrowed, bool was_moved) {
  Update();
  // Has to come first, as it may change the places that are looked up below.
  RaiseHidden(objects, borrowed, was_moved, places);
  std::unordered_set<const CJXQPDF_PageObject*> sought, known;
  for (const auto& object : objects) {
    if (const auto place = places.find(object.get()); place != places.end()) sought.insert(place->second);
  }
  for (const Entry& entry : entries_) {
    if (sought.contains(entry.object)) known.insert(entry.object);
  }
  std::unordered_map<const CJXQPDF_PageObject*, Objects> above;
  Objects others;
  for (auto& object : objects) {
    const auto place = places.find(object.get());
    const bool has_place = place != places.end() && known.contains(place->second);
    (has_place ? above[place->second] : others).push_back(std::move(object));
  }
  if (above.empty()) return others;
  std::vector<Entry> entries;
  size_t index = 0;
  for (const Entry& entry : entries_) {
    entries.push_back(entry);
    if (entry.state == State::Shown) ++index;
    const auto inserted = above.find(entry.object);
    if (inserted == above.end()) continue;
    for (auto& object : inserted->second) {
      entries.push_back({object.get(), State::Shown});
      page_->InsertObject(index++, std::move(object));
    }
  }
  entries_ = std::move(entries);
  return others;
}

void ObjectLoan::DrawingOrder::RaiseHidden(const Objects& objects, const Objects& borrowed, bool was_moved,
                                           PlaceOf& places) const {
  const auto lent = AddressesOf(borrowed);
  std::vector<Cover> covers;
  std::unordered_map<const CJXQPDF_PageObject*, size_t> entry_of;
  size_t topmost_lent = 0, covers_below = 0;
  for (size_t i = 0; i < entries_.size(); ++i) {
    const CJXQPDF_PageObject* const object = entries_[i].object;
    if (lent.contains(object)) {
      entry_of.emplace(object, i);
      topmost_lent = i;
      // Ends up as the number of covers beneath the topmost lent object. With lent X, cover G,
      // lent Y, cover H it is 1: only G lies between them.
      covers_below = covers.size();
    } else if (entries_[i].state == State::Shown && !entry_of.empty() && IsOpaque(*object)) {
      covers.push_back({i, object});
    }
  }
  if (covers.empty()) return;
  // For a moved text there is no such division: a cover higher up counts as well if it newly hides
  // the text.
  if (was_moved) covers_below = covers.size();
  bool is_hidden = false;
  size_t topmost = 0;
  for (const auto& object : objects) {
    const auto place = places.find(object.get());
    const auto entry = place == places.end() ? entry_of.end() : entry_of.find(place->second);
    // Text that was turned is made anew, above all that it replaces.
    if (entry == entry_of.end() && !was_moved) continue;
    // A moved object with no lent entry of its own is judged from the topmost lent one.
    const size_t old_entry = entry == entry_of.end() ? topmost_lent : entry->second;
    const Cover* const cover = FindWhatHides(*object, old_entry, covers, covers_below);
    if (cover && !was_moved) place->second = cover->object;
    is_hidden |= cover != nullptr;
    topmost = std::max(topmost, cover ? cover->entry : old_entry);
  }
  // The letters of a text that was moved stay in their order.
  if (!was_moved || !is_hidden) return;
  // All of them get the same place, above the highest cover found, and objects with one place are
  // inserted in their given order.
  for (const auto& object : objects) places[object.get()] = entries_[topmost].object;
}

// Returns the topmost cover that newly hides the object in the place of the old one, or null. Above the
// topmost of the borrowed objects only the grounds of other texts count: what lies there over the text may be
// meant to hide it.
const ObjectLoan::DrawingOrder::Cover* ObjectLoan::DrawingOrder::FindWhatHides(
    const CJXQPDF_PageObject& object, size_t old_entry, std::span<const Cover> covers,
    size_t covers_below) const {
  // The old object is off the page, but the borrowed objects still own it, so its box can be read.
  const CJXQ_FloatRect &box = object.GetPaintedBox(), &old_box = entries_[old_entry].object->GetPaintedBox();
  const Cover* topmost = nullptr;
  for (size_t i = 0; i < covers.size(); ++i) {
    const Cover& cover = covers[i];
    const CJXQ_FloatRect& cover_box = cover.object->GetPaintedBox();
    // Covers are in drawing order, so the last one accepted is the topmost. Those beneath the old
    // place or without overlap do not matter.
    if (cover.entry < old_entry || HiddenHeight(box, cover_box) == 0) continue;
    const bool is_newly_hidden = IsNewlyHidden(object, old_box, cover_box);
    if (i < covers_below) {
      if (is_newly_hidden) topmost = &cover;
    } else if (!object.IsText() || (!is_newly_hidden && IsOnOneLine(cover_box, box))) {
      // Ends the search at a cover that already lay across the line, so nothing above it is
      // considered either. A cover accepted before stays.
      break;
    } else if (is_newly_hidden && IsGroundWithRoom(cover.entry, box)) {
      topmost = &cover;
    }
  }
  return topmost;
}

// Whether the object is white or other texts stand on it, and none of them at the height of the box.
bool ObjectLoan::DrawingOrder::IsGroundWithRoom(size_t entry, const CJXQ_FloatRect& box) const {
  constexpr float kCloseLines = 0.25f;  // they may share so much of their height
  const CJXQPDF_PathObject* const ground = entries_[entry].object->AsPath();
  if (!ground) return false;
  // A white ground counts even without text on it, another path only once a text above it has its
  // centre inside.
  bool is_ground = IsWhiteGround(*ground);
  for (size_t i = entry + 1; i < entries_.size(); ++i) {
    if (entries_[i].state != State::Shown || !entries_[i].object->IsText()) continue;
    const CJXQ_FloatRect& text = entries_[i].object->GetPaintedBox();
    const CJXQ_PointF centre = text.Center();
    if (!ground->GetPaintedBox().ContainsPoint(centre.x, centre.y)) continue;
    // Texts 12 and 10 high may share up to 2.5 in height. If they share 3, the line is taken and
    // there is no room.
    if (std::min(text.top, box.top) - std::max(text.bottom, box.bottom) >
        kCloseLines * std::min(text.Height(), box.Height()))
      return false;
    is_ground = true;
  }
  return is_ground;
}

// Marks the place of an object that is about to be deleted. The caller has to take it off the page
// before the order is used again, or the next update finds it there and shows it as before.
void ObjectLoan::DrawingOrder::KeepPlace(const CJXQPDF_PageObject& object) {
  Update();
  const auto entry = std::ranges::find(entries_, &object, &Entry::object);
  if (entry != entries_.end()) entry->state = State::Deleted;
  revision_.reset();  // until it has been taken off
}

// Puts an object back into its remembered place and takes it over. On false the caller still owns
// it and has to place it otherwise.
bool ObjectLoan::DrawingOrder::PutBack(std::unique_ptr<CJXQPDF_PageObject>& object) {
  Update();
  const auto place = std::ranges::find(entries_, object.get(), &Entry::object);
  if (place == entries_.end()) return false;
  const size_t index = CountShownBelow(place);
  place->state = State::Shown;
  page_->InsertObject(index, std::move(object));
  return true;
}

// Drops the places of these objects. An address left behind could later match a new object at the
// same spot in memory.
void ObjectLoan::DrawingOrder::Forget(const Objects& objects) {
  const auto gone = AddressesOf(objects);
  std::erase_if(entries_, [&](const Entry& entry) { return gone.contains(entry.object); });
  revision_.reset();
}

}  // namespace editors
