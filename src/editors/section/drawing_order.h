#pragma once

#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "editors/section/object_loan.h"

namespace editors {

// The objects of a page in drawing order, with those that are lent or deleted. It lasts as long as anything
// is lent or may come back, and learns from the page what others have changed there.
class ObjectLoan::DrawingOrder {
 public:
  // With `form` that of a form on the page, whose list that is.
  static std::shared_ptr<DrawingOrder> Of(CJXQPDF_Page& page, CJXQPDF_PageObjects* form = nullptr);
  // See ObjectLoan::Detach.
  static std::shared_ptr<DrawingOrder> Detach(CJXQPDF_Page& page);
  static void Attach(CJXQPDF_Page& page, const std::shared_ptr<DrawingOrder>& order);

  CJXQPDF_PageObjects* page() const { return page_; }  // null once it has gone

  // Takes the objects off the page, as far as it has them.
  Objects Lend(std::span<CJXQPDF_PageObject* const> objects);
  // Puts the objects back, each above what it stood on.
  void Return(Objects objects);

  // See ObjectLoan::PutBeside.
  void InsertBeside(Objects objects, std::span<const CJXQPDF_PageObject* const> neighbours, bool above);

  using PlaceOf = std::unordered_map<const CJXQPDF_PageObject*, const CJXQPDF_PageObject*>;

  // Puts those on the page that have a place, and returns the others. What would newly be hidden there comes
  // above that which hides it, as long as this lies below the topmost of the borrowed objects. A text that
  // was moved there comes above it as a whole, and wherever it lies.
  Objects InsertInPlaces(Objects objects, PlaceOf places, const Objects& borrowed, bool was_moved);

  // See ObjectLoan::KeepPlace and PutBack.
  void KeepPlace(const CJXQPDF_PageObject& object);
  bool PutBack(std::unique_ptr<CJXQPDF_PageObject>& object);

  // They will not return to their places.
  void Forget(const Objects& objects);

 private:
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
  struct Cover {  // something opaque on the page
    size_t entry;
    const CJXQPDF_PageObject* object;
  };

  void Update();
  // Who opens or deletes thousands of texts asks once for each.
  bool IsUpToDate() const;
  size_t CountShownBelow(std::vector<Entry>::const_iterator place) const;  // so many are on the page
  void RaiseHidden(const Objects& objects, const Objects& borrowed, bool was_moved, PlaceOf& places) const;
  const Cover* FindWhatHides(const CJXQPDF_PageObject& object, size_t old_entry,
                             std::span<const Cover> covers, size_t covers_below) const;
  bool IsGroundWithRoom(size_t entry, const CJXQ_FloatRect& box) const;

  static constexpr char kKey = 0;

  CJXQPDF_PageObjects* page_ = nullptr;
  std::vector<Entry> entries_;
  std::optional<uint64_t> revision_;  // of the page's list when the entries were known to agree with it
};

}  // namespace editors
