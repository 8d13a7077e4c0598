// Breaks, overflows and bookends: where they lead, and what they put around the content.

#include "xfa/data/merge.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"
#include "xfa/pages/form_pages.h"
#include "xfa/script/script_context.h"

using enum XfaElement;

namespace {

CXFA_Node* ContainerAbove(const CXFA_Node& node) {
  return node.GetRelativeOfType(XfaRelative::kParent, XfaObjectType::kFormContainerNode);
}

CXFA_Node* TemplateOf(CXFA_Node* node) { return node ? node->GetTemplateNode() : nullptr; }

// Returns a part of the same text, so it lives no longer than that does. For "  a b " the start is
// 2 and the last character is at 4, which gives a length of 3: "a b".
CJXQ_WideView TrimBlanks(CJXQ_WideView text) {
  constexpr CJXQ_WideView kBlanks = u" \t\r\n";
  const size_t start = text.find_first_not_of(kBlanks);
  if (start == text.npos) return {};
  return text.substr(start, text.find_last_not_of(kBlanks) + 1 - start);
}

// A bookend may name itself, or another whose own leads back to it: there would be no end of them.
bool StandsWithin(const CXFA_Node& node, const CXFA_Node& form_template) {
  // Begins with the node itself, so a template cannot be instantiated directly inside its own
  // instance either.
  for (const CXFA_Node* above = &node; above; above = above->GetParent()) {
    if (above->GetTemplateNode() == &form_template) return true;
  }
  return false;
}

struct OverflowAttributes {
  XfaAttribute target, leader, trailer;
};

// A kBreak keeps its overflow settings among others, under longer names; an element of its own has
// the plain ones.
OverflowAttributes AttributesOf(const CXFA_Node& overflow) {
  if (overflow.Is(kBreak))
    return {XfaAttribute::kOverflowTarget, XfaAttribute::kOverflowLeader, XfaAttribute::kOverflowTrailer};
  return {XfaAttribute::kTarget, XfaAttribute::kLeader, XfaAttribute::kTrailer};
}

}  // namespace

// ---- Targets ----

// "#id", or the name of a node, which may be wrapped as "som(name)".
CXFA_Node* CXFA_PageManager::ResolveTarget(CXFA_Node* reference, CJXQ_WideView target, bool allow_names) {
  // An id is looked up in the template packet whatever the reference is, and also when names are
  // not allowed.
  if (target.starts_with(u'#'))
    return XfaDocument::FindNodeById(document_.GetPacket(u"template"), target.substr(1));
  if (!allow_names || target.empty()) return nullptr;
  // Five characters go: four in front and one behind. "som(foot)" has nine, which leaves the four
  // of "foot".
  if (target.starts_with(u"som(") && target.ends_with(u')')) target = target.substr(4, target.size() - 5);
  const SomResult result =
      document_.GetScriptContext()->ResolveSomExpression(reference, target, xfa::kSomFromScript);
  return result.objects.empty() ? nullptr : result.objects[0]->AsNode();
}

// The whole text is one target, or else the first of its words that is one.
CXFA_Node* CXFA_PageManager::ResolveTargetList(CXFA_Node* reference, CJXQ_WideView list, bool allow_names) {
  list = TrimBlanks(list);
  if (list.empty()) return nullptr;
  // The whole text goes first because an expression may itself contain blanks.
  if (CXFA_Node* const node = ResolveTarget(reference, list, allow_names)) return node;
  // A single word was already tried as the whole text.
  if (list.find(u' ') == list.npos) return nullptr;
  while (!list.empty()) {
    const CJXQ_WideView word = list.substr(0, list.find(u' '));
    if (word.empty()) return nullptr;
    if (CXFA_Node* const node = ResolveTarget(reference, word, allow_names)) return node;
    // The last word has no blank behind it, so the length is capped: of "a bc", first 2 characters
    // go, then 2 rather than 3.
    list.remove_prefix(std::min(word.size() + 1, list.size()));
  }
  return nullptr;
}

// Tells whether the content moved on. A target of the wrong kind counts as none, which means a
// plain advance. If the target is the area already in use, the content stays there unless
// start_new asks for a fresh one. Other target types move nothing.
bool CXFA_PageManager::JumpToBreakTarget(XfaEnum target_type, CXFA_Node* target, bool start_new) {
  if (target_type == XfaEnum::kContentArea) {
    if (target && !target->Is(kContentArea)) target = nullptr;
    if (!target) return Advance();
    if (target == choice_.GetContentArea() && !start_new) return false;
    return Advance(target->GetParent(), target);
  }
  if (target_type == XfaEnum::kPageArea) {
    if (target && !target->Is(kPageArea)) target = nullptr;
    if (target && target == choice_.GetPageArea() && !start_new) return false;
    return Advance(target, nullptr, true);
  }
  return false;
}

// ---- Breaks ----

// True when the content goes on in another area. `templates` gets the leader and trailer that are to be made.
bool CXFA_PageManager::ApplyBreak(CXFA_Node& node, bool before, xfa::BreakResult& templates) {
  // The three kinds of node differ: a kBreak only jumps and leaves `templates` empty, while
  // kBreakBefore and kBreakAfter may also have a script, a leader and a trailer.
  const bool start_new = node.ReadBooleanValue(XfaAttribute::kStartNew).value_or(false);
  if (node.Is(kBreak)) {
    const CJXQ_WideString target =
        node.GetTextOrEmpty(before ? XfaAttribute::kBeforeTarget : XfaAttribute::kAfterTarget);
    return JumpToBreakTarget(node.GetEnumOrUnknown(before ? XfaAttribute::kBefore : XfaAttribute::kAfter),
                             ResolveTargetList(root_page_set_, target), start_new);
  }
  if (!node.Is(kBreakBefore) && !node.Is(kBreakAfter)) return false;
  CXFA_Node* const container = ContainerAbove(node);
  // Only a script with text is run. If it answers false the break is dropped before anything is
  // looked up, so no leader or trailer is made.
  if (CXFA_Node* const script = node.FindChildByElement(kScript);
      script && container && !script->GetContentText().empty() &&
      !document_.GetFormNotify()->RunBreakScript(*script, *container)) {
    return false;
  }
  CXFA_Node* const container_template = TemplateOf(container);
  // Leader and trailer are resolved from the template of the container, the target from the page
  // sets. Both templates are filled in even if the function then returns false, and ExecuteBreak
  // still instantiates them.
  templates.leader = ResolveTargetList(container_template, node.GetTextOrEmpty(XfaAttribute::kLeader));
  templates.trailer = ResolveTargetList(container_template, node.GetTextOrEmpty(XfaAttribute::kTrailer));
  CXFA_Node* const target = ResolveTargetList(root_page_set_, node.GetTextOrEmpty(XfaAttribute::kTarget));
  if (JumpToBreakTarget(node.GetEnumOrUnknown(XfaAttribute::kTargetType), target, start_new)) return true;

  // The first subform of all has nothing from which to break away, but may have a leader.
  if (!node.Is(kBreakBefore) || !templates.leader || positions_.empty() || current_ != 0 || !container)
    return false;
  // The container must be the first one inside a container that stands directly below the form.
  // The answer is then true although no jump was made.
  const CXFA_Node* const above = ContainerAbove(*container);
  return above && above->GetParent() && above->GetParent()->Is(kForm) &&
         xfa::FirstContainerChild(*above) == container;
}

// One that was saved with the form.
CXFA_Node* CXFA_PageManager::TakeStoredLeader(const CXFA_Node& form_template, const CXFA_Node& parent) {
  // Matches by the hash of the name among the leaders waiting for this parent. One that is found
  // leaves the list, so it is handed out once.
  const auto stored = document_.pending_leaders.find(&parent);
  if (stored == document_.pending_leaders.end()) return nullptr;
  const auto found = std::ranges::find(stored->second, form_template.GetNameHash(),
                                       [](const CXFA_Node* node) { return node->GetNameHash(); });
  if (found == stored->second.end()) return nullptr;
  CXFA_Node* const leader = *found;
  stored->second.erase(found);
  xfa::ReleaseFromData(*leader);
  return leader;
}

// Makes an instance of the template below the parent, or uses again one that an earlier layout
// left over. Returns null without a template or parent, when the template would stand within
// itself, when too many were made, or when the merge gives nothing.
CXFA_Node* CXFA_PageManager::Instantiate(CXFA_Node* form_template, CXFA_Node* parent) {
  if (!form_template || !parent || StandsWithin(*parent, *form_template)) return nullptr;
  // Calls that reuse a node count too. The first test stops the counter one past the limit, so it
  // cannot grow without end.
  if (made_count_ > kMostMade || ++made_count_ > kMostMade) return nullptr;
  CXFA_Node* scope = nullptr;
  // The nearest container with bound data, from the parent upwards, sets the scope; without one it
  // is the whole data packet.
  for (const CXFA_Node* node = parent; node && node->IsContainer() && !scope; node = node->GetParent())
    scope = node->GetBoundDataNode();
  if (!scope) scope = document_.GetPacket(u"data");

  // Instances are kept for each pair of template and parent: `used` has those handed out, in
  // order, and `kept` those free to be handed out again.
  Generated& generated = generated_[{form_template, parent}];
  // Instances without a parent are taken from the back and put at the front, which keeps their
  // order: if B and C of A, B, C are detached, `kept` begins with B, C.
  while (!generated.used.empty() && !generated.used.back()->GetParent()) {  // they were not needed
    generated.kept.push_front(generated.used.back());
    generated.used.pop_back();
  }
  CXFA_Node* kept = nullptr;
  if (!generated.kept.empty()) {
    kept = generated.kept.front();
    generated.kept.pop_front();
  }
  // A stored leader is looked for only when nothing is left over from before, so it remains
  // available otherwise.
  CXFA_Node* const stored = kept ? nullptr : TakeStoredLeader(*form_template, *parent);
  if (stored) kept = stored;
  if (kept) parent->InsertChildBefore(*kept, parent->GetFirstChild());  // where the merge looks for it
  // It shows data, but adds none: the next merge would take them for a subform of the user's.
  CXFA_Node* const instance = document_.GetMerge()->MergeContainer(
      *form_template, *parent, scope, {.one_instance = true, .bind_data = true, .look_up = true});
  // The merge may have made a new node instead of taking the one offered, which would then remain
  // as a second copy.
  if (kept && kept != instance && kept->GetParent()) xfa::DiscardGeneratedNode(kept);
  if (!instance) return nullptr;
  instance->ChangeFlag(kNodeLayoutMade, true);
  instance->ChangeFlag(kNodeUnmerged, false);
  RemoveUnused(*instance);
  generated.used.push_back(instance);
  // A node reused from `kept` is not listed as new, but a stored one is, even though the merge
  // took it as it was.
  if (instance != kept || stored) new_generated_.push_back(instance);
  return instance;
}

xfa::BreakResult CXFA_PageManager::ExecuteBreak(CXFA_Node& node, bool before) {
  CXFA_Node* const container = ContainerAbove(node);
  if (!container || !xfa::TakesSpace(*container)) return {};
  xfa::BreakResult templates;
  xfa::BreakResult result{.happened = true};
  // Forgotten at once, so that the same break acts normally the next time. It does not jump again;
  // without a leader there is nothing left to do, and the result is that of no break.
  if (&node == opening_break_) {
    // The first page was chosen by it.
    opening_break_ = nullptr;
    templates.leader = ResolveTargetList(TemplateOf(container), node.GetTextOrEmpty(XfaAttribute::kLeader));
    if (!templates.leader) return {};
    result.starts_area = true;
  } else {
    result.starts_area = ApplyBreak(node, before, templates);
  }
  // Leader and trailer become siblings of the container that has the break, not its children.
  CXFA_Node* const parent = ContainerAbove(*container);
  result.leader = Instantiate(templates.leader, parent);
  result.trailer = Instantiate(templates.trailer, parent);
  return result;
}

// ---- Overflows ----

CXFA_Node* CXFA_PageManager::FindOverflowTarget(CXFA_Node& form_node) {
  if (!form_node.FindChildByElement(kOverflow) && !form_node.FindChildByElement(kBreak)) return nullptr;
  for (CXFA_Node& child : form_node.Children()) {
    if (child.Is(kOverflow)) return &child;
    if (!child.Is(kBreak)) continue;
    const OverflowAttributes names = AttributesOf(child);
    for (const XfaAttribute attribute : {names.target, names.leader, names.trailer}) {
      if (!child.GetTextOrEmpty(attribute).empty()) return &child;
    }
    // The first kBreak or kOverflow among the children decides. A kBreak counts only if it names a
    // target, leader or trailer.
    return nullptr;
  }
  return nullptr;
}

xfa::BreakResult CXFA_PageManager::ExecuteOverflow(CXFA_Node* overflow, bool /*merge_data*/,
                                                   bool start_page) {
  // The work is split over two kinds of call: with start_page it only moves to the target, and
  // without it only makes the leader and trailer. Moving does not depend on the other having come
  // first.
  if (!overflow) return {};
  xfa::BreakResult result{.happened = true};
  const OverflowAttributes names = AttributesOf(*overflow);
  if (start_page) {
    // One jump is enough: while the flag is set, later calls report the overflow but move nothing.
    // An overflow whose target is not found leaves the flag alone.
    if (has_overflowed_) return result;
    CXFA_Node* const target = ResolveTargetList(root_page_set_, overflow->GetTextOrEmpty(names.target));
    if (!target) return result;
    has_overflowed_ = true;
    // The type follows from the target itself, as an overflow states none. start_new is true, so
    // that a target equal to the current area still gives a new one.
    result.starts_area = JumpToBreakTarget(
        target->Is(kContentArea) ? XfaEnum::kContentArea : XfaEnum::kPageArea, target, true);
    return result;
  }
  // The instances go below the direct parent of the overflow, while their names are resolved from
  // the template of its container.
  CXFA_Node* const parent = overflow->GetParent();
  CXFA_Node* const container_template = TemplateOf(ContainerAbove(*overflow));
  result.leader =
      Instantiate(ResolveTargetList(container_template, overflow->GetTextOrEmpty(names.leader)), parent);
  result.trailer =
      Instantiate(ResolveTargetList(container_template, overflow->GetTextOrEmpty(names.trailer)), parent);
  return result;
}

// ---- Bookends ----

CXFA_Node* CXFA_PageManager::ExecuteBookend(CXFA_Node& node, bool leader) {
  CXFA_Node* const container = ContainerAbove(node);
  CXFA_Node* form_template = nullptr;
  if (node.Is(kBreak)) {
    const XfaAttribute name = leader ? XfaAttribute::kBookendLeader : XfaAttribute::kBookendTrailer;
    // Without names, only "#id" can lead to a template here, so no reference is needed.
    form_template = ResolveTargetList(nullptr, node.GetTextOrEmpty(name), false);
  } else if (node.Is(kBookend)) {
    const XfaAttribute name = leader ? XfaAttribute::kLeader : XfaAttribute::kTrailer;
    form_template = ResolveTargetList(TemplateOf(container), node.GetTextOrEmpty(name));
  }
  // A bookend goes inside the container it belongs to, unlike the leader of a break. For any other
  // kind of node the template is still null, and so is the result.
  return Instantiate(form_template, container);
}
