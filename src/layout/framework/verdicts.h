#pragma once

// Rules as arrays. A row has a name, which the job's observer is told when that row decides, and may belong
// to one edition only. Rows are asked in order.
//
//   constexpr Rule<bool(const Gap&)> kReasonsToClose[] = {
//       {"a line crosses it", IsCrossedByLine},
//       {"inside a list", FollowsListLabels, kFullOnly},
//   };
//   if (AnyOf(context, kReasonsToClose, gap)) ...

#include <optional>
#include <string_view>
#include <type_traits>
#include <vector>

#include "layout/framework/observer.h"
#include "layout/framework/recognize_context.h"

namespace layout {

template <class Signature>
struct Rule {
  std::string_view name;
  Signature* ask;
  Editions editions = kBothEditions;
};

inline void NoteSubject(const CJXQDFLR_RecognizeContext& context, const IJXQDFLR_Element& subject) {
  if (context.options.observer) context.options.observer->SubjectChanged(subject);
}

inline void NoteDecision(const CJXQDFLR_RecognizeContext& context, std::string_view rule) {
  if (context.options.observer) context.options.observer->RuleDecided(rule);
}

inline void NoteRefusal(const CJXQDFLR_RecognizeContext& context, std::string_view rule) {
  if (context.options.observer) context.options.observer->RuleRefused(rule);
}

// Serves rules that answer with an optional or a pointer, and pass with an empty one. An optional that holds
// false refuses.
template <class Rules, class... Facts>
auto FirstAnswer(const CJXQDFLR_RecognizeContext& context, const Rules& rules, Facts&&... facts) {
  using Answer = decltype(std::begin(rules)->ask(facts...));
  for (const auto& rule : rules) {
    if (!rule.editions[context.edition()]) continue;
    if (Answer answer = rule.ask(facts...)) {
      bool refuses = false;
      if constexpr (std::is_same_v<Answer, std::optional<bool>>) refuses = !*answer;
      refuses ? NoteRefusal(context, rule.name) : NoteDecision(context, rule.name);
      return answer;
    }
  }
  return Answer{};
}

// A row of reasons, of which one is enough.
template <class Rules, class... Facts>
bool AnyOf(const CJXQDFLR_RecognizeContext& context, const Rules& rules, Facts&&... facts) {
  static_assert(std::is_same_v<decltype(FirstAnswer(context, rules, facts...)), bool>);
  return FirstAnswer(context, rules, facts...);
}

// A row of conditions, named by what must hold; the first that does not hold refuses.
template <class Rules, class... Facts>
bool AllOf(const CJXQDFLR_RecognizeContext& context, const Rules& rules, Facts&&... facts) {
  for (const auto& rule : rules) {
    if (rule.editions[context.edition()] && !rule.ask(facts...)) {
      NoteRefusal(context, rule.name);
      return false;
    }
  }
  return true;
}

// A sum of bonuses and penalties, each with its reason.
class Score {
 public:
  explicit Score(const CJXQDFLR_RecognizeContext& context, float start = 0)
      : observer_(context.options.observer), value_(start) {}

  void Add(float amount, std::string_view reason) {
    value_ += amount;
    if (observer_) observer_->RuleScored(reason, amount);
  }
  float value() const { return value_; }

 private:
  RecognitionObserver* observer_;
  float value_;
};

// Both keep the order, and ask about each item once, from first to last.
template <class Item, class Test>
void DropIf(std::vector<Item>& items, Test test) {
  std::erase_if(items, test);
}

template <class Item, class Test>
void KeepIf(std::vector<Item>& items, Test test) {
  std::erase_if(items, [&](const Item& item) { return !test(item); });
}

// Cuts a list into runs, before every item for which `starts_new(previous, item)` holds.
template <class List, class Test>
auto SplitWhere(const List& items, Test starts_new) {
  std::vector<std::vector<std::remove_cvref_t<decltype(*std::begin(items))>>> runs;
  for (const auto& item : items) {
    if (runs.empty() || starts_new(runs.back().back(), item)) runs.emplace_back();
    runs.back().push_back(item);
  }
  return runs;
}

}  // namespace layout
