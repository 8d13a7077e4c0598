/*
 * Keeps the objects of a page or form in an owning list and drives the parser for their content.
 * BeginParsing only stores the parser, ContinueParse runs it, if need be over several calls, and
 * ClearContent goes back to the start. Changes to the list call ForgetPlaces, which drops the
 * lookup table that GetObjectIndex builds on demand.
 */
#include "pdf/page/page_objects.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <utility>

#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/page/content/content_parser.h"

CJXQPDF_PageObjects::CJXQPDF_PageObjects() = default;

// Cleared while the members still exist, because destroy callbacks may look at the list.
CJXQPDF_PageObjects::~CJXQPDF_PageObjects() { ClearContent(); }

void CJXQPDF_PageObjects::ClearContent() {
  parser_.reset();
  parse_state_ = pdf::ParseState::NotParsed;
  completely_parsed_ = has_lost_content_ = false;
  // The index holds bare pointers, which would dangle once the objects are gone.
  object_index_.clear();
  ForgetPlaces();
  // A destroy callback that looks at the list finds it empty, not full of holes.
  for (auto& object : std::exchange(objects_, {})) object.reset();
}

void CJXQPDF_PageObjects::BeginParsing(std::unique_ptr<CJXQPDF_ContentParser> parser) {
  parser_ = std::move(parser);
  parse_state_ = pdf::ParseState::Parsing;
}

void CJXQPDF_PageObjects::ContinueParse(IJXQ_Pause* pause) {
  // There is no parser before BeginParsing or after the end, so such calls do nothing.
  if (!parser_) return;
  parser_->Continue(pause);
  if (parser_->GetStatus() != CJXQPDF_ContentParser::Status::Done) return;
  completely_parsed_ = parser_->IsCompletelyParsed();
  has_lost_content_ = parser_->HasLostContent();
  parse_state_ = pdf::ParseState::Parsed;
  parser_.reset();
}

void CJXQPDF_PageObjects::LoadTransparencyInfo() {
  const CJXQPDF_Dictionary* group = dictionary_ ? dictionary_->GetDictFor("Group") : nullptr;
  if (!group || group->GetConstStringFor("S") != "Transparency") return;
  transparency_.group = true;
  // Flags are only switched on here; what was set before the call stays set.
  transparency_.isolated |= group->GetIntegerFor("I") != 0;
  transparency_.knockout |= group->GetIntegerFor("K") != 0;
}

CJXQPDF_PageObject* CJXQPDF_PageObjects::GetObjectAtIndex(size_t index) const {
  return index < objects_.size() ? objects_[index].get() : nullptr;
}

std::optional<size_t> CJXQPDF_PageObjects::GetObjectIndex(const CJXQPDF_PageObject* object) const {
  constexpr size_t kSearchesWorthAnIndex = 16;
  // The table is built only after much searching, with 50 objects after more than 800 steps.
  // Looking up each object in turn reaches 820 at index 40, so the lookup after that builds it.
  if (places_.empty() && steps_of_search_ > kSearchesWorthAnIndex * objects_.size()) {
    for (size_t i = 0; i < objects_.size(); ++i) places_.emplace(objects_[i].get(), i);
  }
  if (!places_.empty()) {
    const auto known = places_.find(object);
    return known == places_.end() ? std::nullopt : std::optional(known->second);
  }
  // Who adds one object after the other asks for the last.
  if (!objects_.empty() && objects_.back().get() == object) return objects_.size() - 1;
  const auto found = std::ranges::find(objects_, object, &ObjectList::value_type::get);
  // A find at index 7 costs 7 steps, a miss the whole length of the list.
  steps_of_search_ += found - objects_.begin();
  if (found == objects_.end()) return std::nullopt;
  return found - objects_.begin();
}

CJXQ_FloatRect CJXQPDF_PageObjects::CalcBoundingBox() const {
  if (objects_.empty()) return {};
  constexpr float kFarAway = 1'000'000;
  // Starts inside out, so that the first object's edges replace these values.
  CJXQ_FloatRect box{kFarAway, -kFarAway, kFarAway, -kFarAway};
  for (const auto& object : objects_) {
    box.left = std::min(box.left, object->GetPaintedBox().left);
    box.right = std::max(box.right, object->GetPaintedBox().right);
    box.bottom = std::min(box.bottom, object->GetPaintedBox().bottom);
    box.top = std::max(box.top, object->GetPaintedBox().top);
  }
  return box;
}

CJXQPDF_PageObject& CJXQPDF_PageObjects::InsertObject(size_t index,
                                                      std::unique_ptr<CJXQPDF_PageObject> object) {
  ForgetPlaces();
  // A deleted object that comes back needs again what it had given up.
  if (const CJXQPDF_Object* const resource = document_ ? object->GetResource() : nullptr)
    document_->GetService<pdf::RemovedObjects>().SetResourceExcluded(*resource, false);
  const auto offset = static_cast<std::ptrdiff_t>(std::min(index, objects_.size()));
  return **objects_.insert(objects_.begin() + offset, std::move(object));
}

std::unique_ptr<CJXQPDF_PageObject> CJXQPDF_PageObjects::RemoveObject(size_t index) {
  if (index >= objects_.size()) return nullptr;
  ForgetPlaces();
  // Moved out before the erase, which then drops an empty pointer: the object lives on with the
  // caller and its destroy callback doesn't run yet.
  std::unique_ptr<CJXQPDF_PageObject> object = std::move(objects_[index]);
  objects_.erase(objects_.begin() + static_cast<std::ptrdiff_t>(index));
  UnregisterObject(object.get());
  return object;
}

CJXQPDF_PageObjects::ObjectList CJXQPDF_PageObjects::RemoveObjects(
    const std::unordered_set<const CJXQPDF_PageObject*>& objects) {
  ObjectList result;
  // The minmax below needs at least one element.
  if (objects.empty()) return result;
  ForgetPlaces();
  // Mostly a few are taken from a page of thousands: hardly any of these lie between them in memory.
  const auto [first, last] = std::ranges::minmax(objects, std::less());
  const auto is_removed = [&, first = first, last = last](const std::unique_ptr<CJXQPDF_PageObject>& object) {
    // The address range can rule an object out without a hash lookup. std::less orders even
    // unrelated pointers, which a plain < doesn't promise.
    return !std::less()(object.get(), first) && !std::less()(last, object.get()) &&
           objects.contains(object.get());
  };
  // The slot that the next staying object moves into; it has been emptied by then, so the move
  // destroys nothing. Taking B and D from A B C D starts at B, moves C there and erases from the
  // third slot on.
  auto kept = std::ranges::find_if(objects_, is_removed);
  for (auto object = kept; object != objects_.end(); ++object) {
    if (is_removed(*object)) {
      UnregisterObject(object->get());
      result.push_back(std::move(*object));
    } else {
      *kept++ = std::move(*object);
    }
  }
  objects_.erase(kept, objects_.end());
  return result;
}
