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
  for (const auto& object : std::views::reverse(objects)) objects_.push_back(object.get());
  std::ranges::stable_sort(objects_, {}, &CPDFSDK_PageObject::GetLayerOrder);
  if (options_.focus_in_place) return;
  const auto found = std::ranges::find(objects_, focus);
  if (found != objects_.end()) std::rotate(objects_.begin(), found, found + 1);
}

CPDFSDK_PageObject* CPDFSDK_PageObjectIterator::Step(const CPDFSDK_PageObject* object, bool forward) const {
  if (objects_.empty()) return nullptr;
  CPDFSDK_PageObject* const first = forward ? objects_.front() : objects_.back();
  const auto found = std::ranges::find(objects_, object);
  if (found == objects_.end()) return first;
  if (object == (forward ? objects_.back() : objects_.front())) return options_.wrap ? first : nullptr;
  return forward ? *(found + 1) : *(found - 1);
}
