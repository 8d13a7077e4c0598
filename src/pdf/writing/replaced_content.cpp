#include "pdf/writing/replaced_content.h"

#include "pdf/core/objects/object.h"

namespace pdf {

void ReplacedContent::AddResources(const CJXQPDF_Dictionary* resources) {
  for (const char* const type : kPaintedResources) {
    const CJXQPDF_Dictionary* const entries = resources ? resources->GetDictFor(type) : nullptr;
    if (!entries) continue;
    for (const auto& [name, value] : *entries) {
      if (const CJXQPDF_Reference* const reference = value->AsReference())
        numbers_.insert(reference->GetRefObjNum());
    }
  }
}

}  // namespace pdf
