/*
 * Gives objects the names by which content refers to them in the owner's resources. A name is
 * sought by the object's address, then, for objects without a number, by their written text; only
 * if both fail is a new entry registered. The entries of a type are read once, on first use, and
 * names found or made later are remembered beside them. In Describe mode the resources stay
 * untouched, and object numbers or hashes serve as names.
 */
#include "pdf/writing/resource_names.h"

#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/page/images/image_resource.h"
#include "pdf/page/page_objects.h"

namespace pdf {
namespace {

// Serves as a key for equality. Reals are written exactly, so that values which differ only
// slightly do not share a name.
std::string TextOf(const CJXQPDF_Object* object) {
  std::string text;
  WritePdfObject(text, object, Reals::Exact);
  return text;
}

bool IsDeviceSpaceName(std::string_view name) {
  return name == "DeviceGray" || name == "DeviceRGB" || name == "DeviceCMYK";
}

}  // namespace

// Compares addresses after following references, so an equal copy is not found. An empty result
// means that there is no such entry.
std::string FindNameOf(const CJXQPDF_Dictionary* entries, const CJXQPDF_Object& object) {
  if (!entries) return {};
  for (const auto& [name, value] : *entries) {
    if (value->GetDirect() == &object) return name;
  }
  return {};
}

CJXQPDF_Dictionary& ResourcesForChange(CJXQPDF_PageObjects& owner) {
  if (!owner.GetResources()) {
    CJXQPDF_Document* document = owner.GetDocument();
    owner.SetResources(document->AddIndirectObject(NewPdfDictionary()));
    if (CJXQPDF_Dictionary* holder = owner.GetDict()) {
      holder->SetReferenceFor("Resources", document, owner.GetResources()->GetObjNum());
      holder->MarkChanged();
    }
  }
  CJXQPDF_Dictionary& resources = *owner.GetResources();
  resources.MarkChanged();
  // Resources without a number are written as part of the dictionary that holds them, so that one
  // has to count as changed too.
  if (resources.GetObjNum() == 0 && owner.GetDict()) owner.GetDict()->MarkChanged();
  return resources;
}

CJXQPDF_Dictionary& EntriesForChange(CJXQPDF_Dictionary& resources, std::string_view type) {
  CJXQPDF_Dictionary* entries = resources.GetDictFor(type);
  if (!entries) entries = resources.SetFor(type, NewPdfDictionary());
  entries->MarkChanged();
  return *entries;
}

// A direct object is cloned on each call, so callers must remember the name they got or the
// document gains another copy.
uint32_t NumberOfResource(CJXQPDF_Document& document, const CJXQPDF_Object& object) {
  return object.GetObjNum() != 0 ? object.GetObjNum()
                                 : document.AddIndirectObject(object.Clone())->GetObjNum();
}

std::string RegisterResource(CJXQPDF_PageObjects& owner, const CJXQPDF_Object& object,
                             std::string_view type) {
  CJXQPDF_Dictionary& entries = EntriesForChange(ResourcesForChange(owner), type);
  owner.GetDocument()->GetService<RemovedObjects>().SetResourceExcluded(object, false);  // it is in use again
  std::string name = MakeUniqueResourceName(entries, type);
  entries.SetReferenceFor(name, owner.GetDocument(), NumberOfResource(*owner.GetDocument(), object));
  return name;
}

// Never the page's on behalf of a form: other readers do not look there.
const CJXQPDF_Dictionary* ResourceNames::Entries(std::string_view type) const {
  return owner_.GetResources() ? owner_.GetResources()->GetDictFor(type) : nullptr;
}

ResourceNames::Names& ResourceNames::NamesOfType(std::string_view type) {
  // An entry is made in either mode, but filled only when it is new and names are to be
  // registered.
  const auto [place, is_new] = types_.try_emplace(type);
  if (const CJXQPDF_Dictionary* entries = is_new && mode_ == Mode::Register ? Entries(type) : nullptr) {
    for (const auto& [name, value] : *entries) {
      // What a page object uses has been loaded. Resources that all pages share may list thousands more.
      const CJXQPDF_Reference* reference = value->AsReference();
      const CJXQPDF_Object* object =
          reference ? owner_.GetDocument()->GetLoadedObject(reference->GetRefObjNum()) : value.get();
      // Where several names lead to one object, the first is kept. Empty names are skipped, since
      // NameOf takes an empty string for "not named yet".
      if (object && !name.empty()) place->second.by_object.try_emplace(object, name);
    }
  }
  return place->second;
}

const std::string& ResourceNames::NameOf(const CJXQPDF_Object& object, std::string_view type) {
  // This reference stays valid through the calls below, which add to `by_text` and to the
  // resources but not to `by_object`.
  std::string& name = NamesOfType(type).by_object[&object];
  if (!name.empty()) return name;
  // Two equal dictionaries at different addresses, such as the properties of two marks, thus end
  // up with one name.
  if (object.GetObjNum() == 0) return name = NameOfValue(object, type);
  if (mode_ == Mode::Describe) return name = std::to_string(object.GetObjNum());
  return name = RegisterResource(owner_, object, type);
}

std::string ResourceNames::NameOfValue(const CJXQPDF_Object& value, std::string_view type) {
  if (mode_ == Mode::Describe) return std::to_string(std::hash<std::string>{}(TextOf(&value)));
  auto& by_text = NamesOfType(type).by_text;
  if (const CJXQPDF_Dictionary* entries = by_text.empty() ? Entries(type) : nullptr) {
    for (const auto& [name, entry] : *entries) {
      const CJXQPDF_Object* object = entry->GetDirect();
      // GetDirect has followed references, so a direct value can also take the name of an equal
      // object that has a number.
      if (object && object->GetType() == value.GetType()) by_text.try_emplace(TextOf(object), name);
    }
  }
  std::string& name = by_text[TextOf(&value)];
  if (name.empty()) name = RegisterResource(owner_, value, type);
  return name;
}

std::string ResourceNames::NameOfImage(CJXQPDF_Image& image) {
  if (image.is_inline() && mode_ == Mode::Register) {
    // All this comes before the image gets a number: as an "XObject" it can no longer rely on
    // names from the resources around it.
    image.GetDict()->SetNameFor("Type", "XObject");
    ResolveColorSpaceName(*image.GetDict());
    image.MakeIndirect();
  }
  return NameOf(*image.GetStream(), "XObject");
}

// Only an inline image may call its colour space by a name from the resources.
void ResourceNames::ResolveColorSpaceName(CJXQPDF_Dictionary& inline_image) const {
  const std::string_view name = inline_image.GetConstStringFor("ColorSpace");
  if (name.empty() || IsDeviceSpaceName(name)) return;
  // The owner's own resources go before the page's. If neither has the name, the image keeps it as
  // it is.
  for (const CJXQPDF_Dictionary* resources : {owner_.GetResources(), owner_.GetPageResources()}) {
    const CJXQPDF_Dictionary* spaces = resources ? resources->GetDictFor("ColorSpace") : nullptr;
    if (const CJXQPDF_Object* space = spaces ? spaces->GetDirectObjectFor(name) : nullptr) {
      inline_image.SetFor("ColorSpace", space->ReferenceOrClone(owner_.GetDocument()));
      return;
    }
  }
}

}  // namespace pdf
