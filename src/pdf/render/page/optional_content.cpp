/*
 * Finds out whether content shows by reading the document's dictionaries. The marks of an object
 * go one by one to IsGroupVisible, which takes the lock and sends a group to its cached state and
 * a membership dictionary to its expression or policy. A group's own usage entry is asked before
 * the document's configuration. The methods behind IsGroupVisible fill the two maps without
 * locking, so they must be reached only through it.
 */
#include "pdf/render/page/optional_content.h"

#include <algorithm>
#include <optional>
#include <string>

#include "base/limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page_object.h"

namespace {

// A missing intent counts as viewing. Otherwise it is one name or an array of names, of which a
// single match is enough.
bool IntentIncludesView(const CJXQPDF_Dictionary& dictionary) {
  const CJXQPDF_Object* intent = dictionary.GetDirectObjectFor("Intent");
  if (!intent) return true;
  const auto names_view = [](const auto& name) {
    return name->GetConstString() == "All" || name->GetConstString() == "View";
  };
  return intent->IsArray() ? std::ranges::any_of(*intent->AsArray(), names_view) : names_view(intent);
}

// Entries are resolved and compared by address, so a separate dictionary with the same content
// does not match.
bool Lists(const CJXQPDF_Dictionary& dictionary, std::string_view key, const CJXQPDF_Dictionary& group) {
  const CJXQPDF_Array* list = dictionary.GetArrayFor(key);
  return list && std::ranges::any_of(*list, [&](const auto& entry) { return entry->GetDirect() == &group; });
}

std::string StateKey(std::string_view event) { return std::string(event) + "State"; }

// What an entry such as /Print <</PrintState /OFF>> says, if there is one.
std::optional<bool> UsageState(const CJXQPDF_Dictionary& usage, std::string_view event) {
  const CJXQPDF_Dictionary* entry = usage.GetDictFor(event);
  if (!entry || !entry->KeyExist(StateKey(event))) return std::nullopt;
  // Whatever is not "OFF" counts as on, while a missing entry gives no answer and lets the caller
  // look elsewhere.
  return entry->GetConstStringFor(StateKey(event)) != "OFF";
}

// The first alternate meant for viewing wins, and "D" is used only if there is none.
const CJXQPDF_Dictionary* ChooseConfiguration(const CJXQPDF_Dictionary& properties) {
  if (const CJXQPDF_Array* alternates = properties.GetArrayFor("Configs")) {
    for (const pdf::ObjectPtr& entry : *alternates) {
      const CJXQPDF_Dictionary* configuration = entry->GetDict();
      if (configuration && IntentIncludesView(*configuration)) return configuration;
    }
  }
  return properties.GetDictFor("D");
}

}  // namespace

std::string_view UsageEventName(OCUsage usage) {
  switch (usage) {
    case OCUsage::Design:
      return "Design";
    case OCUsage::Print:
      return "Print";
    case OCUsage::Export:
      return "Export";
    default:
      return "View";
  }
}

bool IJXQPDF_OCContext::IsObjectVisible(const CJXQPDF_PageObject* object) {
  if (!object || object->content_marks.IsNull()) return true;
  // One hidden mark is enough to hide the object, so visible content nested in a hidden group
  // stays hidden.
  return std::ranges::all_of(object->content_marks.GetItems(), [this](const auto& mark) {
    return mark.name != "OC" || IsGroupVisible(mark.resource);
  });
}

bool IJXQPDF_OCContext::UpdateObjectVisibility(CJXQPDF_PageObject* object) {
  if (!object || object->content_marks.IsNull()) return true;
  const bool visible = IsObjectVisible(object);
  if (visible != object->IsVisible()) object->SetVisible(visible);  // threads share the objects of patterns
  return visible;
}

bool CJXQPDF_OCContext::IsGroupVisible(const CJXQPDF_Dictionary* group) {
  if (!group) return true;
  // Held for the whole evaluation. The mutex is not recursive, so nested groups must go through
  // GetCachedGroupState and never back through here.
  const std::scoped_lock lock(mutex_);
  if (group->GetConstStringForOr("Type", "OCG") == "OCG") return GetCachedGroupState(*group);
  return EvaluateMembership(*group);
}

bool CJXQPDF_OCContext::GetCachedGroupState(const CJXQPDF_Dictionary& group) {
  // The key is the dictionary's address, so the dictionaries must stay alive as long as the
  // context is asked.
  const auto [entry, is_new] = group_states_.try_emplace(&group);
  if (is_new) entry->second = ComputeGroupState(group);
  return entry->second;
}

bool CJXQPDF_OCContext::ComputeGroupState(const CJXQPDF_Dictionary& group) const {
  if (!IntentIncludesView(group)) return true;
  const std::string_view event = UsageEventName(usage_);
  // When printing, PrintState decides, then ViewState, and only if both are missing the
  // configuration.
  if (const CJXQPDF_Dictionary* usage = group.GetDictFor("Usage")) {
    if (const std::optional<bool> state = UsageState(*usage, event)) return *state;
    if (const std::optional<bool> state = UsageState(*usage, "View")) return *state;
  }
  return ConfigurationState(event, group);
}

bool CJXQPDF_OCContext::ConfigurationState(std::string_view event, const CJXQPDF_Dictionary& group) const {
  const CJXQPDF_Dictionary* root = document_.GetRoot();
  const CJXQPDF_Dictionary* properties = root ? root->GetDictFor("OCProperties") : nullptr;
  if (!properties || !Lists(*properties, "OCGs", group)) return true;
  const CJXQPDF_Dictionary* configuration = ChooseConfiguration(*properties);
  if (!configuration) return true;

  // "ON" matters only if the base state is "OFF". The "OFF" list is read afterwards, so a group in
  // both lists is hidden.
  bool visible = configuration->GetConstStringFor("BaseState") != "OFF" || Lists(*configuration, "ON", group);
  if (Lists(*configuration, "OFF", group)) visible = false;

  const CJXQPDF_Array* applications = configuration->GetArrayFor("AS");
  if (!applications) return visible;
  for (const pdf::ObjectPtr& entry : *applications) {
    const CJXQPDF_Dictionary* application = entry->GetDict();
    if (!application || application->GetConstStringForOr("Event", "View") != event) continue;
    const CJXQPDF_Dictionary* state = application->GetDictFor(event);
    if (state && Lists(*application, "OCGs", group))
      visible = state->GetConstStringFor(StateKey(event)) != "OFF";
  }
  return visible;
}

bool CJXQPDF_OCContext::EvaluateMembership(const CJXQPDF_Dictionary& membership) {
  // An expression takes precedence: if there is one, neither the groups nor the policy are read.
  if (const CJXQPDF_Array* expression = membership.GetArrayFor("VE")) {
    return EvaluateVisibilityExpression(*expression, 0);
  }
  const CJXQPDF_Object* groups = membership.GetDirectObjectFor("OCGs");
  if (!groups) return true;
  if (groups->IsDictionary()) return GetCachedGroupState(*groups->AsDictionary());
  if (!groups->IsArray()) return true;

  const std::string_view policy = membership.GetConstStringForOr("P", "AnyOn");
  bool saw_group = false;
  for (const pdf::ObjectPtr& entry : *groups->AsArray()) {
    const CJXQPDF_Dictionary* group = entry->GetDict();
    saw_group |= group != nullptr;
    const bool on = !group || GetCachedGroupState(*group);
    // Stops at the first entry that settles the policy. For one group on and then one off, "AnyOn"
    // is true at the first and "AllOn" false at the second.
    if (policy == (on ? "AnyOn" : "AnyOff")) return true;
    if (policy == (on ? "AllOff" : "AllOn")) return false;
  }
  // Nothing settled it: an "Any" policy found no match and fails, an "All" policy found no
  // exception and holds. Without a single group the content shows.
  return !saw_group || policy == "AllOn" || policy == "AllOff";
}

// Every array is evaluated once, or expressions that share their operands would cost 2^depth.
// While that goes on it counts as hidden, which ends circles.
bool CJXQPDF_OCContext::EvaluateVisibilityExpression(const CJXQPDF_Array& expression, int depth) {
  // Checked before the map is touched, so an array that is too deep on this path is not recorded
  // as hidden and can still be evaluated on a shorter one.
  if (depth > base::limits::kMaxVisibilityExpressionDepth) return false;
  const auto [entry, is_new] = expression_states_.try_emplace(&expression, false);
  // Evaluating the operands may add entries and rehash the map. That can invalidate the iterator
  // but not a reference to an element, so the result is written through the reference.
  bool& state = entry->second;
  if (is_new) state = EvaluateOperator(expression, depth);
  return state;
}

bool CJXQPDF_OCContext::EvaluateOperator(const CJXQPDF_Array& expression, int depth) {
  const std::string_view name = expression.GetConstStringAt(0);
  // An operand that is missing or of another kind makes the whole "Not" false instead of being
  // negated.
  if (name == "Not") {
    const CJXQPDF_Object* operand = expression.GetDirectObjectAt(1);
    return operand && (operand->IsDictionary() || operand->IsArray()) && !EvaluateOperand(*operand, depth);
  }
  if (name != "And" && name != "Or") return false;

  bool result = false;
  for (size_t index = 1; index < expression.size(); ++index) {
    const CJXQPDF_Object* operand = expression.GetDirectObjectAt(index);
    if (!operand) continue;
    const bool value = EvaluateOperand(*operand, depth);
    // The first operand sets the result, since an "And" that began with false could never become
    // true. For [/And a b] this gives false || a, then a && b.
    result = index == 1 || name == "Or" ? result || value : result && value;
  }
  return result;
}

bool CJXQPDF_OCContext::EvaluateOperand(const CJXQPDF_Object& operand, int depth) {
  if (operand.IsDictionary()) return GetCachedGroupState(*operand.AsDictionary());
  return operand.IsArray() && EvaluateVisibilityExpression(*operand.AsArray(), depth + 1);
}
