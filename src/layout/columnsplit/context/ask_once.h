#pragma once

// Answers to questions that are asked again and again about one thing: a line, a block, a region.

#include <cstdint>

namespace layout::ColumnSplit {

// The bits of `Question` are its own; answers fit in one word.
template <class Question>
class Answers {
 public:
  bool IsKnown(Question question) const { return known_ & Bit(question); }
  bool IsYes(Question question) const { return yes_ & Bit(question); }

  void Set(Question question, bool answer) {
    known_ |= Bit(question);
    yes_ = answer ? yes_ | Bit(question) : yes_ & ~Bit(question);
  }

  void Forget(Question question) {
    known_ &= ~Bit(question);
    yes_ &= ~Bit(question);
  }

  // For two things that become one: what holds for either holds for both.
  void Unite(const Answers& other) {
    known_ |= other.known_;
    yes_ |= other.yes_;
  }

  // Runs the test the first time. The answer is "no" until it is through: rules ask each other in circles,
  // and a circle must end.
  template <class Test>
  bool Ask(Question question, Test test) {
    if (!IsKnown(question)) {
      Set(question, false);
      if (test()) Set(question, true);
    }
    return IsYes(question);
  }

 private:
  static constexpr uint32_t Bit(Question question) { return uint32_t{1} << static_cast<int>(question); }

  uint32_t known_ = 0;
  uint32_t yes_ = 0;
};

template <class Question, class Test>
bool AskOnce(Answers<Question>& answers, Question question, Test test) {
  return answers.Ask(question, test);
}

}  // namespace layout::ColumnSplit
