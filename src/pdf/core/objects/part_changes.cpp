/*
 * Goes by the object number, where 0 means a direct object, to decide whether a change also marks
 * the holder and whether a dictionary can be handed out or must be copied.
 */
#include "pdf/core/objects/part_changes.h"

#include "pdf/core/objects/object.h"

namespace pdf {

void MarkPartChanged(CJXQPDF_Object& part, CJXQPDF_Object& holder) {
  part.MarkChanged();
  if (part.GetObjNum() == 0) holder.MarkChanged();
}

CJXQPDF_Dictionary& OwnDictionary(CJXQPDF_Dictionary& parent, std::string_view key) {
  CJXQPDF_Dictionary* const present = parent.GetDictObjectFor(key);
  if (present && present->GetObjNum() == 0) return *present;
  return *parent.SetFor(key, present ? present->CloneDict() : NewPdfDictionary());
}

}  // namespace pdf
