/*
 * Finds the nodes or the attribute that an expression calls, step by step: what one step finds is
 * where the next one starts. ResolveSomExpression parses the text, prepares the way up and hands
 * over to a Resolution, which lives for that one call. A search by name tries variables, children,
 * attributes, properties and siblings and then climbs, while up_nodes_ records the way; that
 * record later supplies the number for steps without one. For bindings, the first step that finds
 * nothing and those after it are made through MissingNodes instead of being searched.
 */
#include "xfa/som/som_resolver.h"

#include <algorithm>
#include <utility>

#include "xfa/model/document.h"
#include "xfa/som/missing_nodes.h"
#include "xfa/som/som_names.h"

using xfa::SomName;
using xfa::SomStep;

namespace {

// Bounds the recursion of ResolveByName; steps, looks into containers and climbs count together.
constexpr int kMaxLevel = 32;
constexpr unsigned kCreationStyles = xfa::kSomCreateNode | xfa::kSomBindNew | xfa::kSomBind;

}  // namespace

// What a binding has to make, and a step "[*]" from which it may have to start again.
struct SomResolver::Creation {
  xfa::MissingNodes missing;
  // Position in path_ of the first step "[*]", set by ApplyAll. Run goes back to it when all nodes
  // found are already bound.
  std::optional<size_t> all_start;
  // The node from which that step was resolved, and from which a second pass starts.
  CXFA_Node* all_parent = nullptr;
};

// The search for one expression.
class SomResolver::Resolution {
 public:
  Resolution(SomResolver& resolver, const xfa::SomPath& path, CXFA_Object* reference, unsigned style)
      : resolver_(resolver),
        document_(resolver.document_),
        scripts_(resolver.scripts_),
        up_nodes_(resolver.up_nodes_),
        path_(path),
        reference_(reference ? reference->AsNode() : nullptr),
        style_(style) {}

  SomResult Run(CXFA_Object* start, const CXFA_Node* bind_item);

 private:
  struct Found {
    std::vector<CXFA_Object*> objects = {};
    // If set, objects holds the owner of the attribute, not its value.
    const xfa::Member* attribute = nullptr;

    bool IsEmpty() const { return objects.empty(); }
    void Add(const Found& other) {
      objects.insert(objects.end(), other.objects.begin(), other.objects.end());
    }
  };
  // Without a condition, all that is found counts.
  struct Query {
    // The step is only referred to, and the name is a view of its text. Both rest on the path that
    // ResolveSomExpression keeps until Run returns.
    const SomStep& step;
    SomName name;
    // False in the inner searches through variables and unnamed containers: they hand back all
    // they find, and the outer search applies the condition once to the joined list. Were "[1]"
    // applied inside, two unnamed subforms with one Price each would yield nothing; joined, they
    // give the second Price.
    bool has_condition = true;
  };
  using Objects = std::vector<CXFA_Object*>;

  Objects ChooseStarts(const Objects& objects, const SomStep* next);
  Found FindStep(const Objects& starts, const SomStep& step, bool is_last, int level);
  Found ResolveSegment(CXFA_Object& current, const SomStep& step, unsigned style, int level);
  Found ResolveSpecialName(CXFA_Node& current, const SomStep& step, int level);
  Found ResolveByClass(CXFA_Node& current, const SomStep& step, unsigned style, int level);
  Found ResolveDescendant(CXFA_Node& current, const SomStep& step);
  Found ResolveTopLevelName(CXFA_Node& root, const SomStep& step, unsigned style);
  Found ResolveByName(CXFA_Node& current, const Query& query, unsigned style, int level);
  Found SearchChildren(CXFA_Node& current, const Query& query, unsigned style, int level);
  Found SearchProperties(CXFA_Node& current, const Query& query, unsigned style);
  Found SearchSiblings(CXFA_Node& current, const Query& query, unsigned style, int level);
  Found FindAttribute(CXFA_Object& object, CJXQ_WideView name, unsigned style);
  std::vector<Child> ChildrenFor(const CXFA_Node& container, const SomName& name);

  Found Finish(CXFA_Node& current, Found found, const Query& query, unsigned style) {
    if (query.has_condition) ApplyCondition(current, found.objects, query.step, style);
    return found;
  }
  void TakeLikeSiblings(const CXFA_Node& container, Found& found, const Query& query, unsigned style);
  int ImpliedIndex() const;
  void ApplyCondition(CXFA_Node& current, Objects& objects, const SomStep& step, unsigned style);
  void ApplyIndex(CXFA_Node& current, Objects& objects, int64_t index, unsigned style);
  void ApplyAll(CXFA_Node& current, Objects& objects, unsigned style);
  void ApplyPredicate(Objects& objects, const SomStep& step);
  void WantMissing(CXFA_Node& parent, int64_t count);

  SomResolver& resolver_;
  XfaDocument& document_;
  xfa::SomScripts& scripts_;
  // The way up from the reference, each parent behind its child. FindStep takes one off for each
  // start that finds something, and the last one left tells ImpliedIndex which like is meant. From
  // Price in Row[2] of Table, "Table.Row.Qty" records Price, Row[2] and Table if nothing nearer is
  // called Table. The first step takes Table off, so "Row" is read as Row[2], and Price is left
  // for "Qty". Inner searches go without kSomParent and so add nothing here.
  std::vector<CXFA_Node*>& up_nodes_;
  const xfa::SomPath& path_;
  const CXFA_Node* reference_;  // null if it is no node
  unsigned style_;
  size_t position_ = 0;  // of the step that is being resolved
  Creation creation_;
};

SomResult SomResolver::ResolveSomExpression(CXFA_Object* reference, CJXQ_WideView expression, unsigned style,
                                            CXFA_Node* bind_item, bool continues) {
  const xfa::SomPath path = xfa::ParseSomPath(expression);
  CXFA_Object* const start = reference ? reference : document_.GetRoot();
  if (path.empty() || !start) return {};
  const bool goes_up = style & (xfa::kSomSiblings | xfa::kSomParent);
  // What the last call left is kept only for an expression that continues it and does not go up
  // itself; its steps still take their implied numbers from there.
  if (!continues || goes_up) up_nodes_.clear();
  if (goes_up && reference && reference->IsNode()) up_nodes_.push_back(reference->AsNode());
  return Resolution(*this, path, reference, style).Run(start, bind_item);
}

SomResult SomResolver::Resolution::Run(CXFA_Object* start, const CXFA_Node* bind_item) {
  SomResult result;
  Objects objects = {start};
  const xfa::Member* attribute = nullptr;
  const bool creates = style_ & xfa::kSomCreateNode;
  // Settled before the first step, because ChooseStarts reads the element.
  if (creates) creation_.missing.SetElementFor(bind_item);
  bool is_creating = false;
  bool has_failed = false;
  int level = 0;

  // Steps are searched until one is not found. If nodes may be created, is_creating then stays
  // true, and this step and the rest are made without any search.
  while (!has_failed) {
    if (position_ < path_.size()) {
      const SomStep& step = path_[position_];
      const bool is_last = position_ + 1 == path_.size();
      if (!is_creating) {
        const Objects starts = ChooseStarts(objects, is_last ? nullptr : &path_[position_ + 1]);
        Found found = FindStep(starts, step, is_last, level++);
        if (!found.IsEmpty()) {
          objects = std::move(found.objects);
          attribute = found.attribute;
          // Only the first step may look beside its start and climb; the later ones go on from
          // what was found.
          style_ &= ~(xfa::kSomSiblings | xfa::kSomParent);
          ++position_;
          continue;
        }
        if (!creates) return result;
        is_creating = true;
        // WantMissing may already have noted which parent lacks how many nodes. Otherwise the last
        // start lacks one.
        if (!creation_.missing.parent && !starts.empty()) {
          creation_.missing.parent = starts.back()->AsNode();
          creation_.missing.count = 1;
        }
      }
      has_failed = !creation_.missing.Create(step, is_last);
      ++position_;
      continue;
    }

    // All steps are done.
    if (creates && !is_creating) {
      const auto keep_only = [&](CXFA_Object* object) {
        objects.clear();
        if (object) objects.push_back(object);
      };
      // A binding gets one node. Without a "[*]" that is the first object, and if it is no node,
      // the list becomes empty.
      if (!creation_.all_start) {
        keep_only(objects.empty() ? nullptr : objects[0]->AsNode());
      } else {
        const auto unbound = std::ranges::find_if(objects, [](CXFA_Object* object) {
          return object->IsNode() && !object->AsNode()->HasBoundNode();
        });
        if (unbound != objects.end()) {
          keep_only(*unbound);
        } else {  // the data hold no further one
          // With kSomBindNew, ApplyAll empties the result of the step "[*]" and asks for one more
          // node. The second pass therefore goes over to creating and does not come back here.
          style_ |= xfa::kSomBindNew;
          objects = {creation_.all_parent};
          position_ = *std::exchange(creation_.all_start, std::nullopt);
          continue;
        }
      }
    }
    if (!is_creating) {
      result.objects = objects;
      result.attribute = attribute;
    }
    if (attribute) {
      result.type = SomResult::Type::kAttribute;
      return result;
    }
    break;
  }

  if (style_ & kCreationStyles) {
    // After creating, result.objects is still empty at this point, so it holds just the parent
    // that MissingNodes ended with.
    if (creation_.missing.parent) {
      result.objects.push_back(creation_.missing.parent);
    } else {
      creation_.missing.TakeCount(path_.back());
    }
    result.type = creation_.missing.outcome;
    // Still set if "[*]" had nodes and a later step was missing, like Price in "Row[*].Price".
    // ApplyAll clears it when the new node is to stand for the "[*]" itself.
    if (result.type == SomResult::Type::kCreatedOne && creation_.all_start)
      result.type = SomResult::Type::kCreatedInAll;
    if (creates && !is_creating) result.type = SomResult::Type::kExisting;
  }
  return result;
}

// From which of the objects found so far the search goes on.
SomResolver::Resolution::Objects SomResolver::Resolution::ChooseStarts(const Objects& objects,
                                                                       const SomStep* next) {
  if (objects.size() < 2) return objects;
  // New nodes need a single place. If a data group is to be made and the next step has a number or
  // "[*]", that is the first object, otherwise the last.
  if (style_ & (xfa::kSomCreateNode | xfa::kSomBindNew)) {
    const bool has_index =
        next && (next->pick == SomStep::Pick::kAll || next->pick == SomStep::Pick::kIndex ||
                 next->pick == SomStep::Pick::kRelativeIndex);
    if (next) creation_.missing.TakeCount(*next);
    return {has_index && creation_.missing.element == XfaElement::kDataGroup ? objects.front()
                                                                             : objects.back()};
  }
  // The one in which the search began goes before its likes, unless they were asked for.
  if (position_ > 0 && path_[position_ - 1].pick != SomStep::Pick::kImplied) return objects;
  for (CXFA_Object* const object : objects) {
    if (reference_ && object->IsNode() && reference_->IsAtOrBelow(*object->AsNode())) return {object};
  }
  return objects;
}

SomResolver::Resolution::Found SomResolver::Resolution::FindStep(const Objects& starts, const SomStep& step,
                                                                 bool is_last, int level) {
  Found all;
  for (CXFA_Object* const object : starts) {
    Found found = ResolveSegment(*object, step, style_, level);
    if (found.IsEmpty()) continue;
    // In the middle of a path an attribute counts only through the object it holds, from which the
    // next step goes on. If there is none, this start has found nothing.
    if (found.attribute && !is_last) {
      CXFA_Object* const value = scripts_.ReadObjectAttribute(*found.objects[0], *found.attribute);
      if (!value) continue;
      found = {.objects = {value}};
    }
    // Done only after a success, so that the next step, one level further down, is compared with
    // the node one level further down on the way up.
    if (!up_nodes_.empty()) up_nodes_.pop_back();
    all.attribute = found.attribute;
    all.Add(found);
  }
  return all;
}

SomResolver::Resolution::Found SomResolver::Resolution::ResolveSegment(CXFA_Object& current,
                                                                       const SomStep& step, unsigned style,
                                                                       int level) {
  CXFA_Node* const node = current.AsNode();
  // An object that is no node is asked for its attributes only, whatever the kind of the step.
  if (!node) return FindAttribute(current, step.name, style);
  if (step.kind == SomStep::Kind::kAnyDepth || (style & xfa::kSomAnyChild))
    return ResolveDescendant(*node, step);
  if (step.kind == SomStep::Kind::kClass) return ResolveByClass(*node, step, style, level);
  if (step.kind == SomStep::Kind::kAllChildren) {
    Found found;
    for (CXFA_Node& child : node->Children()) found.objects.push_back(&child);
    return found;
  }
  if (step.name.starts_with(u'!') || step.name.starts_with(u'$'))
    return ResolveSpecialName(*node, step, level);
  // Special only as the first step; later, "this" is a name like any other.
  if (step.name == u"this" && level == 0) {
    CXFA_Object* const object = scripts_.GetCurrentThis();
    return object ? Found{.objects = {object}} : Found();
  }
  CXFA_Node* const root = document_.GetRoot();
  // At the root, names are looked up in the document and not among the children, and there is no
  // climbing.
  if (node == root) return ResolveTopLevelName(*node, step, style);
  const Query query{.step = step, .name = SomName(step.name, style & xfa::kSomByClass)};
  Found found = ResolveByName(*node, query, style, level);
  // From any other node, "xfa" leads to the root only after the search by name has found nothing.
  if (found.IsEmpty() && step.name == u"xfa" && root) found.objects = {root};
  return found;
}

// "$", "$form" and "!data"; all but the first only at the beginning of an expression.
SomResolver::Resolution::Found SomResolver::Resolution::ResolveSpecialName(CXFA_Node& current,
                                                                           const SomStep& step, int level) {
  if (step.name == u"$") return {.objects = {&current}};
  if (level > 0) return {};
  const CJXQ_WideView name = CJXQ_WideView(step.name).substr(1);
  if (step.name[0] == '!') {
    CXFA_Node* const datasets = document_.GetPacket(u"datasets");
    if (!datasets) return {};
    // With kSomChildren alone the search stays below the packet. The flags for creating are not
    // lost, since ApplyAll and ApplyIndex add those of style_.
    return ResolveByName(*datasets, {.step = step, .name = SomName(name, false)}, xfa::kSomChildren,
                         level + 1);
  }
  CXFA_Object* const object = name == u"xfa" ? document_.GetRoot() : document_.GetObjectByName(name);
  if (!object) return {};
  Found found{.objects = {object}};
  ApplyCondition(current, found.objects, step, style_);
  return found;
}

SomResolver::Resolution::Found SomResolver::Resolution::ResolveTopLevelName(CXFA_Node& root,
                                                                            const SomStep& step,
                                                                            unsigned style) {
  CXFA_Object* object = document_.GetObjectByName(step.name);
  if (!object && step.name == u"xfa") object = &root;
  if (!object) return FindAttribute(root, step.name, style);
  Found found{.objects = {object}};
  ApplyCondition(root, found.objects, step, style);
  return found;
}

SomResolver::Resolution::Found SomResolver::Resolution::ResolveByClass(CXFA_Node& current,
                                                                       const SomStep& step, unsigned style,
                                                                       int level) {
  // A name behind "#" is tried as an attribute first, even if the caller did not ask for
  // attributes. The search by element that follows drops the flag, as that question is settled.
  Found found = FindAttribute(current, step.name, xfa::kSomAttributes);
  if (!found.IsEmpty()) return found;
  const unsigned by_class = (style & ~xfa::kSomAttributes) | xfa::kSomByClass;
  found = ResolveByName(current, {.step = step, .name = SomName(step.name, true)}, by_class, level + 1);
  // If the node itself is among those left and no number was given, it is the one meant.
  if (step.pick == SomStep::Pick::kImplied && std::ranges::count(found.objects, &current))
    found.objects = {&current};
  return found;
}

SomResolver::Resolution::Found SomResolver::Resolution::ResolveDescendant(CXFA_Node& current,
                                                                          const SomStep& step) {
  const bool by_class = step.by_class || step.kind == SomStep::Kind::kClass;
  // The first hit decides which nodes count: "..Item[2]" is the third among the likes of that
  // first Item, not the third Item anywhere below.
  CXFA_Node* const first = FindDescendantByName(current, SomName(step.name, by_class));
  if (!first) return {};
  Found found{.objects = {first}};
  if (step.pick == SomStep::Pick::kImplied) return found;
  const std::vector<CXFA_Node*> siblings = xfa::CollectLikeSiblings(*first, by_class);
  found.objects.assign(siblings.begin(), siblings.end());
  ApplyCondition(current, found.objects, step, style_);
  return found;
}

SomResolver::Resolution::Found SomResolver::Resolution::FindAttribute(CXFA_Object& object, CJXQ_WideView name,
                                                                      unsigned style) {
  const xfa::Member* const attribute =
      style & xfa::kSomAttributes ? scripts_.FindScriptAttribute(object, name) : nullptr;
  return attribute ? Found{.objects = {&object}, .attribute = attribute} : Found();
}

// ---- The search by name: below the node, beside it, and further up ----

SomResolver::Resolution::Found SomResolver::Resolution::ResolveByName(CXFA_Node& current, const Query& query,
                                                                      unsigned style, int level) {
  // Each look into a container and each climb adds one to the number of the step. Beyond the bound
  // a branch simply finds nothing.
  if (level > kMaxLevel) return {};
  const unsigned kept = style & (xfa::kSomByClass | xfa::kSomKeepAll);
  if (style & xfa::kSomProperties) {
    const std::vector<Child> children = ChildrenFor(current, query.name);
    const auto is_variables = [](const Child& child) { return child.node->Is(XfaElement::kVariables); };
    // Variables go before the children, so a variable hides a child of the same name.
    if (const auto first = std::ranges::find_if(children, is_variables); first != children.end()) {
      CXFA_Node* const variables = first->node;
      Found found;
      if (query.name.text == variables->GetElementName()) {
        found.objects = {variables};
      } else {
        const Query inner{.step = query.step, .name = query.name, .has_condition = false};
        found = ResolveByName(*variables, inner,
                              xfa::kSomChildren | xfa::kSomKeepAll | (style & xfa::kSomByClass), level + 1);
      }
      if (!found.IsEmpty()) return Finish(current, std::move(found), query, style);
    }
  }
  if (style & xfa::kSomChildren) {
    Found found = SearchChildren(current, query, style, level);
    if (!found.IsEmpty()) return found;
  }
  Found attribute = FindAttribute(current, query.name.text, style);
  if (!attribute.IsEmpty()) return attribute;
  if (style & xfa::kSomProperties) {
    Found found = SearchProperties(current, query, style);
    if (!found.IsEmpty()) return found;
  }

  CXFA_Node* const parent = current.GetParent();
  // The topmost node has no siblings and no way up. It can only be meant itself, and by its
  // element name.
  if (!parent) {
    if (query.name.text != current.GetElementName()) return {};
    return Finish(current, {.objects = {&current}}, query, style);
  }
  if (style & xfa::kSomSiblings) {
    Found found = SearchSiblings(current, query, style, level);
    if (!found.IsEmpty()) return found;
  }
  if (!(style & xfa::kSomParent)) return {};
  // Noted before the call, because SearchSiblings compares its node with the last one on the way
  // up. The siblings just searched are the parent's children, so further up neither children nor
  // attributes are asked for again.
  up_nodes_.push_back(parent);
  return ResolveByName(*parent, query, xfa::kSomSiblings | xfa::kSomParent | xfa::kSomProperties | kept,
                       level + 1);
}

// Those that have the name, and those that are looked into.
std::vector<SomResolver::Child> SomResolver::Resolution::ChildrenFor(const CXFA_Node& container,
                                                                     const SomName& name) {
  // A changed edit count drops all lists, because they hold plain pointers to nodes and would not
  // know children added since.
  if (std::exchange(resolver_.listed_at_edit_, document_.GetTreeEditCount()) != document_.GetTreeEditCount())
    resolver_.long_lists_.clear();
  const ChildKey key = {.container = &container, .by_class = name.by_class, .name = name.text};
  const auto known = resolver_.long_lists_.find(key);
  // Returned as a copy, so the caller can go on iterating while a nested search clears or extends
  // the map.
  if (known != resolver_.long_lists_.end()) return known->second;

  constexpr int kManyChildren = 50;
  std::vector<Child> children;
  int count = 0;
  for (CXFA_Node& child : container.Children()) {
    ++count;
    // Properties and containers without a name are listed even if they do not fit, because the
    // callers look into them or compare element names themselves.
    const bool fits = name.Fits(child);
    if (fits || xfa::IsPropertyNode(child) || xfa::IsTransparentNode(child))
      children.push_back({&child, fits});
  }
  // Up to 50 children are listed anew each time; from 51 on the list is kept, so that repeated
  // lookups in a long table do not walk it again.
  if (count > kManyChildren) resolver_.long_lists_.emplace(key, children);
  return children;
}

SomResolver::Resolution::Found SomResolver::Resolution::SearchChildren(CXFA_Node& current, const Query& query,
                                                                       unsigned style, int level) {
  const Query inner{.step = query.step, .name = query.name, .has_condition = false};
  const unsigned inner_style = xfa::kSomChildren | xfa::kSomKeepAll | (style & xfa::kSomByClass);
  Found found;
  for (const auto& [next, fits_name] : ChildrenFor(current, query.name)) {
    CXFA_Node& child = *next;
    // Variables are left to ResolveByName and the other properties to SearchProperties. A page set
    // counts here only with kSomProperties, and is not looked into even then.
    const bool is_page_set = child.Is(XfaElement::kPageSet);
    if (child.Is(XfaElement::kVariables) ||
        (is_page_set ? !(style & xfa::kSomProperties) : xfa::IsPropertyNode(child)))
      continue;
    if (fits_name) found.objects.push_back(&child);
    if (!is_page_set && xfa::IsTransparentNode(child))
      found.Add(ResolveByName(child, inner, inner_style, level + 1));
  }
  if (found.IsEmpty()) return found;
  TakeLikeSiblings(current, found, query, style);
  return Finish(current, std::move(found), query, style);
}

// Through a container that has no name, its neighbours' nodes are likes too. The first one found stays first.
void SomResolver::Resolution::TakeLikeSiblings(const CXFA_Node& container, Found& found, const Query& query,
                                               unsigned style) {
  // Inner searches keep to their container: the outer one visits the neighbours itself and would
  // otherwise get their nodes twice.
  if ((style & xfa::kSomKeepAll) || !xfa::IsTransparentNode(container)) return;
  CXFA_Object* const first = found.objects[0];
  const std::vector<CXFA_Node*> siblings = xfa::CollectLikeSiblings(*first->AsNode(), query.name.by_class);
  // Only a longer list shows that there are likes outside this container, which the condition then
  // has to count too.
  if (siblings.size() <= found.objects.size()) return;
  found.objects.assign(siblings.begin(), siblings.end());
  found.objects[0] = first;
}

SomResolver::Resolution::Found SomResolver::Resolution::SearchProperties(CXFA_Node& current,
                                                                         const Query& query, unsigned style) {
  Found found;
  for (const Child& candidate : ChildrenFor(current, query.name)) {
    CXFA_Node& child = *candidate.node;
    if (child.Is(XfaElement::kVariables) || child.Is(XfaElement::kPageSet) || !xfa::IsPropertyNode(child))
      continue;
    const CJXQ_WideString name = child.GetName();
    // A property without a name answers to its element, such as "font", and one with a name to
    // that name alone. Extras and items that have a name are not found here.
    const bool fits = name.empty() ? child.GetElementName() == query.name.text
                                   : name == query.name.text && !child.Is(XfaElement::kExtras) &&
                                         !child.Is(XfaElement::kItems);
    if (fits) found.objects.push_back(&child);
  }
  if (!found.IsEmpty()) return Finish(current, std::move(found), query, style);

  // Scripts may name what is not there yet, such as a field's font.
  CXFA_Node* property = nullptr;
  // The occur of a subform is taken from its instance manager; without a manager nothing is found.
  if (query.name.text == u"occur" && current.Is(XfaElement::kSubform)) {
    if (CXFA_Node* const manager = current.FindInstanceManager())
      property = manager->GetProperty(XfaElement::kOccur);
  } else if (const XfaElementInfo* const element = XfaFindElementInfoByName(query.name.text)) {
    // May add a node to the form, so a mere lookup can change the tree. The condition of the step
    // is not applied to the result.
    property = current.GetOrCreateProperty(0, element->id, element->id != XfaElement::kPageSet);
  }
  return property ? Found{.objects = {property}} : Found();
}

SomResolver::Resolution::Found SomResolver::Resolution::SearchSiblings(CXFA_Node& current, const Query& query,
                                                                       unsigned style, int level) {
  CXFA_Node& parent = *current.GetParent();
  // The node from which the search came up goes before its likes; a table may have thousands of those.
  const bool is_own_way =
      level == 0 || (!(style & xfa::kSomKeepAll) && !up_nodes_.empty() && up_nodes_.back() == &current);
  // From within Row[7], plain "Row" is Row[7] at once. "Row[0]" and "#subform" need the whole
  // list.
  if (is_own_way && query.step.pick == SomStep::Pick::kImplied && !query.name.by_class &&
      query.name.Fits(current))
    return {.objects = {&current}};
  const Query inner{.step = query.step, .name = query.name, .has_condition = false};
  const unsigned inner_style =
      xfa::kSomChildren | xfa::kSomProperties | xfa::kSomKeepAll | (style & xfa::kSomByClass);
  Found found;
  for (const auto& [next, fits_name] : ChildrenFor(parent, query.name)) {
    CXFA_Node& sibling = *next;
    if (fits_name) found.objects.push_back(&sibling);
    // The node counts as a hit if it fits, but what lies inside it is left to SearchChildren and
    // to the levels passed on the way up.
    if (&sibling == &current) continue;
    // Of the properties, only variables and page sets are opened; a font or border beside the node
    // does not take part.
    const bool is_open = xfa::IsPropertyNode(sibling)
                             ? sibling.Is(XfaElement::kVariables) || sibling.Is(XfaElement::kPageSet)
                             : xfa::IsTransparentNode(sibling);
    if (is_open) found.Add(ResolveByName(sibling, inner, inner_style, level + 1));
  }
  if (found.IsEmpty()) return found;
  TakeLikeSiblings(parent, found, query, style);
  return Finish(current, std::move(found), query, style);
}

// ---- Which of the nodes found ----

int SomResolver::Resolution::ImpliedIndex() const {
  // Without a way up, the first like is meant.
  if (up_nodes_.empty()) return 0;
  const CXFA_Node& node = *up_nodes_.back();
  // Likes are counted by element where names do not serve: for nodes without one and for
  // properties other than page sets.
  const bool by_class =
      node.GetNameHash() == 0 || (xfa::IsPropertyNode(node) && !node.Is(XfaElement::kPageSet));
  return xfa::GetLikeSiblingIndex(node, by_class);
}

void SomResolver::Resolution::WantMissing(CXFA_Node& parent, int64_t count) {
  if (!(style_ & xfa::kSomCreateNode)) return;
  creation_.missing.parent = &parent;
  // Differences are formed in 64 bits by the callers and capped here, since the count is handed on
  // as an int.
  creation_.missing.count = static_cast<int>(std::min<int64_t>(count, std::numeric_limits<int>::max()));
}

void SomResolver::Resolution::ApplyCondition(CXFA_Node& current, Objects& objects, const SomStep& step,
                                             unsigned style) {
  switch (step.pick) {
    case SomStep::Pick::kImplied: {
      // A single hit counts whatever the implied number is: from Row[5], a lone Total is still
      // found.
      if ((style & xfa::kSomKeepAll) || objects.size() == 1) return;
      const size_t index = ImpliedIndex();
      if (index < objects.size()) {
        objects = {objects[index]};
      } else {
        // If the implied number is 4 and there are two likes, numbers 2 to 4 are lacking: 4 - 2 +
        // 1 = 3.
        WantMissing(current, static_cast<int64_t>(index) - static_cast<int64_t>(objects.size()) + 1);
        objects.clear();
      }
      return;
    }
    case SomStep::Pick::kAll:
      return ApplyAll(current, objects, style);
    case SomStep::Pick::kIndex:
      return ApplyIndex(current, objects, step.index, style);
    case SomStep::Pick::kRelativeIndex:
      // Added in 64 bits, so the sum cannot overflow. "[-1]" from Row[0] gives -1, for which
      // ApplyIndex finds nothing.
      return ApplyIndex(current, objects, int64_t{step.index} + ImpliedIndex(), style);
    case SomStep::Pick::kFormCalcPredicate:
    case SomStep::Pick::kJavaScriptPredicate:
      return ApplyPredicate(objects, step);
  }
}

void SomResolver::Resolution::ApplyAll(CXFA_Node& current, Objects& objects, unsigned style) {
  // The style passed in may have been cut down on the way, as for "!data" or after a climb, but
  // what the caller of the search asked for still holds.
  style |= style_;
  if ((style & xfa::kSomCreateNode) && (style & xfa::kSomBindNew)) {
    // No existing node will do, so one more is asked for. Without all_start, Run reports it as a
    // node made for the "[*]" itself.
    WantMissing(current, 1);
    objects.clear();
    creation_.all_start.reset();
    creation_.all_parent = nullptr;
  } else if ((style & (xfa::kSomCreateNode | xfa::kSomBind)) && !creation_.all_start) {
    // The first "[*]" is kept and later ones do not replace it. The list stays whole, and Run
    // picks an unbound node from the final result.
    creation_.all_start = position_;
    creation_.all_parent = &current;
  }
}

void SomResolver::Resolution::ApplyIndex(CXFA_Node& current, Objects& objects, int64_t index,
                                         unsigned style) {
  const int64_t count = static_cast<int64_t>(objects.size());
  if (index >= 0 && index < count) {
    objects = {objects[index]};
    return;
  }
  // Read before the list is cleared. Its element tells which property may be made, so at least one
  // must have been found.
  CXFA_Object* const last = objects.empty() ? nullptr : objects.back();
  objects.clear();
  if (index < 0) return;
  if ((style | style_) & xfa::kSomCreateNode) return WantMissing(current, index - count + 1);
  // A property that may occur several times is made on demand.
  const XfaPropertyInfo* const property =
      last ? XfaGetElementChild(current.GetElementId(), last->GetElementId()) : nullptr;
  // The index starts at 0: with a maximum of 4, "[3]" may still be made and "[4]" not.
  if (!property || property->max_count <= index) return;
  if (CXFA_Node* const node = current.GetOrCreateProperty(static_cast<int>(index), last->GetElementId()))
    objects = {node};
}

// The script may look up names itself, which must not disturb this search.
void SomResolver::Resolution::ApplyPredicate(Objects& objects, const SomStep& step) {
  const std::vector<CXFA_Node*> up_nodes = up_nodes_;
  const bool is_formcalc = step.pick == SomStep::Pick::kFormCalcPredicate;
  // From the back, so that erasing does not shift the objects still to be tested; the conditions
  // thus run from last to first.
  for (size_t i = objects.size(); i-- > 0;) {
    if (!scripts_.MeetsCondition(*objects[i], step.predicate, is_formcalc))
      objects.erase(objects.begin() + i);
  }
  // The list belongs to the resolver, and a nested ResolveSomExpression may have cleared or
  // refilled it.
  up_nodes_ = up_nodes;
}
