/*
 * Renames form fields by moving widgets in the document's tree of fields, where a full name is the
 * path of "T" parts from the top, joined by dots. CheckNewName and RenameField both split the name
 * and let Renaming look up where it leads, which changes nothing. RenameField then either writes a
 * new last part in place or detaches the widget and adds it elsewhere, alone or joined to a field.
 * FieldTree does the linking for this, in the dictionaries alone, so the form is reloaded at the
 * end. The states of buttons must be read before the tree changes and are stored after it.
 */
#include "editors/form_fields/field_renaming.h"

#include <algorithm>

#include "base/limits.h"
#include "editors/form_fields/button_states.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/interaction/event_scope.h"

namespace editors {
namespace {

using pdf::FieldType;

// What a field tells its widgets, and a widget takes along when it leaves.
constexpr const char* kFieldEntries[] = {"FT", "Ff", "TU", "TM",  "DA", "Q",  "DS",
                                         "RV", "V",  "DV", "Opt", "I",  "TI", "MaxLen"};

// Of "AA". All other events are those of one widget.
bool IsFieldEvent(std::string_view key) { return key == "K" || key == "F" || key == "V" || key == "C"; }

bool IsCheckableField(const CJXQPDF_Dictionary& field) {
  return pdf::IsCheckable(FieldTypeOfDictionary(&field));
}

// Cuts the name at its dots: "a.b" gives "a" and "b". As the loop also runs at the very end, "a."
// gives "a" and an empty part, and an empty name gives one empty part. So there is a last part in
// any case.
std::vector<std::u16string> SplitName(std::u16string_view name) {
  std::vector<std::u16string> parts;
  for (size_t start = 0; start <= name.size();) {
    const size_t end = std::min(name.find(u'.', start), name.size());
    parts.emplace_back(name.substr(start, end - start));
    start = end + 1;
  }
  return parts;
}

// Compares the objects themselves, not their contents. The size of the list means that the entry
// is not there, which callers must check before they use the place.
size_t PlaceIn(const CJXQPDF_Array& list, const CJXQPDF_Dictionary& entry) {
  size_t place = 0;
  while (place < list.size() && list.GetDirectObjectAt(place) != &entry) ++place;
  return place;
}

// Edits the links of the tree, which go both ways: "Parent" upwards, and "Kids" or the form's
// "Fields" downwards. Both sides must change together. It only refers to the document and the
// form, which must outlive it.
class FieldTree {
 public:
  FieldTree(CJXQPDF_Document& document, CJXQPDF_Dictionary& form) : document_(document), form_(form) {}

  // Null for the list of the top level, which belongs to the form.
  static CJXQPDF_Dictionary* ParentOf(const CJXQPDF_Dictionary& node) { return node.GetDictFor("Parent"); }

  // This is for writing: it creates a missing list and marks it as changed before the caller has
  // touched it. Lookups use ReadListOf instead.
  CJXQPDF_Array& ListOf(CJXQPDF_Dictionary* node) {
    CJXQPDF_Dictionary& holder = node ? *node : form_;
    const char* const key = node ? "Kids" : "Fields";
    CJXQPDF_Array* list = holder.GetArrayFor(key);
    if (!list) list = holder.SetFor(key, NewPdfArray());
    pdf::MarkPartChanged(*list, holder);
    return *list;
  }
  const CJXQPDF_Array* ReadListOf(const CJXQPDF_Dictionary* node) const {
    return node ? node->GetArrayFor("Kids") : form_.GetArrayFor("Fields");
  }

  // A kid with a name is a field, one without is just a widget. This tells a group from a field
  // that has several widgets.
  static bool HasNamedKids(const CJXQPDF_Dictionary& node) {
    const CJXQPDF_Array* const kids = node.GetArrayFor("Kids");
    for (size_t i = 0; kids && i < kids->size(); ++i) {
      const CJXQPDF_Dictionary* const kid = kids->GetDictObjectAt(i);
      if (kid && kid->KeyExist("T")) return true;
    }
    return false;
  }

  // The node is linked by its object number, so it must be an indirect object. It is not taken out
  // of an earlier list; that has to be done before.
  void Append(CJXQPDF_Dictionary* parent, CJXQPDF_Dictionary& node) {
    ListOf(parent).AddReference(&document_, node.GetObjNum());
    parent ? node.SetReferenceFor("Parent", &document_, parent->GetObjNum())
           : static_cast<void>(node.RemoveFor("Parent"));
    node.MarkChanged();
  }

  void Remove(CJXQPDF_Dictionary& node) {
    CJXQPDF_Dictionary* const parent = ParentOf(node);
    CJXQPDF_Array& list = ListOf(parent);
    // Going backwards keeps the remaining indices right while entries are removed, so a node that
    // is listed twice goes completely.
    for (size_t i = list.size(); i-- > 0;) {
      if (list.GetDirectObjectAt(i) == &node) list.RemoveAt(i);
    }
    // A group without fields has no name left to give.
    if (parent && list.empty()) Remove(*parent);
    node.RemoveFor("Parent");
  }

  // Also in the order of calculation.
  void Replace(const CJXQPDF_Dictionary& old, CJXQPDF_Dictionary& by) {
    // The new node takes the very place of the old one, so the order of the siblings stays. The
    // old one keeps its "Parent" entry, which the caller must deal with if the node lives on.
    CJXQPDF_Dictionary* const parent = ParentOf(old);
    ReplaceIn(ListOf(parent), old, by);
    parent ? by.SetReferenceFor("Parent", &document_, parent->GetObjNum())
           : static_cast<void>(by.RemoveFor("Parent"));
    ReplaceInCalculationOrder(old, by);
    by.MarkChanged();
  }
  void ReplaceInCalculationOrder(const CJXQPDF_Dictionary& old, const CJXQPDF_Dictionary& by) {
    if (CJXQPDF_Array* const order = form_.GetArrayFor("CO")) {
      ReplaceIn(*order, old, by);
      pdf::MarkPartChanged(*order, form_);
    }
  }
  // The new node is calculated right after its model: with A and B in the order and A as the
  // model, it becomes A, node, B. If the model is not calculated, the node is not either.
  void AddToCalculationOrderOf(const CJXQPDF_Dictionary& model, const CJXQPDF_Dictionary& node) {
    CJXQPDF_Array* const order = form_.GetArrayFor("CO");
    const size_t place = order ? PlaceIn(*order, model) : 0;
    if (!order || place == order->size()) return;
    order->InsertAt(place + 1, NewPdfReference(&document_, node.GetObjNum()));
    pdf::MarkPartChanged(*order, form_);
  }
  void RemoveFromCalculationOrder(const CJXQPDF_Dictionary& node) {
    CJXQPDF_Array* const order = form_.GetArrayFor("CO");
    const size_t place = order ? PlaceIn(*order, node) : 0;
    if (!order || place == order->size()) return;
    order->RemoveAt(place);
    pdf::MarkPartChanged(*order, form_);
  }

  // The node is in no list until Append or Replace links it. It has "Kids" from the start, by
  // which Join tells a separate field from one that is its own widget.
  CJXQPDF_Dictionary& MakeNode(std::u16string_view name) {
    CJXQPDF_Dictionary& node = *document_.AddIndirectObject(NewPdfDictionary());
    node.SetUnicodeTextFor("T", name);
    node.SetFor("Kids", NewPdfArray());
    return node;
  }

  // The widget's own entries win.
  void TakeAlong(const CJXQPDF_Dictionary& field, CJXQPDF_Dictionary& widget) {
    // Under another parent the widget would lose what it inherited, so these entries are written
    // into it. Field and widget may be the same dictionary; then only what comes from the groups
    // above is added.
    for (const char* const key : kFieldEntries) {
      const CJXQPDF_Object* const value = GetFieldAttrInherited(&field, key);
      if (value && !widget.KeyExist(key)) widget.SetFor(key, value->ReferenceOrClone(&document_));
    }
    TakeFieldActions(field, widget);
    widget.MarkChanged();
  }

  // What the widget has from its field goes; what is its own stays.
  static void LeaveToField(CJXQPDF_Dictionary& widget) {
    widget.RemoveFor("T");
    for (const std::string_view key : kFieldEntries) {
      // The text look and the alignment may differ between the widgets of one field, so these two
      // stay.
      if (key != "DA" && key != "Q") widget.RemoveFor(key);
    }
    const CJXQPDF_Dictionary* const actions = widget.GetDictFor("AA");
    // The actions are edited in a copy, as the dictionary may be an indirect object that other
    // widgets refer to.
    std::unique_ptr<CJXQPDF_Dictionary> own = actions ? actions->CloneDict() : NewPdfDictionary();
    for (const char* const key : {"K", "F", "V", "C"}) own->RemoveFor(key);
    widget.SetFor("AA", own->empty() ? nullptr : std::move(own));
  }

 private:
  void TakeFieldActions(const CJXQPDF_Dictionary& field, CJXQPDF_Dictionary& widget) {
    const CJXQPDF_Object* const value = GetFieldAttrInherited(&field, "AA");
    const CJXQPDF_Dictionary* const actions = value ? value->GetDict() : nullptr;
    // A field that is its own widget keeps its actions as they are.
    if (!actions || &field == &widget) return;
    const CJXQPDF_Dictionary* const present = widget.GetDictFor("AA");
    std::unique_ptr<CJXQPDF_Dictionary> all = present ? present->CloneDict() : NewPdfDictionary();
    for (const auto& [key, action] : *actions) {
      if (IsFieldEvent(key) && !all->KeyExist(key)) all->SetFor(key, action->ReferenceOrClone(&document_));
    }
    if (!all->empty()) widget.SetFor("AA", std::move(all));
  }

  void ReplaceIn(CJXQPDF_Array& list, const CJXQPDF_Dictionary& old, const CJXQPDF_Dictionary& by) {
    if (const size_t place = PlaceIn(list, old); place < list.size())
      list.SetAt(place, NewPdfReference(&document_, by.GetObjNum()));
  }

  CJXQPDF_Document& document_;
  CJXQPDF_Dictionary& form_;
};

// Where a name leads, as if the widget had left its field already.
struct Destination {
  // Set for a group, for a field of another type, and if a field stands where the path needs a
  // group. It must be looked at first, as `field` may be set as well. If neither is set, the name
  // is free.
  bool is_taken = false;
  CJXQPDF_Dictionary* field = nullptr;   // to be joined
  CJXQPDF_Dictionary* parent = nullptr;  // the deepest group that is there; null for the top level
  size_t depth = 0;                      // of that group
};

// One move of one widget. The field is the widget itself if it has a name or no parent, else its
// parent. Find comes before Run, which relinks the tree and so uses the lookup up.
class Renaming {
 public:
  Renaming(const FieldWidget& widget, CJXQPDF_Dictionary& dictionary, CJXQPDF_Dictionary& form)
      : tree_(*widget.GetDocument(), form),
        widget_(dictionary),
        field_(dictionary.KeyExist("T") || !FieldTree::ParentOf(dictionary)
                   ? dictionary
                   : *FieldTree::ParentOf(dictionary)) {}

  CJXQPDF_Dictionary& GetField() const { return field_; }

  // Follows the parts from the top. If for "a.b.c" only the group "a" is there, it returns that as
  // the parent with the depth 1, and Run has to make "b". The widget itself becomes "c".
  Destination Find(const std::vector<std::u16string>& parts) const {
    Destination found;
    for (size_t i = 0; i < parts.size(); ++i) {
      CJXQPDF_Dictionary* const node = FindIn(found.parent, parts[i]);
      if (!node) return found;
      const bool is_group = FieldTree::HasNamedKids(*node);
      if (i + 1 == parts.size()) {
        found.is_taken = is_group || FieldTypeOfDictionary(node) != FieldTypeOfDictionary(&field_);
        found.field = node;
        return found;
      }
      if (!is_group) {
        found.is_taken = true;  // a field has no fields below it
        return found;
      }
      found.parent = node;
      found.depth = i + 1;
    }
    return found;
  }

  // If "a" holds only "b", Find passes over it when "a.b" becomes "a.c.d". New groups "a" and "c"
  // are made then, and Detach removes the old "a". So the parent found is never one that vanishes
  // on the way.
  void Run(const std::vector<std::u16string>& parts, const Destination& destination) {
    // Groups that are about to be empty may be needed again.
    CJXQPDF_Dictionary* parent = destination.parent;
    if (!destination.field) {
      for (size_t i = destination.depth; i + 1 < parts.size(); ++i) {
        CJXQPDF_Dictionary& node = tree_.MakeNode(parts[i]);
        tree_.Append(parent, node);
        parent = &node;
      }
    }
    // The state must be read before Detach, which takes the field apart.
    std::vector<ButtonState> own = IsCheckableField(field_) ? TakeOwnState() : std::vector<ButtonState>();
    Detach();
    if (destination.field) {
      Join(*destination.field, own);
    } else {
      widget_.SetUnicodeTextFor("T", parts.back());
      tree_.Append(parent, widget_);
      if (!own.empty()) StoreButtonStates(widget_, own);
    }
  }

 private:
  // Says whether the node would be gone once the widget has left, that is, whether all below it
  // ends at this widget. Another node without kids is a field that stays. The limit of depth ends
  // the search if the kids form a circle; such a node counts as staying.
  bool IsLeftEmpty(const CJXQPDF_Dictionary& node, int depth = 0) const {
    if (&node == &widget_) return true;
    const CJXQPDF_Array* const kids = node.GetArrayFor("Kids");
    if (!kids || kids->empty() || depth > base::limits::kMaxFieldChainDepth) return false;
    for (size_t i = 0; i < kids->size(); ++i) {
      const CJXQPDF_Dictionary* const kid = kids->GetDictObjectAt(i);
      if (!kid || !IsLeftEmpty(*kid, depth + 1)) return false;
    }
    return true;
  }

  CJXQPDF_Dictionary* FindIn(const CJXQPDF_Dictionary* parent, std::u16string_view name) const {
    const CJXQPDF_Array* const list = tree_.ReadListOf(parent);
    for (size_t i = 0; list && i < list->size(); ++i) {
      CJXQPDF_Dictionary* const node = list->GetDictObjectAt(i);
      // Passing over a node that will be gone lets a later sibling of the same name be found.
      if (node && node->GetUnicodeTextFor("T") == name && !IsLeftEmpty(*node)) return node;
    }
    return nullptr;
  }

  std::vector<ButtonState> TakeOwnState() {
    std::vector<ButtonState> own;
    for (const ButtonState& state : ReadButtonStates(field_)) {
      if (state.widget == &widget_) own.push_back(state);
    }
    return own;
  }

  void Detach() {
    if (&field_ == &widget_) {
      // This must come before Remove, which cuts the link to the groups that the entries are
      // inherited from.
      tree_.TakeAlong(widget_, widget_);  // from the groups above it
      tree_.Remove(widget_);
      return;
    }
    const bool is_button = IsCheckableField(field_);
    std::vector<ButtonState> others = is_button ? ReadButtonStates(field_) : std::vector<ButtonState>();
    // The leaving widget is no longer among the states that are stored for the field at the end.
    std::erase_if(others, [&](const ButtonState& state) { return state.widget == &widget_; });
    tree_.TakeAlong(field_, widget_);
    // For buttons these entries speak of all widgets of the field together, so the copies would be
    // wrong for a single one. Its own state is stored later by Run or Join.
    if (is_button) widget_.RemoveFor("Opt"), widget_.RemoveFor("V"), widget_.RemoveFor("DV");
    CJXQPDF_Array& kids = tree_.ListOf(&field_);
    if (const size_t place = PlaceIn(kids, widget_); place < kids.size()) kids.RemoveAt(place);
    widget_.RemoveFor("Parent");
    // The widget was the only one, so it takes over the field's turn in the calculation, and the
    // field goes with the groups that it leaves empty.
    if (kids.empty()) {
      tree_.ReplaceInCalculationOrder(field_, widget_);
      tree_.Remove(field_);
      return;
    }
    tree_.AddToCalculationOrderOf(field_, widget_);
    CJXQPDF_Dictionary* remaining = &field_;
    // Of two widgets one is left, and it becomes one dictionary with its field: it takes the
    // entries, the name and the place. With three, two are left and the field stays as it is. The
    // entries must be copied while the field is still linked to its groups.
    if (CJXQPDF_Dictionary* const last = kids.size() == 1 ? kids.GetDictObjectAt(0) : nullptr) {
      tree_.TakeAlong(field_, *last);
      last->SetUnicodeTextFor("T", field_.GetUnicodeTextFor("T"));
      tree_.Replace(field_, *last);
      remaining = last;
    }
    if (is_button) StoreButtonStates(*remaining, others);
  }

  void Join(CJXQPDF_Dictionary& target, const std::vector<ButtonState>& own) {
    std::vector<ButtonState> states = own.empty() ? std::vector<ButtonState>() : ReadButtonStates(target);
    CJXQPDF_Dictionary* field = &target;
    if (!target.KeyExist("Kids")) {
      // The field was one with its only widget.
      field = &tree_.MakeNode(target.GetUnicodeTextFor("T"));
      // The order matters. The new node copies the entries before LeaveToField deletes them from
      // the target, and it takes the target's place before Append gives the target a new parent.
      tree_.TakeAlong(target, *field);
      tree_.Replace(target, *field);
      FieldTree::LeaveToField(target);
      tree_.Append(field, target);
    }
    // What Detach wrote into the widget goes again: from now on the value, the flags and the
    // actions of the joined field hold. The field has its own turn in the calculation, so the
    // widget gives up the one it got.
    FieldTree::LeaveToField(widget_);
    tree_.RemoveFromCalculationOrder(widget_);
    tree_.Append(field, widget_);
    if (own.empty()) return;
    // What the field has been set to holds.
    const bool has_value = std::ranges::any_of(states, &ButtonState::is_on);
    states.insert(states.end(), own.begin(), own.end());
    // The joined widget is the last entry. If a button of the field is on already, it is switched
    // off; if all were off, it keeps its own state.
    states.back().is_on = states.back().is_on && !has_value;
    StoreButtonStates(*field, states);
  }

  FieldTree tree_;
  CJXQPDF_Dictionary& widget_;
  CJXQPDF_Dictionary& field_;
};

// A dictionary is returned only if the field and the widget exist too, so callers may use both
// without a check.
CJXQPDF_Dictionary* FormDictOf(const FieldWidget& widget) {
  CJXQPDF_InterForm* const form = widget.GetForm();
  return form && widget.GetField() && widget.GetWidget() ? form->GetFormDict() : nullptr;
}

}  // namespace

// Brings typed text into the form of a name: " .a..b. " becomes "a.b". Blanks and dots at the ends
// go, and dots in a row become one. The result is empty for "..." or blanks alone. CheckNewName
// and RenameField do not call this but take the name as it is.
std::optional<std::u16string> NormalizeFieldName(std::u16string_view name) {
  constexpr std::u16string_view kBlanks = u" \t\r\n\f\v";
  const auto strip_front = [&](std::u16string_view set) {
    name.remove_prefix(std::min(name.find_first_not_of(set), name.size()));
  };
  const auto strip_back = [&](std::u16string_view set) {
    // If nothing but the set is left, find_last_not_of gives npos, and adding 1 makes it 0, so the
    // whole text is removed.
    name.remove_suffix(name.size() - (name.find_last_not_of(set) + 1));
  };
  strip_front(kBlanks);
  strip_front(u".");
  strip_back(kBlanks);
  strip_back(u".");
  std::u16string result;
  for (const char16_t unit : name) {
    if (unit != u'.' || !result.ends_with(u'.')) result += unit;
  }
  return result.empty() ? std::nullopt : std::optional(std::move(result));
}

// Uses the same lookup as RenameField, so both agree. As a field that would be left empty is
// passed over, SameField needs other widgets on the field; the present name of a single widget
// comes out as Free, unless a separate field has it too.
NameCheck CheckNewName(const FieldWidget& widget, std::u16string_view name) {
  CJXQPDF_Dictionary* const form = FormDictOf(widget);
  if (!form) return NameCheck::Conflict;
  const Renaming renaming(widget, *widget.GetWidget(), *form);
  const Destination found = renaming.Find(SplitName(name));
  if (found.is_taken) return NameCheck::Conflict;
  if (!found.field) return NameCheck::Free;
  return found.field == &renaming.GetField() ? NameCheck::SameField : NameCheck::JoinsField;
}

bool RenameField(const FieldWidget& widget, std::u16string_view name) {
  const pdf::EventScope scope;  // the fields are loaded anew
  CJXQPDF_Dictionary* const form = FormDictOf(widget);
  if (!form || name.empty()) return false;
  Renaming renaming(widget, *widget.GetWidget(), *form);
  const std::vector<std::u16string> parts = SplitName(name);
  const Destination destination = renaming.Find(parts);
  if (destination.is_taken) return false;
  // The widget already belongs to this field, so there is nothing to move or reload.
  if (destination.field == &renaming.GetField()) return true;
  const std::u16string old_name = FieldDictGetFullName(&renaming.GetField());
  const auto group = [](std::u16string_view full_name) {
    // Keeps the last dot: "a.b.c" gives "a.b.". Without a dot npos + 1 is 0, and the group is
    // empty.
    return full_name.substr(0, full_name.rfind(u'.') + 1);
  };
  CJXQPDF_Dictionary& field = renaming.GetField();
  // If only the last part differs and the field has a single widget, a new "T" is enough, and the
  // place and the turn in the calculation stay. With more widgets this would rename them all, so
  // this one has to leave the field.
  if (!destination.field && group(old_name) == group(name) && WidgetsOf(field).size() == 1) {
    field.SetUnicodeTextFor("T", parts.back());
    widget.MarkChanged(field);
  } else {
    renaming.Run(parts, destination);
    widget.MarkChanged(*widget.GetWidget());
  }
  widget.GetForm()->InterFormReload();
  return true;
}

}  // namespace editors
