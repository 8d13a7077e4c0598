/*
 * Collects what rewritten content leaves behind: the numbers of resources it could name, the first
 * "Contents" of pages, and the streams an undo may still need. The calls do not depend on each
 * other, and each of them only adds to what is there.
 */
#include "pdf/writing/replaced_content.h"

#include <string>
#include <vector>

#include "pdf/core/objects/document.h"

namespace pdf {

void ReplacedContent::AddResources(CJXQPDF_Document& document, const CJXQPDF_Dictionary* resources) {
  for (const char* const type : kPaintedResources) {
    CJXQPDF_Dictionary* const entries = resources ? resources->GetDictFor(type) : nullptr;
    if (!entries) continue;
    // Names are gathered first, because the loop below takes entries out of the dictionary that
    // this one walks through.
    std::vector<std::string> direct;
    for (const auto& [name, value] : *entries) {
      if (value->IsDictionary()) direct.push_back(name);
    }
    for (const std::string& name : direct) {
      const CJXQPDF_Object* const entry = document.AddIndirectObject(entries->RemoveFor(name));
      entries->SetReferenceFor(name, &document, entry->GetObjNum());
    }
    for (const auto& [name, value] : *entries) {
      if (const CJXQPDF_Reference* const reference = value->AsReference())
        numbers_.insert(reference->GetRefObjNum());
    }
  }
}

void ReplacedContent::AddPage(const CJXQPDF_Dictionary& page) {
  const CJXQPDF_Object* const contents = page.GetObjectFor("Contents");
  // Only the first call for a page number counts, so later rewrites do not displace the clone.
  if (contents && page.GetObjNum() != 0) first_contents_.try_emplace(page.GetObjNum(), contents->Clone());
}

void ReplacedContent::Keep(const CJXQPDF_Object* contents) {
  const auto keep = [&](const CJXQPDF_Object* entry) {
    if (const CJXQPDF_Reference* const reference = entry ? entry->AsReference() : nullptr)
      kept_.insert(reference->GetRefObjNum());
  };
  keep(contents);
  // For a reference to an array, both the array and the streams it refers to are kept.
  const CJXQPDF_Array* const streams = contents ? ToArray(contents->GetDirect()) : nullptr;
  for (size_t i = 0; streams && i < streams->size(); ++i) keep(streams->GetObjectAt(i));
}

}  // namespace pdf
