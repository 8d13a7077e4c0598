// The array among the basic objects of a PDF file; see object.h.

#include <algorithm>
#include <utility>

#include "pdf/core/objects/object.h"

// Elements are dereferenced without a null check here and in the other getters; InsertAt, SetAt
// and TakeAt keep null pointers out of the array.
CJXQPDF_Object* CJXQPDF_Array::GetDirectObjectAt(size_t index) const {
  return index < size() ? elements_[index]->GetDirect() : nullptr;
}

CJXQPDF_Array* CJXQPDF_Array::GetArrayAt(size_t index) const { return ToArray(GetDirectObjectAt(index)); }

// Leaves it to the element what counts as its dictionary, while GetDictObjectAt accepts only an
// element that resolves to a dictionary itself.
CJXQPDF_Dictionary* CJXQPDF_Array::GetDictAt(size_t index) const {
  return index < size() ? elements_[index]->GetDict() : nullptr;
}

CJXQPDF_Dictionary* CJXQPDF_Array::GetDictObjectAt(size_t index) const {
  return pdf::As<CJXQPDF_Dictionary>(GetDirectObjectAt(index));
}

CJXQPDF_Stream* CJXQPDF_Array::GetStreamAt(size_t index) const {
  return pdf::As<CJXQPDF_Stream>(GetDirectObjectAt(index));
}

// A missing element reads as 0, so a caller that must tell it from a stored 0 has to check size()
// first.
int CJXQPDF_Array::GetIntegerAt(size_t index) const {
  return index < size() ? elements_[index]->GetInteger() : 0;
}

float CJXQPDF_Array::GetNumberAt(size_t index) const {
  return index < size() ? elements_[index]->GetNumber() : 0;
}

CJXQ_ByteString CJXQPDF_Array::GetStringAt(size_t index) const {
  return index < size() ? elements_[index]->GetString() : CJXQ_ByteString();
}

std::string_view CJXQPDF_Array::GetConstStringAt(size_t index) const {
  return index < size() ? elements_[index]->GetConstString() : std::string_view();
}

// Any other count than six gives the default matrix, never a partly filled one.
CJXQ_Matrix CJXQPDF_Array::GetMatrix() const {
  if (size() != 6) return {};
  return {GetNumberAt(0), GetNumberAt(1), GetNumberAt(2), GetNumberAt(3), GetNumberAt(4), GetNumberAt(5)};
}

CJXQ_FloatRect CJXQPDF_Array::GetRect() const {
  CJXQ_FloatRect rect;
  if (size() != 4) return rect;
  rect.left = GetNumberAt(0);
  rect.bottom = GetNumberAt(1);
  rect.right = GetNumberAt(2);
  rect.top = GetNumberAt(3);
  return rect;
}

// Compares identity, not content. With resolve, both sides are followed to their targets, so a
// reference matches the object it points to; one that leads nowhere matches nothing.
bool CJXQPDF_Array::Contains(const CJXQPDF_Object* object, bool resolve) const {
  if (object && resolve) object = object->GetDirect();
  return object && std::ranges::any_of(elements_, [&](const pdf::ObjectPtr& element) {
           return (resolve ? element->GetDirect() : element.get()) == object;
         });
}

void CJXQPDF_Array::AddInteger(int value) { Add(std::make_unique<CJXQPDF_Number>(value)); }
void CJXQPDF_Array::AddNumber(float value) { Add(std::make_unique<CJXQPDF_Number>(value)); }
void CJXQPDF_Array::AddName(std::string_view name) { Add(NewPdfName(name)); }

void CJXQPDF_Array::AddReference(CJXQPDF_IndirectObjects* holder, uint32_t number) {
  Add(NewPdfReference(holder, number));
}

// An index past the end appends: 9 in an array of three inserts at 3. A null object is ignored.
void CJXQPDF_Array::InsertAt(size_t index, pdf::ObjectPtr object) {
  if (object) elements_.insert(elements_.begin() + std::min(index, size()), std::move(object));
}

void CJXQPDF_Array::SetAt(size_t index, pdf::ObjectPtr object) {
  if (object && index < size()) elements_[index] = std::move(object);
}

// Leaves a PDF null in the gap so that later elements keep their index; RemoveAt moves them down
// instead.
pdf::ObjectPtr CJXQPDF_Array::TakeAt(size_t index) {
  return index < size() ? std::exchange(elements_[index], NewPdfNull()) : nullptr;
}

void CJXQPDF_Array::RemoveAt(size_t index) {
  if (index < size()) elements_.erase(elements_.begin() + index);
}
