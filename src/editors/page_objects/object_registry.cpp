/*
 * Chooses the wrapper class for a page object by its kind, and walks the wrapped objects of a page
 * in a fixed order. Handlers are looked up by type name, with the plain CPDFSDK_PageObject for
 * kinds that have none. The iterator must be rebuilt when the objects change, as it keeps bare
 * pointers in the order set by Rebuild.
 */
#include "editors/page_objects/object_registry.h"

#include <algorithm>
#include <ranges>

#include "editors/page_objects/shape_object.h"
#include "editors/page_objects/text_editing.h"

namespace {

template <class Wrapper>
class PageObjectHandler final : public IPDFSDK_PageObjectHandler {
 public:
  PageObjectHandler(std::string_view type, std::string_view name) : type_(type), name_(name) {}
  std::string_view GetType() const override { return type_; }
  std::string_view GetName() const override { return name_; }
  std::shared_ptr<CPDFSDK_PageObject> NewPageObject(CJXQPDF_PageObject& object,
                                                    CPDFSDK_ViewPage& view) const override {
    return std::make_shared<Wrapper>(object, view);
  }

 private:
  // Views, not copies: the strings must outlive the handler, as literals do.
  const std::string_view type_, name_;
};

using CPDFSDK_TextPageObjecHandler = PageObjectHandler<CPDFSDK_TextPageObject>;
using CPDFSDK_GeometryPageObjecHandler = PageObjectHandler<CPDFSDK_GeometryPageObject>;
using CPDFSDK_ShadingPageObjecHandler = PageObjectHandler<CPDFSDK_GeometryPageObject>;

}  // namespace

CPDFSDK_PageObjectHandlerMgr::CPDFSDK_PageObjectHandlerMgr() {
  Register(std::make_unique<CPDFSDK_TextPageObjecHandler>("TextObject", "TextObjectHandler"));
  Register(std::make_unique<CPDFSDK_GeometryPageObjecHandler>("PathObject", "PathObjectHandler"));
  Register(std::make_unique<CPDFSDK_ShadingPageObjecHandler>("ShadingObject", "ShadingObjectHandler"));
}

void CPDFSDK_PageObjectHandlerMgr::Register(std::unique_ptr<IPDFSDK_PageObjectHandler> handler) {
  handlers_.push_back(std::move(handler));
}

const IPDFSDK_PageObjectHandler* CPDFSDK_PageObjectHandlerMgr::FindHandler(std::string_view type) const {
  // Searched from the back, so a handler registered later replaces an earlier one of the same
  // type.
  for (const auto& handler : std::views::reverse(handlers_)) {
    if (handler->GetType() == type) return handler.get();
  }
  return nullptr;
}

std::shared_ptr<CPDFSDK_PageObject> CPDFSDK_PageObjectHandlerMgr::CreatePageObject(
    CJXQPDF_PageObject& object, CPDFSDK_ViewPage& view) const {
  const IPDFSDK_PageObjectHandler* const handler = FindHandler(CPDFSDK_PageObject::GetKindName(object));
  return handler ? handler->NewPageObject(object, view) : std::make_shared<CPDFSDK_PageObject>(object, view);
}

void CPDFSDK_PageObjectIterator::Rebuild(const Objects& objects, const CPDFSDK_PageObject* focus) {
  objects_.clear();
  // Reversed before a stable sort, so that within one layer order the later object comes first.
  for (const auto& object : std::views::reverse(objects)) objects_.push_back(object.get());
  std::ranges::stable_sort(objects_, {}, &CPDFSDK_PageObject::GetLayerOrder);
  if (options_.focus_in_place) return;
  const auto found = std::ranges::find(objects_, focus);
  // Moves the focus to the front and keeps the rest in order: with C in focus, A, B, C, D becomes
  // C, A, B, D.
  if (found != objects_.end()) std::rotate(objects_.begin(), found, found + 1);
}

// A negative position means not started. Going forward over three objects gives 0, 1, 2 and then
// null, or 0 again with wrap; after null the next call starts anew. A position beyond a list that
// has shrunk counts as the end.
CPDFSDK_PageObject* CPDFSDK_PageObjectIterator::Step(int& position, bool forward) const {
  const int last = Count() - 1, first_step = forward ? 0 : last, last_step = forward ? last : 0;
  const bool is_at_end = position == last_step || position > last;
  if (position >= 0 && !is_at_end) {
    position += forward ? 1 : -1;
  } else {
    position = position < 0 || options_.wrap ? first_step : -1;
  }
  if (objects_.empty()) position = -1;
  return position < 0 ? nullptr : objects_[position];
}

CPDFSDK_PageObject* CPDFSDK_PageObjectIterator::StepFrom(const CPDFSDK_PageObject* object,
                                                         bool forward) const {
  const auto found = std::ranges::find(objects_, object);
  // An object that is not in the list starts the walk at the first or last one.
  int position = found == objects_.end() ? -1 : static_cast<int>(found - objects_.begin());
  return Step(position, forward);
}
