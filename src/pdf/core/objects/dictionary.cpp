// The dictionary among the basic objects of a PDF file; see object.h.

#include <unordered_map>
#include <utility>

#include "pdf/core/objects/indirect_objects.h"
#include "pdf/core/objects/object.h"

namespace {

constexpr size_t kUsualKeyCount = 4;
// Up to this many keys are found by a scan; one more brings the index.
constexpr size_t kMaxKeysWithoutIndex = 24;
constexpr size_t kMaxRetiredValues = 1000;

// With a holder, the container becomes an indirect object and the dictionary stores only a
// reference to it; without one, the dictionary owns it. Either way the caller gets the container
// itself, ready to fill.
template <class T>
T* SetNewContainer(CJXQPDF_Dictionary& dictionary, std::string_view key, CJXQPDF_IndirectObjects* holder) {
  dictionary.MarkChanged();
  if (!holder) return dictionary.SetFor(key, std::make_unique<T>());
  T* const container = holder->AddIndirectObject(std::make_unique<T>());
  dictionary.SetReferenceFor(key, holder, container->GetObjNum());
  return container;
}

}  // namespace

// Made only when a dictionary outgrows kMaxKeysWithoutIndex or a value is replaced or dropped
// through Store. The index maps a key to its position in entries_. Retired values are kept because
// getters hand out raw pointers, which would otherwise dangle as soon as a value was replaced.
struct CJXQPDF_Dictionary::Extras {
  std::unordered_map<std::string, size_t, base::StringHash, std::equal_to<>> index;  // all keys, or none
  std::vector<pdf::ObjectPtr> retired;
};

CJXQPDF_Dictionary::CJXQPDF_Dictionary() : CJXQPDF_Object(kType) {}
// Defined here because Extras must be complete where its owner destroys it.
CJXQPDF_Dictionary::~CJXQPDF_Dictionary() = default;

// Returns size() for an absent key. An empty index means that it is not in use, not that there are
// no keys.
size_t CJXQPDF_Dictionary::Find(std::string_view key) const {
  if (extras_ && !extras_->index.empty()) {
    const auto found = extras_->index.find(key);
    return found == extras_->index.end() ? size() : found->second;
  }
  size_t position = 0;
  while (position < size() && entries_[position].key != key) ++position;
  return position;
}

CJXQPDF_Object* CJXQPDF_Dictionary::GetObjectFor(std::string_view key) const {
  const size_t position = Find(key);
  return position < size() ? entries_[position].value.get() : nullptr;
}

// Null means either no such key or a reference that leads nowhere.
CJXQPDF_Object* CJXQPDF_Dictionary::GetDirectObjectFor(std::string_view key) const {
  const CJXQPDF_Object* value = GetObjectFor(key);
  return value ? value->GetDirect() : nullptr;
}

CJXQPDF_Array* CJXQPDF_Dictionary::GetArrayFor(std::string_view key) const {
  return ToArray(GetDirectObjectFor(key));
}

CJXQPDF_Dictionary* CJXQPDF_Dictionary::GetDictFor(std::string_view key) const {
  const CJXQPDF_Object* value = GetObjectFor(key);
  return value ? value->GetDict() : nullptr;
}

CJXQPDF_Dictionary* CJXQPDF_Dictionary::GetDictObjectFor(std::string_view key) const {
  return pdf::As<CJXQPDF_Dictionary>(GetDirectObjectFor(key));
}

CJXQPDF_Stream* CJXQPDF_Dictionary::GetStreamFor(std::string_view key) const {
  return pdf::As<CJXQPDF_Stream>(GetDirectObjectFor(key));
}

CJXQ_WideString CJXQPDF_Dictionary::GetUnicodeTextFor(std::string_view key,
                                                      std::optional<int> code_page) const {
  const CJXQPDF_Object* value = GetDirectObjectFor(key);
  return value ? value->GetUnicodeText(code_page) : CJXQ_WideString();
}

CJXQ_FloatRect CJXQPDF_Dictionary::GetRectFor(std::string_view key) const {
  const CJXQPDF_Array* array = GetArrayFor(key);
  return array ? array->GetRect() : CJXQ_FloatRect();
}

CJXQ_Matrix CJXQPDF_Dictionary::GetMatrixFor(std::string_view key) const {
  const CJXQPDF_Array* array = GetArrayFor(key);
  return array ? array->GetMatrix() : CJXQ_Matrix();
}

// The fallback stands in for a missing key only; a value of another type still answers through
// GetInteger.
int CJXQPDF_Dictionary::GetIntegerForOr(std::string_view key, int fallback) const {
  const CJXQPDF_Object* value = GetObjectFor(key);
  return value ? value->GetInteger() : fallback;
}

float CJXQPDF_Dictionary::GetNumberForOr(std::string_view key, float fallback) const {
  const CJXQPDF_Object* value = GetObjectFor(key);
  return value ? value->GetNumber() : fallback;
}

CJXQ_ByteString CJXQPDF_Dictionary::GetStringForOr(std::string_view key, std::string_view fallback) const {
  const CJXQPDF_Object* value = GetObjectFor(key);
  return value ? value->GetString() : CJXQ_ByteString(fallback);
}

std::string_view CJXQPDF_Dictionary::GetConstStringForOr(std::string_view key,
                                                         std::string_view fallback) const {
  const CJXQPDF_Object* value = GetObjectFor(key);
  return value ? value->GetConstString() : fallback;
}

// Unlike the numeric getters, this falls back also when the value is not a boolean.
bool CJXQPDF_Dictionary::GetBooleanForOr(std::string_view key, bool fallback) const {
  const auto* boolean = pdf::As<CJXQPDF_Boolean>(GetObjectFor(key));
  return boolean ? boolean->GetValue() : fallback;
}

CJXQPDF_Dictionary::Extras& CJXQPDF_Dictionary::GetExtras() {
  if (!extras_) extras_ = std::make_unique<Extras>();
  return *extras_;
}

void CJXQPDF_Dictionary::Retire(pdf::ObjectPtr object) {
  if (!object) return;
  std::vector<pdf::ObjectPtr>& retired = GetExtras().retired;
  // Bounds the memory: at 1001 values the next call frees them all, so a pointer to a replaced
  // value must not be kept for long.
  if (retired.size() > kMaxRetiredValues) retired.clear();
  retired.push_back(std::move(object));
}

// Takes ownership of the object; null removes the key. An existing key keeps its position, so the
// index needs no change then.
void CJXQPDF_Dictionary::Store(std::string_view key, pdf::ObjectPtr object) {
  if (!object) return Retire(RemoveFor(key));
  if (const size_t position = Find(key); position < size()) {
    return Retire(std::exchange(entries_[position].value, std::move(object)));
  }
  if (entries_.empty()) entries_.reserve(kUsualKeyCount);
  entries_.push_back({std::string(key), std::move(object)});

  if (size() > kMaxKeysWithoutIndex) {
    auto& index = GetExtras().index;
    // The 25th key finds the index empty and enters all 25; after that, index.size() is the
    // position of the new key and the loop runs once.
    for (size_t position = index.size(); position < size(); ++position) {
      index.emplace(entries_[position].key, position);
    }
  }
}

// Hands the value to the caller instead of retiring it, and keeps the order of the other entries.
pdf::ObjectPtr CJXQPDF_Dictionary::RemoveFor(std::string_view key) {
  const size_t position = Find(key);
  if (position == size()) return nullptr;

  // Going from 25 keys to 24 empties the index, and Find scans again.
  if (extras_ && size() - 1 <= kMaxKeysWithoutIndex) {
    extras_->index.clear();
  } else if (extras_) {
    // Must come before the entry is erased, as it reads the entry's key. The loop then follows the
    // shift to come: with position 3 removed, 7 becomes 6 and 2 stays.
    extras_->index.erase(entries_[position].key);
    for (auto& [other_key, other_position] : extras_->index) other_position -= other_position > position;
  }
  pdf::ObjectPtr value = std::move(entries_[position].value);
  entries_.erase(entries_.begin() + position);
  return value;
}

// An existing new_key keeps its place and its old value is retired; otherwise the value moves to
// the end of the entries. Without old_key nothing happens.
void CJXQPDF_Dictionary::ReplaceKey(std::string_view old_key, std::string_view new_key) {
  const std::string key(new_key);  // the view may be of an entry that is about to move
  if (pdf::ObjectPtr value = RemoveFor(old_key)) Store(key, std::move(value));
}

void CJXQPDF_Dictionary::SetBooleanFor(std::string_view key, bool value) {
  Store(key, std::make_unique<CJXQPDF_Boolean>(value));
}

void CJXQPDF_Dictionary::SetIntegerFor(std::string_view key, int value) {
  Store(key, std::make_unique<CJXQPDF_Number>(value));
}

void CJXQPDF_Dictionary::SetNumberFor(std::string_view key, float value) {
  Store(key, std::make_unique<CJXQPDF_Number>(value));
}

void CJXQPDF_Dictionary::SetNameFor(std::string_view key, std::string_view name) {
  Store(key, NewPdfName(name));
}

void CJXQPDF_Dictionary::SetStringFor(std::string_view key, std::string_view bytes) {
  Store(key, NewPdfString(bytes));
}

void CJXQPDF_Dictionary::SetUnicodeTextFor(std::string_view key, std::u16string_view text) {
  Store(key, NewPdfStringFromText(text));
}

void CJXQPDF_Dictionary::SetReferenceFor(std::string_view key, CJXQPDF_IndirectObjects* holder,
                                         uint32_t number) {
  Store(key, NewPdfReference(holder, number));
}

// Writes the order that GetRect reads: left, bottom, right, top.
void CJXQPDF_Dictionary::SetRectFor(std::string_view key, const CJXQ_FloatRect& rect) {
  auto array = NewPdfArray();
  for (const float value : {rect.left, rect.bottom, rect.right, rect.top}) array->AddNumber(value);
  Store(key, std::move(array));
}

void CJXQPDF_Dictionary::SetMatrixFor(std::string_view key, const CJXQ_Matrix& matrix) {
  auto array = NewPdfArray();
  for (const float value : {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f})
    array->AddNumber(value);
  Store(key, std::move(array));
}

// A key that holds something other than an array gives null and is left as it is.
CJXQPDF_Array* CJXQPDF_Dictionary::GetOrCreateArrayFor(std::string_view key,
                                                       CJXQPDF_IndirectObjects* holder) {
  return KeyExist(key) ? GetArrayFor(key) : SetNewContainer<CJXQPDF_Array>(*this, key, holder);
}

// Looks at the resolved value, so a reference that leads nowhere is replaced by a new dictionary,
// whereas GetOrCreateArrayFor returns null for it.
CJXQPDF_Dictionary* CJXQPDF_Dictionary::GetOrCreateDictFor(std::string_view key,
                                                           CJXQPDF_IndirectObjects* holder) {
  const CJXQPDF_Object* value = GetDirectObjectFor(key);
  return value ? value->AsDictionary() : SetNewContainer<CJXQPDF_Dictionary>(*this, key, holder);
}
