#include "editors/objects/scanned_page.h"

#include <algorithm>

#include "editors/section/page_content.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/environment.h"

namespace editors {
namespace {

// `unseen` are the letters that were read from a picture, and stand there for the search.
void CountLetters(const CJXQPDF_PageObjects& owner, int& seen, int& unseen) {
  for (const auto& object : owner.GetObjects()) {
    if (const CJXQPDF_FormObject* const form = object->AsForm(); form && form->form)
      CountLetters(*form->form, seen, unseen);
    const CJXQPDF_TextObject* const text = object->AsText();
    if (!text || text->text_state.IsNull()) continue;
    (IsUnseenText(*text) ? unseen : seen) += text->CountChars();
  }
}

// Who clicks on a word of a scanned page has selected the picture that is the whole page.
bool IsScannedPage(const CJXQPDF_EditHandle& handle) {
  constexpr float kMostOfPage = 0.5f;
  const CJXQPDF_Page* const page = handle.GetPDFPage();
  if (!handle.IsImageHandle() || !page) return false;
  const CJXQ_FloatRect& whole = page->GetBBox();
  CJXQ_FloatRect shown = handle.GetObjectRect();
  shown.Intersect(whole);
  if (shown.Width() * shown.Height() < kMostOfPage * whole.Width() * whole.Height()) return false;
  int seen = 0, unseen = 0;
  CountLetters(*page, seen, unseen);
  return unseen > seen;
}

bool HoldsScannedPage(const CJXQPDF_EditHandle& selection) {
  if (!selection.IsMixedHandle()) return IsScannedPage(selection);
  return std::ranges::any_of(static_cast<const CJXQPDF_MixedEditHandle&>(selection).GetMembers(),
                             [](const auto& member) { return IsScannedPage(*member); });
}

}  // namespace

bool RefusesScannedPage(const IJXQPDF_EditorBase& editor, const CJXQPDF_EditHandle& selection) {
  if (!HoldsScannedPage(selection)) return false;
  editor.GetEnvironment().GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::ScannedText);
  return true;
}

}  // namespace editors
