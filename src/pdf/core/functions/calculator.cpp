/*
 * Parses a calculator program into a list of instructions with nested blocks, and runs it on a
 * small stack of floats. LoadParameters takes the opening brace and leaves the rest to Parse;
 * Evaluate pushes the inputs, executes the program and pops the outputs. The cost of each block is
 * summed up during parsing, so that Execute can charge it before the block runs. Apply tells the
 * number of operands by comparing operators, so the order of CalculatorOperator must keep its
 * groups together.
 */
#include "pdf/core/functions/calculator.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

#include "base/limits.h"
#include "base/number_text.h"
#include "base/numbers.h"
#include "pdf/core/functions/function_kinds.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/core/objects/token_scanner.h"

// clang-format off
enum class pdf::CalculatorOperator : uint8_t {
  // One operand, one result.
  Neg, Abs, Ceiling, Floor, Round, Truncate, Sqrt, Sin, Cos, Ln, Log, Not,
  // Two operands, one result.
  Add, Sub, Mul, Div, Idiv, Mod, Atan, Exp, Eq, Ne, Gt, Ge, Lt, Le, And, Or, Xor, Bitshift,
  // Work on the stack.
  Cvr, True, False, Pop, Exch, Dup, Copy, Index, Roll,
  // The program's own.
  If, IfElse, Block, Number,
};
// clang-format on

namespace {

using Op = pdf::CalculatorOperator;
using base::ToIntClamped;

struct NamedOperator {
  std::string_view name;
  Op op;
};

// clang-format off
constexpr NamedOperator kOperators[] = {
    {"abs", Op::Abs}, {"add", Op::Add}, {"and", Op::And}, {"atan", Op::Atan}, {"bitshift", Op::Bitshift},
    {"ceiling", Op::Ceiling}, {"copy", Op::Copy}, {"cos", Op::Cos}, {"cvi", Op::Truncate}, {"cvr", Op::Cvr},
    {"div", Op::Div}, {"dup", Op::Dup}, {"eq", Op::Eq}, {"exch", Op::Exch}, {"exp", Op::Exp},
    {"false", Op::False}, {"floor", Op::Floor}, {"ge", Op::Ge}, {"gt", Op::Gt}, {"idiv", Op::Idiv},
    {"if", Op::If}, {"ifelse", Op::IfElse}, {"index", Op::Index}, {"le", Op::Le}, {"ln", Op::Ln},
    {"log", Op::Log}, {"lt", Op::Lt}, {"mod", Op::Mod}, {"mul", Op::Mul}, {"ne", Op::Ne}, {"neg", Op::Neg},
    {"not", Op::Not}, {"or", Op::Or}, {"pop", Op::Pop}, {"roll", Op::Roll}, {"round", Op::Round},
    {"sin", Op::Sin}, {"sqrt", Op::Sqrt}, {"sub", Op::Sub}, {"true", Op::True}, {"truncate", Op::Truncate},
    {"xor", Op::Xor},
};
// clang-format on
static_assert(std::ranges::is_sorted(kOperators, {}, &NamedOperator::name));

constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;

// Returns about how many nanoseconds an operator takes.
int64_t WorkOf(Op op) {
  constexpr int64_t kPlainWork = 6, kWorkOfSeries = 20;
  constexpr Op kSeries[] = {Op::Sin, Op::Cos, Op::Ln, Op::Log, Op::Atan, Op::Exp};
  return std::ranges::find(kSeries, op) == std::end(kSeries) ? kPlainWork : kWorkOfSeries;
}

// Whatever is no operator is read as a number.
Op FindOperator(std::string_view word) {
  // The search needs `kOperators` sorted by name. It finds the first name that is not less than
  // `word`, so the names must still be compared: "foo" lands on "ge".
  const auto* found = std::ranges::lower_bound(kOperators, word, {}, &NamedOperator::name);
  return found != std::end(kOperators) && found->name == word ? found->op : Op::Number;
}

float ApplyUnary(Op op, float x) {
  switch (op) {
    case Op::Neg:
      return -x;
    case Op::Abs:
      return std::abs(x);
    case Op::Ceiling:
      return std::ceil(x);
    case Op::Floor:
      return std::floor(x);
    case Op::Round:
      return static_cast<float>(base::RoundToInt(x));
    case Op::Truncate:
      return static_cast<float>(ToIntClamped(x));
    case Op::Sqrt:
      return std::sqrt(x);
    case Op::Sin:
      return std::sin(x * kRadiansPerDegree);
    case Op::Cos:
      return std::cos(x * kRadiansPerDegree);
    case Op::Ln:
      return std::log(x);
    case Op::Log:
      return std::log10(x);
    default:
      // Op::Not ends up here and is logical: 0 gives 1 and 5 gives 0.
      return ToIntClamped(x) == 0;
  }
}

int ApplyToIntegers(Op op, int a, int b) {
  constexpr unsigned kShiftMask = 31;
  // Division by zero and the smallest int divided by -1 are undefined in C++, so both yield 0.
  const bool can_divide = b != 0 && !(a == std::numeric_limits<int>::min() && b == -1);
  switch (op) {
    case Op::Idiv:
      return can_divide ? a / b : 0;
    case Op::Mod:
      return can_divide ? a % b : 0;
    case Op::And:
      return a & b;
    case Op::Or:
      return a | b;
    case Op::Xor:
      return a ^ b;
    default:
      // Op::Bitshift ends up here. A `b` of -3 shifts right by 3, and negating it as unsigned is
      // defined even for the smallest int. The mask keeps the distance between 0 and 31, so a
      // shift by 32 changes nothing.
      return b > 0 ? a << (b & kShiftMask) : a >> (-static_cast<unsigned>(b) & kShiftMask);
  }
}

float ApplyBinary(Op op, float a, float b) {
  switch (op) {
    case Op::Add:
      return a + b;
    case Op::Sub:
      return a - b;
    case Op::Mul:
      return a * b;
    case Op::Div:
      return a / b;
    case Op::Atan: {
      // atan2 gives -180 to 180 degrees, and negative angles go up by a full turn: `a` = -1 and
      // `b` = 0 give 270, not -90.
      const float degrees = std::atan2(a, b) / kRadiansPerDegree;
      return degrees < 0 ? degrees + 360 : degrees;
    }
    case Op::Exp:
      return std::pow(a, b);
    case Op::Eq:
      return a == b;
    case Op::Ne:
      return a != b;
    case Op::Gt:
      return a > b;
    case Op::Ge:
      return a >= b;
    case Op::Lt:
      return a < b;
    case Op::Le:
      return a <= b;
    default:
      return static_cast<float>(ApplyToIntegers(op, ToIntClamped(a), ToIntClamped(b)));
  }
}

}  // namespace

int CJXQPDF_PSCalculator::PopInteger() { return ToIntClamped(Pop()); }

void CJXQPDF_PSCalculator::Apply(Op op) {
  // Shadings run millions of these; writing in place spares most of the stack's work.
  if (op < Op::Add && size_ > 0) {
    stack_[size_ - 1] = ApplyUnary(op, stack_[size_ - 1]);
    return;
  }
  // Both operands are there. The old top stays readable just above the shortened stack: for "7 2
  // sub" it is 2, and the result 5 replaces the 7.
  if (op >= Op::Add && op < Op::Cvr && size_ > 1) {
    --size_;
    stack_[size_ - 1] = ApplyBinary(op, stack_[size_ - 1], stack_[size_]);
    return;
  }
  // The stack is empty here, and the missing operand counts as 0, so "cos" pushes 1.
  if (op < Op::Add) return Push(ApplyUnary(op, 0));
  if (op < Op::Cvr) {
    // At most one operand is there, and it serves as `b`: with just 3 on the stack, "sub" gives
    // -3. The top must be popped in a statement of its own, before `a`.
    const float b = Pop();
    return Push(ApplyBinary(op, Pop(), b));
  }
  switch (op) {
    case Op::True:
      return Push(1);
    case Op::False:
      return Push(0);
    case Op::Pop:
      Pop();
      return;
    case Op::Exch: {
      const float b = Pop();
      const float a = Pop();
      Push(b);
      return Push(a);
    }
    case Op::Dup: {
      const float top = Pop();
      Push(top);
      return Push(top);
    }
    case Op::Copy:
      return Copy(PopInteger());
    case Op::Index:
      return Index(PopInteger());
    case Op::Roll: {
      // The steps lie above the count, so they must be popped first.
      const int steps = PopInteger();
      return Roll(PopInteger(), steps);
    }
    // Op::Cvr changes nothing, since every value on the stack is a float already.
    default:
      return;
  }
}

// Repeats the top `count` values in their order: 1 2 3 with a count of 2 becomes 1 2 3 2 3. A
// count that the stack can't supply or hold leaves the values as they are.
void CJXQPDF_PSCalculator::Copy(int count) {
  if (count < 0 || count > size_ || size_ + count > kCapacity) return;
  std::copy_n(stack_.begin() + (size_ - count), count, stack_.begin() + size_);
  size_ += count;
}

// Depth 0 is the top of the stack; a depth outside the stack pushes nothing.
void CJXQPDF_PSCalculator::Index(int depth) {
  if (depth >= 0 && depth < size_) Push(stack_[size_ - 1 - depth]);
}

void CJXQPDF_PSCalculator::Roll(int count, int steps) {
  if (count < 1 || count > size_) return;
  // The remainder takes the sign of `steps`, so `count` is added to make it positive: -1 step
  // among 3 values becomes 2. The check above keeps `count` from being 0.
  const int from_top = (steps % count + count) % count;
  const auto end = stack_.begin() + size_;
  // The top `from_top` values move below the others of the group: 1 2 3 rolled by one step becomes
  // 3 1 2.
  std::rotate(end - count, end - from_top, end);
}

bool CJXQPDF_PSProgram::Parse(CJXQPDF_TokenScanner& scanner) {
  // All nested blocks draw on this one budget, so nesting doesn't raise the number of words
  // allowed.
  base::WorkBudget words(base::limits::kMaxCalculatorWords);
  return ParseBlock(scanner, 1, words);
}

bool CJXQPDF_PSProgram::ParseBlock(CJXQPDF_TokenScanner& scanner, int depth, base::WorkBudget& words) {
  if (depth > base::limits::kMaxFunctionDepth) return false;
  for (std::string_view word = scanner.GetWord(); word != "}"; word = scanner.GetWord()) {
    // Text that runs out before the closing brace gives an empty word and fails here.
    if (word.empty() || !words.Spend()) return false;
    if (word == "{") {
      // The index is taken before the block is added, so it names the new one. An index stays
      // valid when `blocks_` grows and moves its elements, which a pointer would not.
      instructions_.push_back({.op = Op::Block, .block = static_cast<uint32_t>(blocks_.size())});
      if (!blocks_.emplace_back().ParseBlock(scanner, depth + 1, words)) return false;
    } else {
      const Op op = FindOperator(word);
      // Words inside a nested block add to the `work_` of that block, not to this one.
      work_ += WorkOf(op);
      instructions_.push_back({.op = op, .number = op == Op::Number ? StringToFloat(word) : 0});
    }
  }
  return true;
}

// The first test also keeps the unsigned subtraction from wrapping around at the start of a block.
const CJXQPDF_PSProgram* CJXQPDF_PSProgram::BlockBefore(size_t position, size_t distance) const {
  if (position < distance || instructions_[position - distance].op != Op::Block) return nullptr;
  return &blocks_[instructions_[position - distance].block];
}

bool CJXQPDF_PSProgram::Execute(CJXQPDF_PSCalculator& calculator) const {
  // Each block charges its own work when it is entered, so a branch not taken costs nothing.
  if (!base::BudgetScope::Spend(work_)) return false;
  for (size_t i = 0; i < instructions_.size(); ++i) {
    const Instruction& instruction = instructions_[i];
    if (instruction.op == Op::Number) {
      calculator.Push(instruction.number);
    } else if (instruction.op == Op::If) {
      const CJXQPDF_PSProgram* then = BlockBefore(i, 1);
      // The condition is popped before the block runs, so the block sees the stack without it.
      if (!then || (calculator.PopInteger() != 0 && !then->Execute(calculator))) return false;
    } else if (instruction.op == Op::IfElse) {
      // In "{A} {B} ifelse", A stands two words before the operator and B one word before it.
      const CJXQPDF_PSProgram* then = BlockBefore(i, 2);
      const CJXQPDF_PSProgram* otherwise = BlockBefore(i, 1);
      if (!then || !otherwise) return false;
      if (!(calculator.PopInteger() != 0 ? then : otherwise)->Execute(calculator)) return false;
    } else if (instruction.op != Op::Block) {
      // A block met in passing does nothing; its body runs from the "if" or "ifelse" behind it.
      calculator.Apply(instruction.op);
    }
  }
  return true;
}

bool CJXQPDF_PSFunc::LoadParameters(const CJXQPDF_Object& object, pdf::FunctionLoader& loader) {
  const CJXQPDF_StreamReader reader(object.AsStream());
  CJXQPDF_TokenScanner scanner(reader.GetText());
  // The order matters: the bytes are paid for before scanning, and the opening brace must be gone
  // before Parse starts.
  return loader.SpendBytes(reader.GetSize()) && scanner.GetWord() == "{" && program_.Parse(scanner);
}

void CJXQPDF_PSFunc::Evaluate(std::span<const float> inputs, std::span<float> outputs) const {
  CJXQPDF_PSCalculator calculator;
  for (const float input : inputs) calculator.Push(input);
  program_.Execute(calculator);
  // With too few values on the stack, `outputs` keeps what the caller put there.
  if (calculator.size() < std::ssize(outputs)) return;
  // The top of the stack is the last output, so they are filled from the back. Surplus values
  // below them are ignored.
  for (size_t i = outputs.size(); i-- > 0;) outputs[i] = calculator.Pop();
}
