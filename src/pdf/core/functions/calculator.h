#pragma once

// The PostScript calculator: arithmetic on a stack of numbers, with "if" and "ifelse" but no loops.

#include <array>
#include <cstdint>
#include <vector>

#include "base/work_limits.h"
#include "pdf/core/objects/fwd.h"

namespace pdf {
enum class CalculatorOperator : uint8_t;
}

// The stack of one evaluation. Nothing fails: an empty stack yields 0, and a full one ignores pushes.
class CJXQPDF_PSCalculator {
 public:
  int size() const { return size_; }
  void Push(float value) {
    if (size_ < kCapacity) stack_[size_++] = value;
  }
  float Pop() { return size_ > 0 ? stack_[--size_] : 0; }
  int PopInteger();

  void Apply(pdf::CalculatorOperator op);

 private:
  static constexpr int kCapacity = 100;

  void Copy(int count);
  void Index(int depth);
  void Roll(int count, int steps);

  std::array<float, kCapacity> stack_;
  int size_ = 0;
};

// The words between a pair of braces.
class CJXQPDF_PSProgram {
 public:
  // Reads from behind the opening brace up to and including the closing one.
  bool Parse(CJXQPDF_TokenScanner& scanner);
  // Returns false when it stopped at an "if" or "ifelse" that lacks its blocks, or for want of budget.
  bool Execute(CJXQPDF_PSCalculator& calculator) const;

 private:
  struct Instruction {
    pdf::CalculatorOperator op;
    float number = 0;
    uint32_t block = 0;
  };

  bool ParseBlock(CJXQPDF_TokenScanner& scanner, int depth, base::WorkBudget& words);
  // The block that stands `distance` words before the one at `position`, or null.
  const CJXQPDF_PSProgram* BlockBefore(size_t position, size_t distance) const;

  std::vector<Instruction> instructions_;
  std::vector<CJXQPDF_PSProgram> blocks_;
  int64_t work_ = 0;  // of one execution, without its blocks
};
