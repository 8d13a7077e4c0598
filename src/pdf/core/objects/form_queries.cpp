/*
 * Answers questions about a form by walking its raw dictionaries from "AcroForm" through "Fields"
 * and "Kids". To find a name, FindBelow takes one part per level and lets FindSibling search that
 * level. It then goes down, or leaves the result to BesideSibling or AtField. The tree comes from
 * a file and may be broken or circular, so missing entries end a walk and counts limit the walks
 * that the name does not.
 */
#include "pdf/core/objects/form_queries.h"

#include "base/limits.h"
#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/objects/document.h"

namespace {

// "SigFlags" up to this say that the document is not both signed and closed to changes.
constexpr int kHighestOpenSigFlags = 2;
// A field with more nodes than this is taken to be fillable unseen.
constexpr int kMostNodesExamined = 8;

CJXQPDF_Dictionary* FormOf(const CJXQPDF_Document& document) {
  return document.GetRoot() ? document.GetRoot()->GetDictFor("AcroForm") : nullptr;
}

CJXQPDF_Array* TopLevelFields(const CJXQPDF_Document& document) {
  const CJXQPDF_Dictionary* form = FormOf(document);
  return form ? form->GetArrayFor("Fields") : nullptr;
}

// A node with "FT" is judged by that alone, and its kids are not visited. Only untyped nodes are
// counted. The count is shared by the whole recursion, so it limits depth as well as breadth: the
// ninth untyped node ends the walk with a yes.
bool SubtreeHasNonSignatureField(const CJXQPDF_Dictionary* node, int& nodes_examined) {
  if (!node) return false;
  if (node->KeyExist("FT")) return node->GetConstStringFor("FT") != "Sig";
  if (++nodes_examined > kMostNodesExamined) return true;
  const CJXQPDF_Array* kids = node->GetArrayFor("Kids");
  for (size_t i = 0; kids && i < kids->size(); ++i) {
    if (SubtreeHasNonSignatureField(kids->GetDictObjectAt(i), nodes_examined)) return true;
  }
  return false;
}

// A field at the top has no "Parent" and stands for itself. The result is null if the entry is
// there but holds no dictionary.
CJXQPDF_Dictionary* ParentOrSelf(CJXQPDF_Dictionary& field) {
  return field.KeyExist("Parent") ? field.GetDictFor("Parent") : &field;
}

struct SiblingSearch {
  CJXQPDF_Dictionary* last_examined = nullptr;
  bool matches = false;
};

// Stops at the first match, so `last_examined` is then the match itself. Without one it is the
// last sibling, which the caller uses to find the parent. It is null if the list is empty or its
// last entry is skipped or no dictionary.
SiblingSearch FindSibling(const CJXQPDF_Array& siblings, std::u16string_view name,
                          const CJXQPDF_Dictionary* skip) {
  SiblingSearch search;
  for (size_t i = 0; i < siblings.size() && !search.matches; ++i) {
    CJXQPDF_Dictionary* sibling = siblings.GetDictAt(i);
    search.last_examined = sibling == skip ? nullptr : sibling;
    search.matches = search.last_examined && std::u16string_view(sibling->GetUnicodeTextFor("T")) == name;
  }
  return search;
}

// No sibling has the name, so it would be a new kid of their parent: unless they are a field's widgets.
pdf::FieldSearch BesideSibling(const CJXQPDF_Dictionary& sibling) {
  CJXQPDF_Dictionary* parent = sibling.GetDictFor("Parent");
  const CJXQPDF_Array* widgets = parent && parent->KeyExist("FT") ? parent->GetArrayFor("Kids") : nullptr;
  if (widgets && widgets->size() > 1) return {.has_several_widgets = true};
  // Null for a sibling at the top level, which has no "Parent".
  return {.field = parent};
}

// The whole name is that of `field`.
pdf::FieldSearch AtField(CJXQPDF_Dictionary& field) {
  if (field.KeyExist("FT")) return {.field = &field, .is_terminal = true};
  // An untyped field is followed through first kids until one has a type. If that one has no kids
  // of its own, the new field belongs beside `field`, under its parent. The depth limit ends a
  // chain of kids that leads back to itself.
  const CJXQPDF_Dictionary* node = &field;
  for (int depth = 0; depth < base::limits::kMaxFieldChainDepth; ++depth) {
    const CJXQPDF_Array* kids = node->GetArrayFor("Kids");
    if (kids && kids->size() > 1) return {.has_several_widgets = true};
    node = kids ? kids->GetDictAt(0) : nullptr;
    if (!node) break;
    if (!node->KeyExist("FT")) continue;
    if (node->KeyExist("Kids")) return {.has_several_widgets = true};
    return {.field = ParentOrSelf(field)};
  }
  return {.not_found = true};
}

pdf::FieldSearch FindBelow(const CJXQPDF_Array* siblings, std::u16string_view name,
                           const CJXQPDF_Dictionary* skip, int& level) {
  while (true) {
    // For "a.b" the first round has level 0, takes "a" and leaves ".b"; the second has level 1,
    // drops the dot, takes "b" and leaves nothing. Each round shortens the name, so the loop ends
    // even if the kids form a circle.
    ++level;
    if (name.starts_with(u'.')) name.remove_prefix(1);
    const std::u16string_view part = name.substr(0, name.find(u'.'));
    name.remove_prefix(part.size());

    const auto [field, matches] = FindSibling(*siblings, part, skip);
    if (!field) return {.not_found = true};
    if (!matches) return BesideSibling(*field);
    if (name.empty()) return AtField(*field);
    siblings = field->GetArrayFor("Kids");
    if (siblings) continue;
    // The name goes on below a typed field without kids.
    if (field->KeyExist("FT")) return {.field = ParentOrSelf(*field)};
    return {.not_found = true};
  }
}

}  // namespace

bool CJXQPDF_Document::HasDocumentJavaScript() const { return NameTreeOpen(*this, "JavaScript") != nullptr; }

bool CJXQPDF_Document::HasFillableFields() const {
  const CJXQPDF_Array* fields = TopLevelFields(*this);
  if (!fields || fields->empty()) return false;
  const CJXQPDF_Object* flags = FormOf(*this)->GetDirectObjectFor("SigFlags");
  // A value of 2 gives a yes at once; 3 has the fields examined, as does a missing entry.
  if (flags && flags->GetInteger() <= kHighestOpenSigFlags) return true;

  for (size_t i = 0; i < fields->size(); ++i) {
    // Starts afresh for each top-level field, so a large one does not use up the allowance of the
    // next.
    int nodes_examined = 0;
    if (SubtreeHasNonSignatureField(fields->GetDictObjectAt(i), nodes_examined)) return true;
  }
  return false;
}

pdf::FieldSearch CJXQPDF_Document::FindFieldByFullName(std::u16string_view name,
                                                       const CJXQPDF_Dictionary* skip) const {
  const CJXQPDF_Array* fields = TopLevelFields(*this);
  if (!fields) return {.not_found = true};
  // FindBelow raises the level before each search, so the first part has level 0. The results it
  // returns do not carry the level, which is filled in here.
  int level = -1;
  pdf::FieldSearch search = FindBelow(fields, name, skip, level);
  search.level = level;
  return search;
}

bool CJXQPDF_Document::RemoveFormField(const CJXQPDF_Dictionary& field) {
  CJXQPDF_Array* fields = TopLevelFields(*this);
  for (size_t i = 0; fields && i < fields->size(); ++i) {
    if (fields->GetDictAt(i) != &field) continue;
    fields->RemoveAt(i);
    // An array without a number of its own is part of the form's dictionary, so the change is
    // recorded there.
    fields->GetObjNum() != 0 ? fields->MarkChanged() : FormOf(*this)->MarkChanged();
    return true;
  }
  return false;
}

bool IsSignatureDict(const CJXQPDF_Dictionary* dictionary, bool try_parent) {
  // A dictionary with either key is taken as the field itself. Otherwise "Parent" must be a
  // reference; a direct one gives false.
  if (dictionary && try_parent && !dictionary->KeyExist("FT") && !dictionary->KeyExist("V")) {
    const auto* parent = pdf::As<CJXQPDF_Reference>(dictionary->GetObjectFor("Parent"));
    dictionary = parent ? parent->GetDict() : nullptr;
  }
  if (!dictionary || dictionary->GetConstStringFor("FT") != "Sig") return false;
  const CJXQPDF_Dictionary* signature = dictionary->GetDictFor("V");
  const CJXQPDF_Array* range = signature ? signature->GetArrayFor("ByteRange") : nullptr;
  if (!range || range->size() != 4) return false;

  // Two stretches of the file, before and behind the signature itself.
  const int first_start = range->GetIntegerAt(0), first_length = range->GetIntegerAt(1);
  const int second_start = range->GetIntegerAt(2), second_length = range->GetIntegerAt(3);
  // [0 500 900 100] passes. A second start of 400 would reach back into the first stretch and
  // fails.
  return first_start >= 0 && first_start < first_length && second_start >= first_length && second_length > 0;
}
