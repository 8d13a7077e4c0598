#include "editors/section/object_loan.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace editors {
namespace {

std::unordered_set<const CJXQPDF_PageObject*> AddressesOf(const ObjectLoan::Objects& objects) {
  std::unordered_set<const CJXQPDF_PageObject*> addresses;
  for (const auto& object : objects) addresses.insert(object.get());
  return addresses;
}

void DestroyAll(ObjectLoan::Objects& objects) {
  for (auto& object : std::exchange(objects, {})) CJXQPDF_PageObject::Destroy(std::move(object));
}

}  // namespace

// The objects of a page in drawing order, with those that are lent. It lasts as long as anything is lent, and
// learns from the page what others have changed there.
class ObjectLoan::DrawingOrder {
 public:
  static std::shared_ptr<DrawingOrder> Of(CJXQPDF_Page& page) {
    static constexpr char kKey = 0;
    auto* const tie = page.GetPrivateData<Tie>(&kKey);
    if (tie) {
      if (auto order = tie->order.lock()) return order;
      page.RemovePrivateData(&kKey);
    }
    auto order = std::make_shared<DrawingOrder>();
    order->page_ = &page;
    page.SetPrivateData(&kKey, std::make_shared<Tie>(order));
    return order;
  }

  CJXQPDF_Page* page() const { return page_; }

  Objects Lend(std::span<CJXQPDF_PageObject* const> objects) {
    Update();
    std::unordered_map<const CJXQPDF_PageObject*, std::unique_ptr<CJXQPDF_PageObject>> taken;
    for (const CJXQPDF_PageObject* const object : objects) taken.emplace(object, nullptr);
    size_t index = 0;
    for (Entry& entry : entries_) {
      const auto found = entry.is_lent ? taken.end() : taken.find(entry.object);
      if (found != taken.end()) {
        page_->UnregisterObject(entry.object);
        found->second = page_->RemoveObject(index);
        entry.is_lent = true;
      } else if (!entry.is_lent) {
        ++index;
      }
    }
    Objects lent;
    for (const CJXQPDF_PageObject* const object : objects) {
      if (auto& found = taken[object]) lent.push_back(std::move(found));
    }
    return lent;
  }

  void Update() {
    // What is lent follows the object below it, wherever that may have gone.
    std::unordered_map<const CJXQPDF_PageObject*, std::vector<const CJXQPDF_PageObject*>> lent_above;
    const auto on_page = AddressesOf(page_->GetObjects());
    const CJXQPDF_PageObject* below = nullptr;
    for (const Entry& entry : entries_) {
      if (entry.is_lent) {
        lent_above[below].push_back(entry.object);
      } else if (on_page.contains(entry.object)) {
        below = entry.object;
      }
    }
    entries_.clear();
    const auto add_lent = [&](const CJXQPDF_PageObject* place) {
      const auto found = lent_above.find(place);
      if (found == lent_above.end()) return;
      for (const CJXQPDF_PageObject* lent : found->second) entries_.push_back({lent, true});
    };
    add_lent(nullptr);
    for (const auto& object : page_->GetObjects()) {
      entries_.push_back({object.get(), false});
      add_lent(object.get());
    }
  }

  // Puts the objects back, each above what it stood on.
  void Return(Objects objects) {
    Update();
    std::unordered_map<const CJXQPDF_PageObject*, std::unique_ptr<CJXQPDF_PageObject>> returning;
    for (auto& object : objects) returning.emplace(object.get(), std::move(object));
    size_t index = 0;
    for (Entry& entry : entries_) {
      const auto found = entry.is_lent ? returning.find(entry.object) : returning.end();
      if (found != returning.end()) {
        page_->InsertObject(index, std::move(found->second));
        entry.is_lent = false;
      }
      if (!entry.is_lent) ++index;
    }
  }

  void InsertBeside(Objects objects, std::span<const CJXQPDF_PageObject* const> neighbours, bool above) {
    Update();
    const std::unordered_set<const CJXQPDF_PageObject*> sought(neighbours.begin(), neighbours.end());
    const auto is_sought = [&](const Entry& entry) { return sought.contains(entry.object); };
    auto place = std::ranges::find_if(entries_, is_sought);
    if (above && place != entries_.end())
      place = std::find_if(entries_.rbegin(), entries_.rend(), is_sought).base();
    size_t index = std::count_if(entries_.begin(), place, [](const Entry& entry) { return !entry.is_lent; });
    std::vector<Entry> inserted;
    for (auto& object : objects) {
      inserted.push_back({object.get(), false});
      page_->InsertObject(index++, std::move(object));
    }
    entries_.insert(place, inserted.begin(), inserted.end());
  }

  void Forget(const Objects& objects) {
    const auto gone = AddressesOf(objects);
    std::erase_if(entries_, [&](const Entry& entry) { return entry.is_lent && gone.contains(entry.object); });
  }

 private:
  // Lies on the page, and tells the loans when that goes.
  struct Tie {
    explicit Tie(const std::shared_ptr<DrawingOrder>& page_order) : order(page_order) {}
    ~Tie() {
      if (const auto present = order.lock()) present->page_ = nullptr;
    }
    std::weak_ptr<DrawingOrder> order;
  };
  struct Entry {
    const CJXQPDF_PageObject* object;  // only compared: others may have destroyed it
    bool is_lent;
  };

  CJXQPDF_Page* page_ = nullptr;
  std::vector<Entry> entries_;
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
  hidden_stand_ins_ = std::exchange(other.hidden_stand_ins_, {});
  shown_ = std::exchange(other.shown_, false);
  return *this;
}

ObjectLoan::~ObjectLoan() { GiveBack(); }

bool ObjectLoan::HasPage() const { return order_ && order_->page(); }

void ObjectLoan::Take(CJXQPDF_Page& page, std::span<CJXQPDF_PageObject* const> objects) {
  if (!order_) order_ = DrawingOrder::Of(page);
  if (order_->page() != &page) return;
  for (auto& lent : order_->Lend(objects)) objects_.push_back(std::move(lent));
}

bool ObjectLoan::GiveBack() {
  const bool has_page = HasPage();
  if (shown_borrowed_.empty()) SetStandIns({});
  shown_borrowed_.clear();
  if (has_page) {
    order_->Return(std::exchange(objects_, {}));
  } else {
    DestroyAll(objects_);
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

void ObjectLoan::SetStandIns(Objects stand_ins) {
  HideStandIns();
  DestroyAll(hidden_stand_ins_);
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
  order_->InsertBeside(std::exchange(hidden_stand_ins_, {}), borrowed, /*above=*/true);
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
    page.UnregisterObject(object);
    hidden_stand_ins_.push_back(page.RemoveObject(*index));
    return false;
  });
  order_->Update();  // what is lent must not follow them to another place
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

void ObjectLoan::Replace(CJXQPDF_Page& page) {
  if (!shown_borrowed_.empty()) HideStandIns();
  ShowStandIns(page);
  shown_ = false;
  stand_ins_.clear();
  if (order_) order_->Forget(objects_);
  DestroyAll(objects_);
  order_.reset();
}

}  // namespace editors
