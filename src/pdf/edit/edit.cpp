/*
 * Sets up the typing engine and puts its caret, selection and scroll position in their first
 * state. Most settings go to the variable text or a field here, and Paint then typesets and
 * reports them if the caller asks. Moving the text box can also leave an undo item with the
 * typeset state from before.
 */
#include "pdf/edit/edit.h"

#include "pdf/writing/joined_letters.h"

CJXQ_Edit::CJXQ_Edit() = default;
CJXQ_Edit::~CJXQ_Edit() = default;

void CJXQ_Edit::SetFontMap(IJXQ_Edit_FontMap* fonts) {
  std::unique_ptr<CJXQ_Edit_Provider> provider;
  if (fonts) provider = std::make_unique<CJXQ_Edit_Provider>(*fonts);
  // The text gets the new provider before the old one is destroyed by the assignment below, so it
  // is not left with a dangling pointer.
  text_.SetProvider(provider.get());
  provider_ = std::move(provider);
}

IJXQPDF_VariableText_Provider* CJXQ_Edit::SetProvider(IJXQPDF_VariableText_Provider* provider) {
  return text_.SetProvider(provider);
}

void CJXQ_Edit::Initialize() {
  text_.Initialize();
  text_.RearrangeAll();
  old_caret_ = std::exchange(caret_, text_.GetBeginWordPlace());
  // Takes the place of the caret, so the caret must be set first.
  Collapse();
  caret_set_ = false;
  UpdateCaretAnchor();
}

void CJXQ_Edit::SetPlateRect(const CJXQ_FloatRect& rect, bool paint) {
  text_.SetPlateRect(rect);
  scroll_ = {rect.left, rect.top};
  if (paint) Paint();
}

void CJXQ_Edit::SetVerticalAlignment(pdf::VerticalAlignment alignment, bool paint) {
  vertical_alignment_ = alignment;
  if (paint) Paint();
}

// A secret must not stay behind in what can be undone.
void CJXQ_Edit::SetPasswordChar(char16_t shown, bool paint) {
  if (shown) undo_.Reset();
  Set(&CJXQPDF_VariableText::SetPasswordChar, shown, paint);
}

void CJXQ_Edit::EnableScroll(bool enabled, bool paint) {
  scroll_enabled_ = enabled;
  if (paint) Paint();
}

void CJXQ_Edit::EnableOverflow(bool enabled, bool paint) {
  overflow_enabled_ = enabled;
  if (paint) Paint();
}

void CJXQ_Edit::SetAutoFit(bool enabled) {
  largest_fit_ = text_.GetFontSize();
  auto_fit_ = enabled;
}

void CJXQ_Edit::MoveText(const CJXQ_FloatRect& old_plate, const CJXQ_FloatRect& new_plate,
                         const CJXQ_FloatRect& old_content, const CJXQ_FloatRect& new_content, bool undo) {
  pdf::TypesetState before;
  // Has to be taken before SetPlateRect, which typesets the text for the new box.
  if (undo) before = text_.GetTypesetState();
  SetPlateRect(new_plate, /*paint=*/true);
  if (!undo) return;
  AddEditUndoItem(std::make_unique<CEU_MoveText>(*this, std::move(before), old_plate, new_plate, old_content,
                                                 new_content));
}
