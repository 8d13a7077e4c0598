#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "base/work_limits.h"
#include "layout/basics/counted_ref.h"
#include "layout/basics/geometry.h"
#include "layout/basics/typed_store.h"
#include "layout/elements/fwd.h"
#include "layout/framework/recognize_options.h"

namespace layout {

using ContextRef = CJXQDFLR_RefCountRef<CJXQDFLR_RecognizeContext>;
using LinkRef = CJXQDFLR_RefCountRef<CJXQDFLR_PageObjectElement>;

// Everything that belongs to the recognition of one page: its settings, its results, and all its elements.
class CJXQDFLR_RecognizeContext final : public CJXQDFLR_RefCounted<CJXQDFLR_RecognizeContext> {
 public:
  // The page must outlive the context.
  explicit CJXQDFLR_RecognizeContext(CJXQPDF_Page& page, const CJXQDFLR_RecognizeOptions& options = {});
  ~CJXQDFLR_RecognizeContext();

  CJXQPDF_Page& page;
  CJXQDFLR_RecognizeOptions options;
  // The clockwise quarter turns, 0 to 3, that make the page upright: at first its "Rotate", then what the
  // parsing step finds. Page space follows it, so it is settled before the first element is made.
  int rotation;
  // By how many degrees the page's text is askew, counter-clockwise. The steps see the page levelled by that
  // angle; at the end it is 0 again, and all boxes are those of the page as it is.
  float askew = 0;
  std::vector<LinkRef> object_links;  // of the visible page objects and annotations, in painting order
  std::vector<LinkRef> form_links;
  CJXQDFLR_StructureElement* result_root = nullptr;
  // This pays for work that a crafted page could make endless; a unit is about one visit of an element. Who
  // finds it used up leaves things as they are.
  base::WorkBudget budget;

  Edition edition() const { return options.version; }

  // Leads from the page's user space to page space, and gives the page's box there: its lower left corner is
  // the origin.
  CJXQ_Matrix GetDisplayMatrix() const;
  // Its last part: from the page as it is to the levelled one.
  CJXQ_Matrix GetLevellingMatrix() const;
  CJXQDFLR_Rect GetPageRect() const;
  int GetPageIndex() const;  // -1 for a page without a document

  // Makes an element that lives as long as the context. Nobody deletes one; see Retire.
  template <std::derived_from<IJXQDFLR_Element> Element, class... Arguments>
  Element& New(Arguments&&... arguments) {
    auto made = std::make_unique<Element>(std::forward<Arguments>(arguments)...);
    Element& element = *made;
    elements_.push_back(std::move(made));
    return element;
  }

  // The job's one T, made on first use, from the context if it takes one: caches and services that several
  // steps share. They end before the elements do, the last made first.
  template <class T>
  T& PerJob() {
    return services_.Get<T>(*this);
  }

  // Rises whenever the children, the fixed box or the range of any element change.
  uint64_t edit_count() const { return edit_count_; }

 private:
  friend IJXQDFLR_Element;

  std::vector<std::unique_ptr<IJXQDFLR_Element>> elements_;
  TypedStore services_;
  uint64_t edit_count_ = 1;
  uint32_t elements_made_ = 0;
  mutable std::optional<int> page_index_;
};

// An answer about the tree, kept until anything in the tree changes.
template <class T>
class UntilEdited {
 public:
  template <class Compute>
  const T& Get(const CJXQDFLR_RecognizeContext& context, Compute compute) {
    if (edit_count_ != context.edit_count()) {
      value_ = compute();
      edit_count_ = context.edit_count();
    }
    return value_;
  }
  // Serves answers that are added one by one: they are empty again after every change.
  T& Current(const CJXQDFLR_RecognizeContext& context) {
    if (edit_count_ != context.edit_count()) value_ = {};
    edit_count_ = context.edit_count();
    return value_;
  }

 private:
  T value_{};
  uint64_t edit_count_ = 0;
};

}  // namespace layout
