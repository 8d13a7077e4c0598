/*
 * Takes clones of a page's contents and resources and later puts clones of those back, so one kept
 * set can be stored again and again without being used up.
 */
#include "editors/page_elements/page_entries.h"

namespace editors {
namespace {

pdf::ObjectPtr CopyOf(const CJXQPDF_Object* value) { return value ? value->Clone() : nullptr; }

}  // namespace

PageEntries PageEntries::Of(const CJXQPDF_Dictionary& page) {
  return {CopyOf(page.GetObjectFor("Contents")), CopyOf(page.GetObjectFor("Resources"))};
}

PageEntries PageEntries::Copy() const { return {CopyOf(contents.get()), CopyOf(resources.get())}; }

void PageEntries::StoreIn(CJXQPDF_Dictionary& page) const {
  page.SetFor("Contents", CopyOf(contents.get()));
  page.SetFor("Resources", CopyOf(resources.get()));
  page.MarkChanged();
}

// Compares the contents alone; resources don't count. Two sets without contents are the same.
bool PageEntries::HasSameContent(const PageEntries& other) const {
  return contents ? contents->Equals(other.contents.get()) : !other.contents;
}

}  // namespace editors
