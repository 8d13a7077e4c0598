#pragma once

// Which elements cover which rows of pixels: the content of a table, without what draws its lines. Cheap to
// copy, and never changed in place.

#include <memory>
#include <vector>

#include "layout/basics/ranges.h"
#include "layout/elements/fwd.h"

namespace layout {

class RowContent {
 public:
  struct Entry {
    CJXQDFLR_ContentElement* element;
    CJXQDFLR_IntRange rows;

    bool operator==(const Entry&) const = default;
  };

  RowContent() = default;
  // Takes the entries in drawing order. An element that covers touching rows more than once counts once.
  explicit RowContent(std::vector<Entry> entries);

  bool IsEmpty() const { return !data_; }
  std::span<const Entry> Entries() const;
  CJXQDFLR_IntRange Rows() const;

  // Returns what covers any of these rows, with the rows that it covers among them. An element weighs as many
  // rows as it covers.
  std::vector<Entry> In(CJXQDFLR_IntRange rows) const;
  // The same, each element once.
  ElementList ElementsIn(CJXQDFLR_IntRange rows) const;

  // Leaves out the other rows. What sticks in from above or below loses its place in the first or last row.
  RowContent Within(CJXQDFLR_IntRange rows) const;
  RowContent Without(ElementSpan elements) const;
  RowContent With(std::span<const Entry> more) const;

  // The identity is equal for copies only.
  const void* identity() const { return data_.get(); }

 private:
  struct Data;
  std::shared_ptr<const Data> data_;
};

}  // namespace layout
