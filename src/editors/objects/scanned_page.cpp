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

// Whether a picture is the lowest one below an unseen word. Above a scan it may be a stamp.
bool LiesBelowUnseenWords(const CJXQPDF_EditHandle& picture, const CJXQPDF_Page& page) {
  const CJXQ_FloatRect box = picture.GetObjectRect();
  const std::vector<PlacedObject> content = ContentOf(page);
  return std::ranges::any_of(content, [&](const PlacedObject& word) {
    if (!IsUnseenText(*word.object)) return false;
    const CJXQ_PointF centre = word.GetBoxIn({}).Center();
    if (!box.ContainsPoint(centre.x, centre.y)) return false;
    const auto lowest = std::ranges::find_if(content, [&](const PlacedObject& placed) {
      return placed.object->AsImage() && placed.GetBoxIn({}).ContainsPoint(centre.x, centre.y);
    });
    return lowest != content.end() && lowest->object == picture.GetPageObject();
  });
}

// Who clicks on a word of a scanned page has selected the picture that is the whole page, or a part of it.
bool IsScannedPage(const CJXQPDF_EditHandle& handle) {
  constexpr float kMostOfPage = 0.5f, kSmallestWord = 0.0001f;  // of its area
  const CJXQPDF_Page* const page = handle.GetPDFPage();
  if (!handle.IsImageHandle() || !page) return false;
  const CJXQ_FloatRect& whole = page->GetBBox();
  CJXQ_FloatRect shown = handle.GetObjectRect();
  shown.Intersect(whole);
  const float share = shown.Width() * shown.Height() / (whole.Width() * whole.Height());
  if (share < kSmallestWord) return false;  // else the letters are counted for each of thousands of dots
  int seen = 0, unseen = 0;
  CountLetters(*page, seen, unseen);
  return unseen > seen && (share >= kMostOfPage || LiesBelowUnseenWords(handle, *page));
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
