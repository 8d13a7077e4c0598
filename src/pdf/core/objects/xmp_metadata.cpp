/*
 * Answers Info dictionary keys from a document's XMP metadata. LoadDoc() parses the catalog's
 * "Metadata" stream and finds the RDF element. GetString() then translates the key to an element
 * name and goes through the Description elements in order until one has a value. Before a
 * successful load there is no answer to any key.
 */
#include "pdf/core/objects/xmp_metadata.h"

#include <algorithm>

#include "base/xml_reader.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"

namespace {

// Text stands in the element itself, Alternatives in the first "li" of an "Alt", and List in the
// first "li" of a "Seq" or "Bag".
enum class ValueForm { Text, Alternatives, List };

struct Property {
  std::string_view key;
  std::string_view element;
  ValueForm form = ValueForm::Text;
};

// Names can differ between the two sides, as with "CreationDate" and "CreateDate". A key that is
// not in this table gets no answer even if the metadata hold it.
constexpr Property kProperties[] = {
    {"Title", "title", ValueForm::Alternatives},
    {"Subject", "description", ValueForm::Alternatives},
    {"Author", "creator", ValueForm::List},
    {"Keywords", "Keywords"},
    {"Producer", "Producer"},
    {"Creator", "CreatorTool"},
    {"CreationDate", "CreateDate"},
    {"ModDate", "ModifyDate"},
    {"MetadataDate", "MetadataDate"},
};

// In any namespace.
const CJXQ_XMLElement* Child(const CJXQ_XMLElement* parent, std::string_view tag) {
  return parent ? parent->GetElementByTag("", tag) : nullptr;
}

const CJXQ_XMLElement* FindValue(const CJXQ_XMLElement& description, const Property& property) {
  const CJXQ_XMLElement* element = Child(&description, property.element);
  if (property.form == ValueForm::Text) return element;
  if (property.form == ValueForm::Alternatives) return Child(Child(element, "Alt"), "li");
  const CJXQ_XMLElement* sequence = Child(element, "Seq");
  return Child(sequence ? sequence : Child(element, "Bag"), "li");
}

}  // namespace

CJXQPDF_Metadata::CJXQPDF_Metadata() = default;

// Defined here because the header only declares CJXQ_XMLElement, and unique_ptr needs the complete
// type to delete it.
CJXQPDF_Metadata::~CJXQPDF_Metadata() = default;

void CJXQPDF_Metadata::LoadDoc(const CJXQPDF_Document& document) {
  const CJXQPDF_StreamReader reader(document.GetRoot() ? document.GetRoot()->GetStreamFor("Metadata")
                                                       : nullptr);
  root_ = CJXQ_XMLElement::Parse(reader.GetText());
  // RDF may be the root or lie directly inside a wrapper. The pointer leads into the tree that
  // `root_` owns, so both are replaced together.
  rdf_ = root_ && root_->GetTagName() == "RDF" ? root_.get() : Child(root_.get(), "RDF");
}

std::optional<CJXQ_WideString> CJXQPDF_Metadata::GetString(std::string_view key) const {
  const Property* property = std::ranges::find(kProperties, key, &Property::key);
  if (!rdf_ || property == std::end(kProperties)) return std::nullopt;

  for (int i = 0; i < rdf_->CountChildren(); ++i) {
    const CJXQ_XMLElement* description = rdf_->GetElement(i);
    if (!description || description->GetTagName() != "Description") continue;
    // An element that is present but empty gives an empty string, which differs from no answer.
    if (const CJXQ_XMLElement* value = FindValue(*description, *property)) return value->GetContent(0);
  }
  return std::nullopt;
}
