// Operations that do nothing yet. Each leaves this file when its body is written.

#include "editors/section/controller/section_controller.h"
#include "pdf/interaction/edit_overlay.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::SelectionKind;

// ---- Frames and the mouse ----
void Controller::OnDraw(Page*, CJXQ_RenderDevice&, const CJXQ_Matrix&, const CJXQPDF_RenderOptions&) {}
void Controller::SetPageTextBoxes(Page*, std::vector<TextBoxBlock>) {}
bool Controller::OnMouseMove(Page*, Flags, Point) { return false; }
void Controller::OnMouseExit(Page*, Flags) {}
bool Controller::OnLButtonDown(Page*, Flags, Point) { return false; }
bool Controller::OnLButtonDblClk(Page*, Flags, Point) { return false; }
bool Controller::OnLButtonTripleClk(Page*, Flags, Point) { return false; }
bool Controller::OnRButtonDown(Page*, Flags, Point) { return false; }
bool Controller::OnLButtonUp(Page*, Flags, Point) { return false; }
bool Controller::OnRButtonUp(Page*, Flags, Point) { return false; }
bool Controller::OnButtonDown(Page*, Flags, Point, bool) { return false; }
Controller::RotateStep Controller::OnRotateStep(Page*, float, bool) { return {}; }

// ---- Focus and frame geometry ----
bool Controller::SetFocusEdit(Page*, Section*) { return false; }
bool Controller::CanEditAt(Page*, Point) { return false; }
Controller::Section* Controller::FindSectionAt(Page*, Point, editors::Margin) { return nullptr; }
Controller::Section* Controller::HitTestSections(Page*, Point) { return nullptr; }
Controller::Rect Controller::GetSectionRect(Page*, const Section*) { return {}; }
bool Controller::ActivateSection(Page*, Section*) { return false; }
bool Controller::CommitAnnotSection(Page*, CPDFSDK_Annot*) { return false; }
int Controller::GetActiveEditorKind(Page*) { return 0; }
void Controller::RepaintArea(Page*, const Rect&, float) {}
Controller::Rect Controller::GetItemRect(Page*, int) { return {}; }
CJXQ_Matrix Controller::GetItemMatrix(Page*, int) { return {}; }
float Controller::GetItemAngle(Page*, int) { return 0; }
bool Controller::HasItemAt(Page*, Point) { return false; }
std::optional<Controller::Rect> Controller::GetFocusFrameRect() { return {}; }
CJXQ_Matrix Controller::GetFocusMatrix(Page*) { return {}; }
int Controller::HitTestHandles(Point) { return -1; }
bool Controller::IsOnFrameBorder(const Rect&, Point) { return false; }
Controller::Rect Controller::GetHandleRect(int) { return {}; }
void Controller::ComputeHandleRects(const Rect&) {}
bool Controller::IsOnRotateHandle(Point) { return false; }

// ---- The keyboard and menus ----
bool Controller::OnKeyDown(Page*, int, Flags, Point) { return false; }
bool Controller::OnChar(Page*, char32_t, Flags) { return false; }
bool Controller::OnTextInput(Page*, std::u16string_view, bool, int) { return false; }
bool Controller::SetTextStyle(const CJXQPDF_SectionTextFormat&) { return false; }
bool Controller::ShowContextMenu(Page*, Point) { return false; }
bool Controller::ShowHostContextMenu(Page*, Point) { return false; }

// ---- The focused text ----
std::u16string Controller::GetSelectedText() { return {}; }
bool Controller::GetTextFormat(CJXQPDF_SectionTextFormat&) { return false; }
std::optional<Controller::Rect> Controller::GetCaretRect(Page*) { return {}; }
int Controller::GetCharIndexAtPoint(Page*, Point) { return -1; }
std::u16string Controller::GetRangeText(Page*, int, int) { return {}; }
Controller::Rect Controller::GetCharRect(Page*, int) { return {}; }
void Controller::SetSelection(Page*, int, int) {}
bool Controller::IsFocusSingleLine() { return false; }
SelectionKind Controller::GetFocusSelectionKind(Page*) { return SelectionKind::None; }
std::optional<std::u16string> Controller::GetFocusHtml(Page*) { return {}; }
std::vector<Controller::Point> Controller::GetFocusCaretPoints(Page*) { return {}; }
int Controller::GetFocusParagraphCount() { return 0; }
int Controller::GetFocusWordCount() { return 0; }
std::optional<Controller::WordSpan> Controller::GetWordAtPoint(Page*, Point) { return {}; }
std::optional<int> Controller::GetCaretIndex(bool) { return {}; }
bool Controller::SetCaretIndex(bool, int) { return false; }
std::optional<Controller::WordSpan> Controller::GetSelection(Page*) { return {}; }
std::vector<Controller::Rect> Controller::GetSelectionRects(bool, std::vector<int>*) { return {}; }
std::vector<Controller::Rect> Controller::GetTextRects(bool) { return {}; }
std::vector<std::u16string> Controller::GetFontNames() { return {}; }
