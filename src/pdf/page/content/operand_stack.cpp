/*
 * Keeps the operands of one operator in buffers that are cleared but not freed between operators.
 * Operands are small handles in a ring; the bytes of names and strings, and the elements of
 * arrays, lie in shared buffers that the handles index.
 */
#include "pdf/page/content/operand_stack.h"

#include <algorithm>

#include "base/limits.h"

namespace pdf {

using Kind = ContentOperand::Kind;

static_assert(base::limits::kContentBytesPerPage <= UINT32_MAX, "operands count their bytes in 32 bits");

void OperandStack::AddDictionaryOperand(std::unique_ptr<CJXQPDF_Dictionary> dictionary) {
  // Null still takes a place, so the indexes of the operands before it stay right.
  Push({dictionary ? Kind::Dictionary : Kind::Other});
  dictionary_ = std::move(dictionary);
}

ContentOperand OperandStack::StoreBytes(Kind kind, std::string_view bytes) {
  const auto start = static_cast<uint32_t>(bytes_.size());
  bytes_.append(bytes);
  return {kind, 0, start, static_cast<uint32_t>(bytes.size())};
}

void OperandStack::AddArrayOperand() { Push({Kind::Array, 0, static_cast<uint32_t>(elements_.size())}); }

void OperandStack::AddElement(const ContentOperand& element) {
  if (elements_.size() == base::limits::kMaxOperandArrayElements) return;
  elements_.push_back(element);
  // Raises the size of the operand pushed last, so nothing may be pushed between an array and its
  // elements.
  ++ring_[(pushed_ - 1) % kCapacity].size;
}

CJXQ_Matrix OperandStack::GetMatrix() const {
  return {GetNumber(5), GetNumber(4), GetNumber(3), GetNumber(2), GetNumber(1), GetNumber(0)};
}

std::span<float> OperandStack::GetNumbers(size_t count, size_t last_index) {
  count = std::min(count, kCapacity);
  // The span shows numbers_, which the next call overwrites.
  for (size_t i = 0; i < count; ++i) numbers_[i] = GetNumber(last_index + count - 1 - i);
  return std::span(numbers_).first(count);
}

std::string_view OperandStack::BytesOf(const ContentOperand& operand) const {
  if (operand.kind != Kind::Name && operand.kind != Kind::String) return {};
  return std::string_view(bytes_).substr(operand.start, operand.size);
}

std::span<const ContentOperand> OperandStack::ElementsOf(const ContentOperand& array) const {
  if (array.kind != Kind::Array) return {};
  return std::span(elements_).subspan(array.start, array.size);
}

}  // namespace pdf
