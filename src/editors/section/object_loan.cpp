#include "editors/section/object_loan.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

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
  if (IsOnOneLine(cover, old_box)) return false;
  return IsOnOneLine(cover, box) ||
         (object.IsText() && HiddenHeight(box, cover) > HiddenHeight(old_box, cover) + kNoticed);
}

// Whether text beneath the object is not seen.
bool IsOpaque(const CJXQPDF_PageObject& object) {
  const bool is_filled = !object.IsPath() || object.AsPath()->IsFilled();
  return !object.IsText() && is_filled && object.general_state.GetFillAlpha() == 1;
}

}  // namespace

// The objects of a page in drawing order, with those that are lent or deleted. It lasts as long as anything
// is lent or may come back, and learns from the page what others have changed there.
class ObjectLoan::DrawingOrder {
 public:
  static std::shared_ptr<DrawingOrder> Of(CJXQPDF_Page& page) {
    auto* const tie = page.GetPrivateData<Tie>(&kKey);
    if (auto order = tie ? tie->order.lock() : nullptr) return order;
    page.RemovePrivateData(&kKey);
    auto order = std::make_shared<DrawingOrder>();
    order->page_ = &page;
    page.SetPrivateData(&kKey, std::make_shared<Tie>(order));
    return order;
  }

  static std::shared_ptr<DrawingOrder> Detach(CJXQPDF_Page& page) {
    auto* const tie = page.GetPrivateData<Tie>(&kKey);
    std::shared_ptr<DrawingOrder> order = tie ? tie->order.lock() : nullptr;
    page.RemovePrivateData(&kKey);
    return order;
  }
  static void Attach(CJXQPDF_Page& page, const std::shared_ptr<DrawingOrder>& order) {
    page.RemovePrivateData(&kKey);
    if (!order) return;
    order->page_ = &page;
    order->revision_.reset();
    page.SetPrivateData(&kKey, std::make_shared<Tie>(order));
  }

  CJXQPDF_Page* page() const { return page_; }

  Objects Lend(std::span<CJXQPDF_PageObject* const> objects) {
    Update();
    Objects removed = page_->RemoveObjects({objects.begin(), objects.end()});  // in drawing order
    auto next = removed.begin();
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
      if (auto& found = taken[object]) lent.push_back(std::move(found));
    }
    return lent;
  }

  void Update() {
    if (IsUpToDate()) {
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
    add_off_page(nullptr);
    for (const auto& object : page_->GetObjects()) {
      entries_.push_back({object.get(), State::Shown});
      add_off_page(object.get());
    }
    revision_ = page_->GetRevision();
  }

  // Puts the objects back, each above what it stood on.
  void Return(Objects objects) {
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
      if (entry.state == State::Shown) ++index;
    }
    revision_ = page_->GetRevision();
  }

  void InsertBeside(Objects objects, std::span<const CJXQPDF_PageObject* const> neighbours, bool above) {
    Update();
    Forget(objects);  // they get a new place
    const std::unordered_set<const CJXQPDF_PageObject*> sought(neighbours.begin(), neighbours.end());
    const auto is_sought = [&](const Entry& entry) { return sought.contains(entry.object); };
    auto place = std::ranges::find_if(entries_, is_sought);
    if (above && place != entries_.end())
      place = std::find_if(entries_.rbegin(), entries_.rend(), is_sought).base();
    size_t index = std::count_if(entries_.begin(), place,
                                 [](const Entry& entry) { return entry.state == State::Shown; });
    std::vector<Entry> inserted;
    for (auto& object : objects) {
      inserted.push_back({object.get(), State::Shown});
      page_->InsertObject(index++, std::move(object));
    }
    entries_.insert(place, inserted.begin(), inserted.end());
  }

  using PlaceOf = std::unordered_map<const CJXQPDF_PageObject*, const CJXQPDF_PageObject*>;

  // Puts those on the page that have a place, and returns the others. What would newly be hidden there comes
  // above that which hides it, as long as this lies below the topmost of the borrowed objects.
  Objects InsertInPlaces(Objects objects, PlaceOf places, const Objects& borrowed) {
    Update();
    RaiseHidden(objects, borrowed, places);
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

  void KeepPlace(const CJXQPDF_PageObject& object) {
    Update();
    const auto entry = std::ranges::find(entries_, &object, &Entry::object);
    if (entry != entries_.end()) entry->state = State::Deleted;
    revision_.reset();  // until it has been taken off
  }

  bool PutBack(std::unique_ptr<CJXQPDF_PageObject>& object) {
    Update();
    const auto place = std::ranges::find(entries_, object.get(), &Entry::object);
    if (place == entries_.end()) return false;
    const auto index = std::count_if(entries_.begin(), place,
                                     [](const Entry& entry) { return entry.state == State::Shown; });
    place->state = State::Shown;
    page_->InsertObject(static_cast<size_t>(index), std::move(object));
    return true;
  }

  // They will not return to their places.
  void Forget(const Objects& objects) {
    const auto gone = AddressesOf(objects);
    std::erase_if(entries_, [&](const Entry& entry) { return gone.contains(entry.object); });
    revision_.reset();
  }

 private:
  // Above the topmost of the borrowed objects only the grounds of other texts count. What lies there over the
  // text may be meant to hide it.
  void RaiseHidden(const Objects& objects, const Objects& borrowed, PlaceOf& places) const {
    const auto lent = AddressesOf(borrowed);
    struct Cover {
      size_t entry;
      const CJXQPDF_PageObject* object;
    };
    std::vector<Cover> covers;
    std::unordered_map<const CJXQPDF_PageObject*, size_t> entry_of;
    size_t covers_below = 0;  // the topmost borrowed object
    for (size_t i = 0; i < entries_.size(); ++i) {
      const CJXQPDF_PageObject* const object = entries_[i].object;
      if (lent.contains(object)) {
        entry_of.emplace(object, i);
        covers_below = covers.size();
      } else if (entries_[i].state == State::Shown && !entry_of.empty() && IsOpaque(*object)) {
        covers.push_back({i, object});
      }
    }
    if (covers.empty()) return;
    for (const auto& object : objects) {
      const auto place = places.find(object.get());
      const auto entry = place == places.end() ? entry_of.end() : entry_of.find(place->second);
      if (entry == entry_of.end()) continue;
      const CJXQ_FloatRect &box = object->GetPaintedBox(), &old_box = entry->first->GetPaintedBox();
      for (size_t i = 0; i < covers.size(); ++i) {
        const Cover& cover = covers[i];
        const CJXQ_FloatRect& cover_box = cover.object->GetPaintedBox();
        if (cover.entry < entry->second || HiddenHeight(box, cover_box) == 0) continue;
        const bool is_newly_hidden = IsNewlyHidden(*object, old_box, cover_box);
        if (i < covers_below) {
          if (is_newly_hidden) place->second = cover.object;
        } else if (!object->IsText() || (!is_newly_hidden && IsOnOneLine(cover_box, box))) {
          break;
        } else if (is_newly_hidden && IsGroundWithRoom(cover.entry, box)) {
          place->second = cover.object;
        }
      }
    }
  }

  // Whether other texts stand on the object, and none of them at the height of the box.
  bool IsGroundWithRoom(size_t entry, const CJXQ_FloatRect& box) const {
    constexpr float kCloseLines = 0.25f;  // they may share so much of their height
    const CJXQPDF_PageObject& ground = *entries_[entry].object;
    if (!ground.IsPath()) return false;
    bool has_text = false;
    for (size_t i = entry + 1; i < entries_.size(); ++i) {
      if (entries_[i].state != State::Shown || !entries_[i].object->IsText()) continue;
      const CJXQ_FloatRect& text = entries_[i].object->GetPaintedBox();
      const CJXQ_PointF centre = text.Center();
      if (!ground.GetPaintedBox().ContainsPoint(centre.x, centre.y)) continue;
      if (std::min(text.top, box.top) - std::max(text.bottom, box.bottom) >
          kCloseLines * std::min(text.Height(), box.Height()))
        return false;
      has_text = true;
    }
    return has_text;
  }

  // Who opens or deletes thousands of texts asks once for each.
  bool IsUpToDate() const {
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

  static constexpr char kKey = 0;

  // Lies on the page, and tells the loans when that goes.
  struct Tie {
    explicit Tie(const std::shared_ptr<DrawingOrder>& page_order) : order(page_order) {}
    ~Tie() {
      if (const auto present = order.lock()) present->page_ = nullptr;
    }
    std::weak_ptr<DrawingOrder> order;
  };
  enum class State : uint8_t { Shown, Lent, Deleted };
  struct Entry {
    const CJXQPDF_PageObject* object;  // only compared: others may have destroyed it
    State state;
  };

  CJXQPDF_Page* page_ = nullptr;
  std::vector<Entry> entries_;
  std::optional<uint64_t> revision_;  // of the page's list when the entries were known to agree with it
};

ObjectLoan::ObjectLoan() = default;

ObjectLoan::ObjectLoan(ObjectLoan&& other) noexcept { *this = std::move(other); }

ObjectLoan& ObjectLoan::operator=(ObjectLoan&& other) noexcept {
  if (this == &other) return *this;
  GiveBack();
  order_ = std::move(other.order_);
  objects_ = std::exchange(other.objects_, {});
  shown_borrowed_ = std::exchange(other.shown_borrowed_, {});
  stand_ins_ = std::exchange(other.stand_ins_, {});
  places_ = std::exchange(other.places_, {});
  hidden_stand_ins_ = std::exchange(other.hidden_stand_ins_, {});
  shown_ = std::exchange(other.shown_, false);
  return *this;
}

ObjectLoan::~ObjectLoan() { GiveBack(); }

bool ObjectLoan::HasPage() const { return order_ && order_->page(); }

void ObjectLoan::Take(CJXQPDF_Page& page, std::span<CJXQPDF_PageObject* const> objects) {
  if (!order_) order_ = DrawingOrder::Of(page);
  if (order_->page() != &page || objects.empty()) return;
  for (auto& lent : order_->Lend(objects)) objects_.push_back(std::move(lent));
}

bool ObjectLoan::GiveBack() {
  const bool has_page = HasPage();
  if (shown_borrowed_.empty()) SetStandIns({});
  shown_borrowed_.clear();
  if (has_page) {
    order_->Return(std::exchange(objects_, {}));
  } else {
    objects_.clear();
  }
  order_.reset();
  return has_page;
}

void ObjectLoan::ShowBorrowed() {
  if (!shown_borrowed_.empty() || !HasPage()) return;
  SetStandIns({});
  for (const auto& object : objects_) shown_borrowed_.push_back(object.get());
  order_->Return(std::exchange(objects_, {}));
}

void ObjectLoan::SetStandIns(Objects stand_ins, const Places& places) {
  HideStandIns();
  places_.clear();
  for (size_t i = 0; i < std::min(places.size(), stand_ins.size()); ++i)
    places_.emplace(stand_ins[i].get(), places[i]);
  hidden_stand_ins_.clear();
  stand_ins_.clear();
  for (const auto& object : stand_ins) stand_ins_.push_back(object.get());
  hidden_stand_ins_ = std::move(stand_ins);
}

void ObjectLoan::ShowStandIns(CJXQPDF_Page& page) {
  if (shown_) return;
  if (!order_) order_ = DrawingOrder::Of(page);
  if (order_->page() != &page) return;
  std::vector<const CJXQPDF_PageObject*> borrowed;
  for (const auto& object : objects_) borrowed.push_back(object.get());
  for (const auto& [stand_in, place] : places_) borrowed.push_back(stand_in);
  Objects others = order_->InsertInPlaces(std::exchange(hidden_stand_ins_, {}), places_, objects_);
  order_->InsertBeside(std::move(others), borrowed, /*above=*/true);
  shown_ = true;
}

ObjectLoan::Objects ObjectLoan::ShowStandInsElsewhere(CJXQPDF_Page& page) {
  if (!order_) order_ = DrawingOrder::Of(page);
  if (shown_ || order_->page() != &page) return {};
  shown_ = true;
  return std::exchange(hidden_stand_ins_, {});
}

void ObjectLoan::HideStandIns() {
  if (!shown_borrowed_.empty()) {
    const std::vector<CJXQPDF_PageObject*> borrowed = std::exchange(shown_borrowed_, {});
    if (HasPage()) objects_ = order_->Lend(borrowed);
  }
  if (!std::exchange(shown_, false)) return;
  if (!HasPage()) return stand_ins_.clear();  // they have gone with it
  CJXQPDF_Page& page = *order_->page();
  // Those that somebody else has taken off the page meanwhile are his.
  std::erase_if(stand_ins_, [&](const CJXQPDF_PageObject* object) {
    const std::optional<size_t> index = page.GetObjectIndex(object);
    if (!index) return true;
    hidden_stand_ins_.push_back(page.RemoveObject(*index));
    return false;
  });
  order_->Forget(hidden_stand_ins_);
}

std::vector<CJXQPDF_PageObject*> ObjectLoan::GetAll() const {
  std::vector<CJXQPDF_PageObject*> all = stand_ins_;
  all.insert(all.end(), shown_borrowed_.begin(), shown_borrowed_.end());
  for (const auto& object : objects_) all.push_back(object.get());
  return all;
}

ObjectLoan::Objects ObjectLoan::TakeStandIns() {
  HideStandIns();
  stand_ins_.clear();
  return std::exchange(hidden_stand_ins_, {});
}

void ObjectLoan::PutBeside(CJXQPDF_Page& page, Objects objects,
                           std::span<const CJXQPDF_PageObject* const> neighbours, bool above) {
  DrawingOrder::Of(page)->InsertBeside(std::move(objects), neighbours, above);
}

ObjectLoan::KeptPlace ObjectLoan::KeepPlace(CJXQPDF_Page& page, const CJXQPDF_PageObject& object) {
  const auto order = DrawingOrder::Of(page);
  order->KeepPlace(object);
  return order;
}

bool ObjectLoan::PutBack(CJXQPDF_Page& page, std::unique_ptr<CJXQPDF_PageObject>& object) {
  return DrawingOrder::Of(page)->PutBack(object);
}

std::shared_ptr<void> ObjectLoan::Detach(CJXQPDF_Page& page) { return DrawingOrder::Detach(page); }

void ObjectLoan::Attach(CJXQPDF_Page& page, const std::shared_ptr<void>& detached) {
  DrawingOrder::Attach(page, std::static_pointer_cast<DrawingOrder>(detached));
}

void ObjectLoan::Replace(CJXQPDF_Page& page) {
  if (!shown_borrowed_.empty()) HideStandIns();
  ShowStandIns(page);
  shown_ = false;
  stand_ins_.clear();
  if (order_) order_->Forget(objects_);
  objects_.clear();
  order_.reset();
}

}  // namespace editors
