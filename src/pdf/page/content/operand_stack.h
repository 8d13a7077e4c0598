#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "pdf/core/objects/object.h"

// An operand, or an element of an array. It is a handle: its OperandStack holds what it stands for.
struct ContentOperand {
  enum class Kind : uint8_t { Other, Number, Name, String, Array, Dictionary };

  Kind kind = Kind::Other;
  float number = 0;    // 0 for all but numbers
  uint32_t start = 0;  // in the stack's bytes or elements; of a number, in the content
  uint32_t size = 0;
};

namespace pdf {

// The operands since the last operator; of more than sixteen, the last sixteen. Its buffers serve
// operator after operator, so that only dictionaries allocate.
class OperandStack {
 public:
  static constexpr size_t kCapacity = 16;

  // ---- Filling ----

  void Push(const ContentOperand& operand) { ring_[pushed_++ % kCapacity] = operand; }
  void AddNumberOperand(float number, uint32_t start = 0, uint32_t size = 0) {
    Push({ContentOperand::Kind::Number, number, start, size});
  }
  // No operator takes two dictionaries: only the last is kept.
  void AddDictionaryOperand(std::unique_ptr<CJXQPDF_Dictionary> dictionary);
  // Stores a decoded name or string, to be pushed or made an element.
  ContentOperand StoreBytes(ContentOperand::Kind kind, std::string_view bytes);
  // Pushes an array; AddElement fills it.
  void AddArrayOperand();
  void AddElement(const ContentOperand& element);

  void ClearOperands() {
    pushed_ = 0;
    bytes_.clear();
    elements_.clear();
    dictionary_.reset();
  }

  // ---- Reading. Index 0 is the last operand; what is missing or of another kind is 0 or empty. ----

  size_t size() const { return pushed_ < kCapacity ? pushed_ : kCapacity; }
  ContentOperand Get(size_t index) const {
    return index < size() ? ring_[(pushed_ - 1 - index) % kCapacity] : ContentOperand{};
  }
  float GetNumber(size_t index) const { return Get(index).number; }
  CJXQ_PointF GetPoint(size_t index_of_y) const { return {GetNumber(index_of_y + 1), GetNumber(index_of_y)}; }
  CJXQ_Matrix GetMatrix() const;
  std::string_view GetString(size_t index) const { return BytesOf(Get(index)); }  // also a name
  // The `count` operands from `last_index` down, in the order in which they were written.
  std::span<float> GetNumbers(size_t count, size_t last_index = 0);
  std::unique_ptr<CJXQPDF_Dictionary> TakeDictionary() { return std::move(dictionary_); }

  std::string_view BytesOf(const ContentOperand& operand) const;
  std::span<const ContentOperand> ElementsOf(const ContentOperand& array) const;

 private:
  std::array<ContentOperand, kCapacity> ring_;
  size_t pushed_ = 0;
  std::string bytes_;
  std::vector<ContentOperand> elements_;
  std::unique_ptr<CJXQPDF_Dictionary> dictionary_;
  std::array<float, kCapacity> numbers_{};
};

}  // namespace pdf
