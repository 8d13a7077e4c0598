#include "editors/section/object_loan.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "editors/section/drawing_order.h"

namespace editors {

ObjectLoan::ObjectLoan() = default;

ObjectLoan::ObjectLoan(ObjectLoan&& other) noexcept { *this = std::move(other); }

ObjectLoan& ObjectLoan::operator=(ObjectLoan&& other) noexcept {
  if (this == &other) return *this;
  // What this loan still holds goes back to its page before the members are overwritten. The other
  // is left empty, so its destructor returns nothing.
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
  // Borrowed objects that are shown are on the page already. SetStandIns would take them off
  // again, so then it is enough to forget the pointers.
  if (shown_borrowed_.empty()) SetStandIns({});
  shown_borrowed_.clear();
  if (has_page) {
    order_->Return(std::exchange(objects_, {}));
  } else {
    // Without a page there is nowhere to return them to, and they are destroyed.
    objects_.clear();
  }
  order_.reset();
  return has_page;
}

void ObjectLoan::ShowBorrowed() {
  if (!shown_borrowed_.empty() || !HasPage()) return;
  SetStandIns({});
  // The pointers are noted before ownership goes to the page, for HideStandIns borrows the objects
  // again by them.
  for (const auto& object : objects_) shown_borrowed_.push_back(object.get());
  order_->Return(std::exchange(objects_, {}));
}

void ObjectLoan::SetStandIns(Objects stand_ins, const Places& places) {
  // The old ones must come off the page while stand_ins_ still tells which they are.
  HideStandIns();
  places_.clear();
  for (size_t i = 0; i < std::min(places.size(), stand_ins.size()); ++i)
    places_.emplace(stand_ins[i].get(), places[i]);
  hidden_stand_ins_.clear();
  stand_ins_.clear();
  for (const auto& object : stand_ins) stand_ins_.push_back(object.get());
  hidden_stand_ins_ = std::move(stand_ins);
}

void ObjectLoan::ShowStandIns(CJXQPDF_Page& page, bool was_moved) {
  if (shown_) return;
  if (!order_) order_ = DrawingOrder::Of(page);
  if (order_->page() != &page) return;
  std::vector<const CJXQPDF_PageObject*> borrowed;
  for (const auto& object : objects_) borrowed.push_back(object.get());
  for (const auto& [stand_in, place] : places_) borrowed.push_back(stand_in);
  Objects others = order_->InsertInPlaces(std::exchange(hidden_stand_ins_, {}), places_, objects_, was_moved);
  order_->InsertBeside(std::move(others), borrowed, /*above=*/true);
  shown_ = true;
}

ObjectLoan::Objects ObjectLoan::ShowStandInsElsewhere(CJXQPDF_Page& page) {
  if (!order_) order_ = DrawingOrder::Of(page);
  if (shown_ || order_->page() != &page) return {};
  // The caller now owns them and puts them on the page. Marked as shown, they are found there by
  // HideStandIns later.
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
  CJXQPDF_PageObjects& page = *order_->page();
  // Those that somebody else has taken off the page meanwhile are his.
  std::erase_if(stand_ins_, [&](const CJXQPDF_PageObject* object) {
    // The index is looked up anew each time, as every removal shifts those behind it.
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
  // Brings shown ones back into ownership first; those taken off the page by others are not among
  // the result.
  HideStandIns();
  stand_ins_.clear();
  return std::exchange(hidden_stand_ins_, {});
}

void ObjectLoan::PutBeside(CJXQPDF_Page& page, Objects objects,
                           std::span<const CJXQPDF_PageObject* const> neighbours, bool above,
                           CJXQPDF_PageObjects* form) {
  DrawingOrder::Of(page, form)->InsertBeside(std::move(objects), neighbours, above);
}

ObjectLoan::KeptPlace ObjectLoan::KeepPlace(CJXQPDF_Page& page, const CJXQPDF_PageObject& object,
                                            CJXQPDF_PageObjects* form) {
  const auto order = DrawingOrder::Of(page, form);
  order->KeepPlace(object);
  return order;
}

bool ObjectLoan::PutBack(CJXQPDF_Page& page, std::unique_ptr<CJXQPDF_PageObject>& object,
                         CJXQPDF_PageObjects* form) {
  return DrawingOrder::Of(page, form)->PutBack(object);
}

std::shared_ptr<void> ObjectLoan::Detach(CJXQPDF_Page& page) { return DrawingOrder::Detach(page); }

void ObjectLoan::Attach(CJXQPDF_Page& page, const std::shared_ptr<void>& detached) {
  // The cast checks nothing, so only what Detach returned may be passed.
  DrawingOrder::Attach(page, std::static_pointer_cast<DrawingOrder>(detached));
}

void ObjectLoan::Replace(CJXQPDF_Page& page) {
  // Borrowed objects that are shown have to come off the page again, or they would stay on it.
  if (!shown_borrowed_.empty()) HideStandIns();
  ShowStandIns(page);
  shown_ = false;
  stand_ins_.clear();
  if (order_) order_->Forget(objects_);
  objects_.clear();
  order_.reset();
}

}  // namespace editors
