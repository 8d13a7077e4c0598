#include "pdf/writing/editable_page.h"

#include <unordered_set>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/form_object.h"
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

// An object that is moved gets all clip paths around it for its own. Ordinary ones lie within a few, and
// don't count.
size_t CountClipsOfDeepObjects(const CJXQPDF_PageObjects& owner) {
  constexpr size_t kFew = 16;
  size_t count = 0;
  for (const auto& object : owner.GetObjects()) {
    const size_t around = object->clip_path ? object->clip_path->paths.size() : 0;
    if (around > kFew) count += around;
    if (object->IsForm()) count += CountClipsOfDeepObjects(*object->AsForm()->form);
  }
  return count;
}

}  // namespace

Editable OpenForEditing(CJXQPDF_Page& page) {
  page.ParseContent();
  if (!page.IsCompletelyParsed()) return page.HasLostContent() ? Editable::TooMuch : Editable::NotRead;
  constexpr size_t kMaxCopiedClips = 1 << 20;
  const bool is_within_limits =
      CountClipsOfDeepObjects(page) <= kMaxCopiedClips && AreFontsWithinLimits(page);
  return is_within_limits ? Editable::Yes : Editable::TooMuch;
}

}  // namespace pdf
