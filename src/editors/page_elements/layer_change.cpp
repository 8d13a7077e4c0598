/*
 * Lists an optional-content group in the catalog's OCProperties, as a change that can be undone.
 * ListLayer keeps a copy of the present entry, and WithGroup builds a second one with the group in
 * it. The apply function puts a copy of either into the catalog, so both values stay intact
 * however often the user undoes and redoes.
 */
#include "editors/page_elements/layer_change.h"

#include "pdf/core/objects/document.h"

namespace editors {
namespace {

// Looks up a path such as Usage, View, ViewState. A group that lacks any part of it counts as not
// off.
bool IsOff(const CJXQPDF_Dictionary& group, std::string_view event) {
  const CJXQPDF_Dictionary* const usage = group.GetDictFor("Usage");
  const CJXQPDF_Dictionary* const states = usage ? usage->GetDictFor(event) : nullptr;
  return states && states->GetConstStringFor(std::string(event) + "State") == "OFF";
}

// What the catalog says of layers, with the group in it.
std::unique_ptr<CJXQPDF_Dictionary> WithGroup(CJXQPDF_Document& document, const CJXQPDF_Dictionary* present,
                                              const CJXQPDF_Dictionary& group) {
  std::unique_ptr<CJXQPDF_Dictionary> properties = present ? present->CloneDict() : NewPdfDictionary();
  // Lists may be objects of their own, which stay as they are.
  const auto list_of = [](CJXQPDF_Dictionary& holder, std::string_view key) -> CJXQPDF_Array& {
    const CJXQPDF_Array* const old = holder.GetArrayFor(key);
    // The copy is made before SetFor replaces the entry, and old must not be used after that.
    return *holder.SetFor(key, old ? old->CloneArray() : NewPdfArray());
  };
  const CJXQPDF_Dictionary* const old_usual = properties->GetDictFor("D");
  CJXQPDF_Dictionary& usual =
      *properties->SetFor("D", old_usual ? old_usual->CloneDict() : NewPdfDictionary());
  list_of(*properties, "OCGs").AddReference(&document, group.GetObjNum());
  CJXQPDF_Array& automatic = list_of(usual, "AS");
  // Without these rules a viewer may ignore the states in the group's Usage; each event needs a
  // rule of its own.
  for (const char* const event : {"View", "Print", "Export"}) {
    std::unique_ptr<CJXQPDF_Dictionary> rule = NewPdfDictionary();
    rule->SetNameFor("Event", event);
    rule->GetOrCreateArrayFor("Category")->AddName(event);
    rule->GetOrCreateArrayFor("OCGs")->AddReference(&document, group.GetObjNum());
    automatic.Add(std::move(rule));
  }
  // Sets how the group starts out. One that is off on the screen goes into OFF. Any other needs an
  // entry only if BaseState is OFF, since unlisted groups would then start hidden.
  if (IsOff(group, "View")) {
    list_of(usual, "OFF").AddReference(&document, group.GetObjNum());
  } else if (usual.GetConstStringFor("BaseState") == "OFF") {
    list_of(usual, "ON").AddReference(&document, group.GetObjNum());
  }
  return properties;
}

}  // namespace

std::unique_ptr<IJXQPDF_EditUndoRedo> ListLayer(const std::shared_ptr<PageSource>& source, uint32_t group) {
  if (group == 0) return nullptr;
  CJXQPDF_Document& document = source->GetDocument();
  const CJXQPDF_Object* const present = document.GetRoot()->GetObjectFor("OCProperties");
  // The group must already be an indirect dictionary of this document, as its usage is read here.
  const CJXQPDF_Dictionary& dictionary = *document.GetIndirectObject(group)->GetDict();
  using Value = std::shared_ptr<const CJXQPDF_Object>;
  const Value before = present ? present->Clone() : nullptr;
  const Value after = WithGroup(document, document.GetRoot()->GetDictFor("OCProperties"), dictionary);
  // The change may outlive the source, so it holds no share in it and reports failure once the
  // source is gone.
  const auto apply = [source = std::weak_ptr(source)](const Value& value) {
    const std::shared_ptr<PageSource> pages = source.lock();
    if (!pages) return false;
    CJXQPDF_Dictionary& root = *pages->GetDocument().GetRoot();
    // A null value takes the entry out again, which restores a document that had no layers.
    root.SetFor("OCProperties", value ? value->Clone() : nullptr);
    root.MarkChanged();
    return true;
  };
  return std::make_unique<pdf::Change<Value>>(before, after, apply);
}

}  // namespace editors
