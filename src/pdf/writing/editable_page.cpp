#include "pdf/writing/editable_page.h"

#include <unordered_set>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

namespace pdf {
namespace {

// Each font reads its tables when it is first asked for a character.
bool AreFontsWithinLimits(const CJXQPDF_Page& page) {
  constexpr uint32_t kAnyCode = 'a';
  base::WorkBudget work(base::limits::kContentWork +
                        base::limits::kWorkPerFileByte * page.GetDocument()->GetFileSize());
  const base::BudgetScope scope(work);
  std::unordered_set<const CJXQPDF_Font*> seen;
  for (const auto& object : page.GetObjects()) {
    const CJXQPDF_Font* const font = object->IsText() ? object->AsText()->GetFont() : nullptr;
    if (font && seen.insert(font).second) font->UnicodeFromCharCode(kAnyCode);
  }
  return !work.HasRefused();
}

}  // namespace

Editable OpenForEditing(CJXQPDF_Page& page) {
  page.ParseContent();
  if (!page.IsCompletelyParsed()) return page.HasLostContent() ? Editable::TooMuch : Editable::NotRead;
  return AreFontsWithinLimits(page) ? Editable::Yes : Editable::TooMuch;
}

}  // namespace pdf
