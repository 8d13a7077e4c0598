/*
 * Cuts the text of an expression into steps, working from the front. TakeStep separates the name
 * from the condition behind it, MakeStep reads the kind off the first character of the name, and
 * ReadCondition turns the condition into a pick. Each success uses up at least one character, so
 * the loop in ParseSomPath ends; the first failure ends it too and keeps the steps before.
 */
#include "xfa/som/som_path.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/number_text.h"

namespace xfa {
namespace {

CJXQ_WideView Trim(CJXQ_WideView text) {
  while (!text.empty() && base::IsAsciiSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && base::IsAsciiSpace(text.back())) text.remove_suffix(1);
  return text;
}

// What stands behind the name: "[2]", ".[Price > 10]" or ".(this.rawValue > 10)".
void ReadCondition(CJXQ_WideView condition, SomStep& step) {
  if (condition.empty()) return;
  step.pick = SomStep::Pick::kAll;
  // Leaves the last dot: "[*].[Price > 10]" goes on as ".[Price > 10]".
  if (condition.starts_with(u"[*].")) condition.remove_prefix(3);
  if (condition.starts_with(u".[") || condition.starts_with(u".(")) {
    const bool is_formcalc = condition[1] == '[';
    if (!condition.ends_with(is_formcalc ? u']' : u')')) return;
    step.pick = is_formcalc ? SomStep::Pick::kFormCalcPredicate : SomStep::Pick::kJavaScriptPredicate;
    step.predicate = condition.substr(2, condition.size() - 3);
    return;
  }
  if (condition[0] != '[') return;
  CJXQ_WideView number = Trim(condition.substr(1, condition.size() - 2));
  if (number.starts_with(u'*')) return;
  const bool is_relative = number.starts_with(u'+') || number.starts_with(u'-');
  step.pick = is_relative ? SomStep::Pick::kRelativeIndex : SomStep::Pick::kIndex;
  // WideStringToInt gets the minus but not the plus; the pick has already noted that the number is
  // relative.
  if (number.starts_with(u'+')) number.remove_prefix(1);
  step.index = WideStringToInt(number);
}

SomStep MakeStep(CJXQ_WideView name, CJXQ_WideView condition) {
  SomStep step;
  name = Trim(name);
  if (name == u"*") {
    step.kind = SomStep::Kind::kAllChildren;
  } else if (name.starts_with(u'.')) {
    step.kind = SomStep::Kind::kAnyDepth;
    name.remove_prefix(1);
    step.by_class = name.starts_with(u'#');
    if (step.by_class) name.remove_prefix(1);
  } else if (name.starts_with(u'#')) {
    step.kind = SomStep::Kind::kClass;
    name.remove_prefix(1);
  }
  step.name = name;
  ReadCondition(Trim(condition), step);
  return step;
}

// Takes one step off the expression. False when something is left open.
bool TakeStep(CJXQ_WideView& expression, SomPath& path) {
  std::u16string name, condition;
  std::u16string open;  // what has to be closed, the innermost last
  bool in_condition = false;
  size_t i = 0;
  for (; i < expression.size(); ++i) {
    const char16_t c = expression[i];
    std::u16string& target = in_condition ? condition : name;
    if (c == '.' && i > 0 && expression[i - 1] == '\\' && !target.empty()) {  // belongs to the name
      // The backslash was taken into the text one turn earlier and gives way to the dot: "a\.b"
      // becomes "a.b".
      target.back() = c;
      continue;
    }
    const char16_t next = i + 1 < expression.size() ? expression[i + 1] : u'\0';
    // A dot with nothing before it is kept, so the rest of "$data..Item" starts as ".Item", which
    // MakeStep takes for any depth.
    if (c == '.' && open.empty() && !name.empty()) {
      if (name == u"." && !in_condition) continue;  // "..Price" at the beginning
      if (next != '[' && next != '(') break;
      in_condition = true;
    }
    if (c == '[' || c == '(') in_condition = true;
    (in_condition ? condition : name) += c;

    // Closing is tested first, since a quote is its own counterpart. Within quotes brackets count
    // for nothing, so "[a == "]"]" closes at the last one.
    if (!open.empty() && c == open.back()) {
      open.pop_back();
    } else if (!open.ends_with(u'"') && (c == '"' || c == '(' || c == '[')) {
      open += c == '"' ? u'"' : c == '(' ? u')' : u']';
    }
  }
  if (!open.empty()) return false;
  path.push_back(MakeStep(name, condition));
  expression.remove_prefix(std::min(i + 1, expression.size()));
  return true;
}

}  // namespace

SomPath ParseSomPath(CJXQ_WideView expression) {
  SomPath path;
  while (!expression.empty() && TakeStep(expression, path)) {
  }
  return path;
}

}  // namespace xfa
