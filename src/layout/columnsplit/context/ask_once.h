#pragma once

// Answers to questions that are asked again and again about one thing: a line, a block, a region. To keep an
// answer changes nothing that a rule could see, so questions take these things as const.

#include <cstdint>
#include <optional>
#include <source_location>
#include <utility>

#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

// The bits of `Question` are its own; answers fit in one word.
template <class Question>
class Answers {
 public:
  bool IsKnown(Question question) const { return known_ & Bit(question); }
  bool IsYes(Question question) const { return yes_ & Bit(question); }
  bool IsBeingAsked(Question question) const { return being_asked_ & Bit(question); }

  void Set(Question question, bool answer) const {
    known_ |= Bit(question);
    yes_ = answer ? yes_ | Bit(question) : yes_ & ~Bit(question);
  }
  void Forget(Question question) const {
    known_ &= ~Bit(question);
    yes_ &= ~Bit(question);
  }

  // Joins the answers for two things that become one: what holds for either holds for both.
  void Unite(const Answers& other) {
    known_ |= other.known_;
    yes_ |= other.yes_;
  }

  // Takes the answers of a thing of which the other is a copy.
  void Take(const Answers& of_copy) const {
    known_ = of_copy.known_;
    yes_ = of_copy.yes_;
  }

  // Runs the test the first time. The answer is "no" until it is through: rules ask each other in circles,
  // and a circle must end.
  template <class Test>
  bool Ask(Question question, Test test) const {
    if (!IsKnown(question)) {
      Set(question, false);
      being_asked_ |= Bit(question);
      const bool answer = test();
      being_asked_ &= ~Bit(question);
      if (answer) Set(question, true);
    }
    return IsYes(question);
  }

 private:
  static constexpr uint32_t Bit(Question question) { return uint32_t{1} << static_cast<int>(question); }

  mutable uint32_t known_ = 0;
  mutable uint32_t yes_ = 0;
  mutable uint32_t being_asked_ = 0;
};

// Tells the job's observer that a question reached itself, and so was answered with "no" for now.
void NoteCircle(const ColumnContext& context, const std::source_location& question);

template <class Question, class Test>
bool AskOnce(const ColumnContext& context, const Answers<Question>& answers, Question question, Test test,
             const std::source_location& where = std::source_location::current()) {
  if (answers.IsBeingAsked(question)) NoteCircle(context, where);
  return answers.Ask(question, test);
}

// A value that is worked out when it is first asked for.
template <class T>
class Kept {
 public:
  template <class Make>
  const T& Get(Make make) const {
    if (!value_) {
      T made = make();  // which may ask for the value too
      value_ = std::move(made);
    }
    return *value_;
  }
  // Returns null when nobody has asked yet.
  const T* Find() const { return value_ ? &*value_ : nullptr; }

  // Takes the value of a thing of which the other is a copy.
  void Take(const Kept& of_copy) const { value_ = of_copy.value_; }

  T* Edit() { return value_ ? &*value_ : nullptr; }
  void Forget() { value_.reset(); }

 private:
  mutable std::optional<T> value_;
};

}  // namespace layout::ColumnSplit
