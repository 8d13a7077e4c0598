/*
 * Lets the user type into, restyle, move and delete a text object in place on its page. A press
 * inside the text sets a caret and starts a selection, while one on the border around it takes the
 * text as a whole, to be moved. Changes of characters go through composite_, which is loaded from
 * the text object before each of them, and the states before and after are recorded for undo. If
 * the font lacks a typed character, the whole text first changes to another font. caret_, anchor_
 * and end_ are item indexes, with -1 for none.
 */
#include "editors/page_objects/text_editing.h"

#include <algorithm>
#include <cmath>

#include "base/utf8.h"
#include "editors/page_objects/object_changes.h"
#include "editors/page_objects/page_object_editor.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/controls/control.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

namespace {

constexpr float kBorder = 1;  // around the text, where it is taken as a whole
constexpr float kSamePoint = 0.00001f;
constexpr float kSmallestMove = 0.99f;  // a step of 1 may come out a little shorter
constexpr int kCaretPeriod = 800;       // milliseconds
constexpr int kMoveCursor = -22;

// Looks only at the first unit. Spaces and control characters are not seen, but a zero is.
bool IsSeen(std::u16string_view text) {
  constexpr char16_t kIdeographicSpace = 0x3000;
  return !text.empty() && (text[0] == 0 || text[0] > u' ') && text[0] != kIdeographicSpace;
}

bool ShowsText(const CJXQPDF_TextObject& text) {
  const CJXQPDF_Font* const font = text.GetFont();
  return font && std::ranges::any_of(text.GetItems(), [&](const pdf::TextItem& item) {
           return !item.IsKerning() && IsSeen(font->UnicodeFromCharCode(item.code));
         });
}

CJXQ_FloatRect WithBorder(CJXQ_FloatRect rect) {
  // The sides must be in order first, or inflating would shrink a rectangle that is upside down.
  rect.Normalize();
  rect.Inflate(kBorder, kBorder);
  return rect;
}

bool IsControlCharacter(char32_t character) {
  return character < pdf::key::kBackSpace || character == pdf::key::kEnter;
}

}  // namespace

// Visibility is found out once, here, so a text that is emptied later still takes the mouse and
// keys.
CPDFSDK_TextPageObject::CPDFSDK_TextPageObject(CJXQPDF_PageObject& text, CPDFSDK_ViewPage& view)
    : CPDFSDK_PageObject(text, view), has_visible_text_(ShowsText(*text.AsText())) {}

CJXQPDF_TextObject& CPDFSDK_TextPageObject::GetText() const { return *GetPDFObject().AsText(); }

std::shared_ptr<CJXQPDF_Font> CPDFSDK_TextPageObject::GetFont() const {
  return GetText().text_state ? GetText().text_state->font : nullptr;
}

CJXQ_FloatRect CPDFSDK_TextPageObject::GetRect() {
  // rect_ is kept until it is empty again, so whatever changes the text must see that it is reset
  // before the new box is needed.
  if (!rect_.IsEmpty()) return rect_;
  rect_ = GetText().CalcTextBox(nullptr, pdf::CharExtent::Glyph);
  if (GetText().GetItems().empty()) {  // what was emptied can still be found, and typed into
    const CJXQ_PointF origin = GetText().GetPosition();
    // With its origin at (100, 200) and size 12, an emptied text gets a box from 100 to 101 and
    // from 200 to 212. The height is at least 1.
    rect_ = {origin.x, origin.x + 1, origin.y, origin.y + std::max(std::abs(GetFontSize()), 1.0f)};
  }
  return rect_;
}

bool CPDFSDK_TextPageObject::GetCachedRect(CJXQ_FloatRect& rect) const {
  // Gives the last box as it is, even an empty one, and calculates nothing.
  rect = rect_;
  return true;
}

bool CPDFSDK_TextPageObject::HitTest(CJXQ_PointF point) {
  // This reaches kBorder further than GetRect(). Press() and Drag() tell moving from editing by
  // the strip between the two.
  return WithBorder(GetRect()).ContainsPoint(point.x, point.y);
}

void CPDFSDK_TextPageObject::SetCaret(int caret) {
  // Both cursors must agree, as edits start from the one in composite_. The caret also shows at
  // once, whatever its blinking was at.
  caret_ = composite_.cursor = caret;
  caret_visible_ = true;
}

void CPDFSDK_TextPageObject::ReloadComposite() {
  // Undo and font changes alter the text object directly, so an older copy would bring back
  // outdated codes. A caret of -1 becomes cursor 0.
  composite_.Load(GetText());
  composite_.cursor = std::clamp(caret_, 0, composite_.Count());
}

void CPDFSDK_TextPageObject::DropSelection() { anchor_ = end_ = -1; }

// ---- The mouse ----

bool CPDFSDK_TextPageObject::OnPointer(CPDFSDK_ViewPage& view, const pdf::PointerEvent& event) {
  const bool is_there = !IsRemoved() && has_visible_text_;
  switch (event.kind) {
    case pdf::PointerKind::Enter:
    case pdf::PointerKind::Leave:
      hovered_ = event.kind == pdf::PointerKind::Enter;
      return Refresh();
    case pdf::PointerKind::LeftDown:
      return is_there && Press(event.point);
    case pdf::PointerKind::Move:
      return is_there && Drag(event.point);
    case pdf::PointerKind::LeftUp:
      // The exchange makes a release count once, and only after a press that began on this text.
      return is_there && std::exchange(pressed_, false) && Release(view, event.point);
    case pdf::PointerKind::RightUp:
      return OpenMenu(event.point);
    default:
      return false;
  }
}

bool CPDFSDK_TextPageObject::Press(CJXQ_PointF point) {
  // Only a drag sets the end again, so a new press always gives up the old selection.
  end_ = -1;
  pressed_ = true;
  press_point_ = point;
  selected = false;
  if (!HitTest(point)) {
    anchor_ = -1;
    editing_ = false;
    return true;
  }
  ReloadComposite();
  if (!GetRect().ContainsPoint(point.x, point.y)) {
    // Drag() and Release() measure from this origin, not from the last step.
    origin_at_press_ = GetText().GetPosition();
    selected = true;
    anchor_ = -1;
    caret_visible_ = false;
    return Refresh();
  }
  // If no character is hit, there is no anchor and the caret stays where it was, but editing
  // begins all the same.
  anchor_ = GetText().HitTestChar(point, GetRect()).value_or(-1);
  editing_ = true;
  StartCaretTimer(kCaretPeriod);
  if (anchor_ >= 0) SetCaret(anchor_);
  return Refresh();
}

bool CPDFSDK_TextPageObject::Release(const CPDFSDK_ViewPage& view, CJXQ_PointF point) {
  const CJXQ_PointF travel = point - press_point_;
  // A press without travel is a click: the caret stays where Press() put it, and no move is
  // recorded.
  if (std::abs(travel.x) < kSamePoint && std::abs(travel.y) < kSamePoint) {
    DropSelection();
    return true;
  }
  // A selection of characters was already completed by Drag().
  if (!selected) return true;
  // A drag that ends over another page leaves the text where it was last seen on its own.
  if (&view == &GetView()) SetPosition(ClampToPage(origin_at_press_ + travel));
  // The steps of a drag are not recorded, so one undo brings the text back to where it was
  // pressed.
  RecordUndo(std::make_unique<CPDFSDK_TextMove_UndoAction>(*this, origin_at_press_, GetText().GetPosition()));
  return true;
}

bool CPDFSDK_TextPageObject::Drag(CJXQ_PointF point) {
  CJXQ_SystemHandler& system = GetEnvironment().GetSystemHandler();
  const bool in_text = GetRect().ContainsPoint(point.x, point.y);
  // Without a press, moving only changes the cursor shape.
  if (!pressed_) {
    if (HitTest(point)) system.SetCursor(in_text ? pdf::cursor::kText : kMoveCursor);
    return false;
  }
  if (selected) {
    system.SetCursor(kMoveCursor);
    // With the origin at 100, a press at 150 and the pointer now at 170, the text goes to 120,
    // however many events came between. Clamping at a page edge thus adds up no error.
    return SetPosition(ClampToPage(origin_at_press_ + (point - press_point_)));
  }
  if (!editing_ || !in_text) return false;
  // Between characters the last end that was found stays.
  end_ = GetText().HitTestChar(point, GetRect()).value_or(end_);
  system.SetCursor(pdf::cursor::kText);
  return Refresh();
}

bool CPDFSDK_TextPageObject::OpenMenu(CJXQ_PointF point) {
  if (IsRemoved() || !HitTest(point)) return false;
  ReloadComposite();
  const std::optional<int> item = GetText().HitTestChar(point, GetRect());
  if (!item) return true;
  // The selection is left alone, so that the menu can still cut or copy it.
  SetCaret(*item);
  editing_ = true;
  selected = false;
  Refresh();
  return ShowContextMenu(point);
}

bool CPDFSDK_TextPageObject::ShowContextMenu(CJXQ_PointF point) {
  enum Command { kCut = 3, kCopy, kPaste, kDelete, kSelectAll };  // their labels count from 2
  CJXQ_SystemHandler& system = GetEnvironment().GetSystemHandler();
  pdf::HostEntries& host = system.GetHost();
  // A host without labels gets no menu.
  if (host.GetMenuLabel(0).empty()) return false;
  const bool has_selection = anchor_ >= 0 && end_ >= 0;
  std::vector<pdf::MenuItem> items;
  for (int command = kCut; command <= kSelectAll; ++command) {
    const bool enabled =
        command == kSelectAll || (command == kPaste ? !system.GetPageObjectText().empty() : has_selection);
    // Cut is command 3 and has label 2; select all is 7 and has label 6.
    items.push_back({.command = command, .label = host.GetMenuLabel(command - 1), .enabled = enabled});
  }
  system.SetCursor(pdf::cursor::kArrow);
  switch (system.TrackPopupMenu(items, GetView().page, point)) {
    case kCut:
      CutSelection();
      break;
    case kCopy:
      CopySelection();
      break;
    case kPaste:
      PasteText();
      break;
    case kDelete:
      DeleteSelection(/*refresh=*/true);
      break;
    case kSelectAll:
      SelectAll();
      break;
    default:
      break;
  }
  return true;
}

// ---- The keyboard ----

bool CPDFSDK_TextPageObject::OnKeyDown(int key, pdf::EventFlags flags) {
  if (IsRemoved() || !has_visible_text_) return false;
  if (key == pdf::key::kBackSpace) return DeleteBackward();
  if (key == pdf::key::kDelete) return DeleteForward();
  if (key >= pdf::key::kLeft && key <= pdf::key::kDown) {
    constexpr CJXQ_PointF kSteps[] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
    // The table relies on the key codes running left, up, right, down. Up is +1, since y grows
    // upwards on a page.
    const CJXQ_PointF step = kSteps[key - pdf::key::kLeft];
    if (selected) return MoveBy(step.x, step.y);
    // Up and down have no meaning for the caret, but are taken as handled.
    if (step.x == 0) return true;
    const std::span<const pdf::TextItem> items = GetText().GetItems();
    const int count = static_cast<int>(items.size()), direction = static_cast<int>(step.x);
    // The caret never stops at a kerning. In "A", kerning, "B" it goes from 0 past 1 to 2, and
    // back the same way.
    int caret = caret_ + direction;
    while (caret > 0 && caret < count && items[caret].IsKerning()) caret += direction;
    // At either end the key is reported as not handled.
    if (caret < 0 || caret > count) return false;
    SetCaret(caret);
    return Refresh();
  }
  // Ctrl with Alt is left out because many keyboards type characters with it.
  if (!CJXQ_SystemHandler::IsCtrlKeyDown(flags) || CJXQ_SystemHandler::IsAltKeyDown(flags)) return false;
  switch (key) {
    case 'A':
      SelectAll();
      return true;
    case 'C':
      CopySelection();
      return true;
    case 'V':
      PasteText();
      return true;
    case 'X':
      CutSelection();
      return true;
    default:
      return false;
  }
}

bool CPDFSDK_TextPageObject::OnChar(char32_t character, pdf::EventFlags) {
  if (!CanType()) return false;
  // These are swallowed, so Enter starts no new line.
  if (IsControlCharacter(character)) return true;
  std::u16string text;
  base::AppendUtf16CodePoint(text, character);
  return OnInsertText(text);
}

bool CPDFSDK_TextPageObject::OnInsertText(std::u16string_view text) {
  if (text.empty() || !CanType()) return false;
  if (IsControlCharacter(text[0])) return true;
  if (!FindFontFor(text)) return false;  // what is selected then stays
  // The deletion records an undo step of its own, before that of the insertion.
  DeleteSelection(/*refresh=*/false);
  return InsertText(text);
}

bool CPDFSDK_TextPageObject::InsertText(std::u16string_view text) {
  if (text.empty() || !CanType() || !GetFont()) return false;
  // This must come before TakeFontFor(), which may change the font and all codes, since undo has
  // to bring back both.
  pdf::EditedText before = TakeState();
  if (!TakeFontFor(text)) return false;
  CPWL_FontMap& fonts = GetEditor().GetFontMap();
  // Loaded only now, because a change of font may have replaced the codes and moved caret_.
  ReloadComposite();
  // NextCodePoint() moves i on, while the cursor advances by one for each character, even one of
  // two units.
  for (size_t i = 0; i < text.size(); ++composite_.cursor)
    composite_.InsertAt(pdf::CodeInFont(fonts, GetFont(), base::NextCodePoint(text, i)));
  composite_.Apply();
  SetCaret(composite_.cursor);
  // WidenClip() asks for the box, which would otherwise still be the old one.
  rect_.Reset();
  WidenClip();
  RecordTyping(std::move(before));
  return Refresh();
}

std::shared_ptr<CJXQPDF_Font> CPDFSDK_TextPageObject::FindFontFor(std::u16string_view text) const {
  CPWL_FontMap& fonts = GetEditor().GetFontMap();
  const std::shared_ptr<CJXQPDF_Font> present = GetFont();
  // The present font needs to cover only the new characters. A missing font is returned as null,
  // which refuses the text.
  if (!present || !pdf::NeedsOtherFont(fonts, present, text)) return present;
  // A text object has one font, so another one must cover what is already there as well as what is
  // added.
  const std::u16string all = std::u16string(GetText().GetUnicodeText()) + std::u16string(text);
  const std::shared_ptr<CJXQPDF_Font> similar =
      pdf::ChooseFontForName(fonts, pdf::GetBaseFontName(present.get()));
  // A font similar by name comes first, then whatever the font map finds for these characters. If
  // that fails too, nothing can be typed.
  if (!pdf::NeedsOtherFont(fonts, similar, all)) return similar;
  const std::shared_ptr<CJXQPDF_Font> any =
      fonts.GetFontByIndex(fonts.GetTextFontIndex(all, fonts.GetOrAddFont(present)));
  return pdf::NeedsOtherFont(fonts, any, all) ? nullptr : any;
}

bool CPDFSDK_TextPageObject::TakeFontFor(std::u16string_view text) {
  const std::shared_ptr<CJXQPDF_Font> present = GetFont(), other = FindFontFor(text);
  if (!other || other == present) return other != nullptr;
  // A copy, since ReencodeChars() may move the caret and then still fail.
  int caret = caret_;
  const auto codes =
      pdf::ReencodeChars(GetEditor().GetFontMap(), other, *present, GetText().GetItems(), &caret);
  if (!codes) return false;
  // Font and codes must change together: the old codes would mean other characters in the new
  // font.
  GetText().text_state.SetFont(other);
  GetText().SetCharCodes(codes->codes, codes->kernings);
  caret_ = caret;
  // The page's content can name a font only if it is among its resources.
  if (other->GetFontDict()) AddPageResource("Font", *other->GetFontDict());
  return true;
}

// ---- Changes of the characters ----

pdf::EditedText CPDFSDK_TextPageObject::TakeState() const {
  pdf::EditedText state{.codes = {}, .caret = caret_, .font = GetFont()};
  for (const pdf::TextItem& item : GetText().GetItems()) {
    // The first item has no kerning entry, as kernings[i - 1] belongs to codes[i]: three items
    // give two.
    if (!state.codes.codes.empty()) state.codes.kernings.push_back(item.IsKerning() ? item.position : 0);
    state.codes.codes.push_back(item.code);
  }
  return state;
}

void CPDFSDK_TextPageObject::RecordTyping(pdf::EditedText before) {
  MarkModified();
  // The state afterwards is read here, so callers must have finished the change and set the caret.
  RecordUndo(std::make_unique<CPDFSDK_TextModify_UndoAction>(*this, std::move(before), TakeState()));
}

bool CPDFSDK_TextPageObject::ApplyState(const pdf::EditedText& state) {
  // The font goes first, because the codes belong to it. A state without a font keeps the present
  // one.
  if (state.font && state.font != GetFont()) GetText().text_state.SetFont(state.font);
  GetText().SetCharCodes(state.codes.codes, state.codes.kernings);
  // ReloadComposite() takes its cursor from caret_, so this has to precede it.
  caret_ = state.caret;
  DropSelection();
  ReloadComposite();
  MarkModified();
  Refresh();
  WidenClip();
  return true;
}

bool CPDFSDK_TextPageObject::DeleteSelection(bool refresh) {
  if (!HasSelection()) return false;
  const auto [first, last] = std::minmax(anchor_, end_);
  // Both ends are included: anchor 4 and end 2 give from 2 and count 3. first and last are
  // references to anchor_ and end_, so they must be used before DropSelection() sets these to -1.
  const int from = std::max(first, 0), count = std::min(last, GetText().CountItems() - 1) - from + 1;
  DropSelection();
  if (count <= 0) return false;
  pdf::EditedText before = TakeState();
  ReloadComposite();
  // DeleteCount() starts at the cursor, which ReloadComposite() has just set to the old caret.
  SetCaret(from);
  composite_.DeleteCount(count);
  RecordTyping(std::move(before));
  // Callers that insert next pass false, as InsertText() refreshes by itself.
  if (refresh) Refresh();
  return true;
}

bool CPDFSDK_TextPageObject::DeleteBackward() {
  if (caret_ < 0) return false;
  if (HasSelection()) return DeleteSelection(/*refresh=*/true);
  // Nothing stands before the caret, but the key is still handled.
  if (caret_ == 0) return true;
  pdf::EditedText before = TakeState();
  ReloadComposite();
  composite_.cursor = caret_ - 1;
  composite_.DeleteAtCursor();
  // The caret goes one past where the deletion left the cursor, within the items that remain.
  SetCaret(std::clamp(composite_.cursor + 1, 0, composite_.Count()));
  RecordTyping(std::move(before));
  return Refresh();
}

bool CPDFSDK_TextPageObject::DeleteForward() {
  if (HasSelection()) return DeleteSelection(/*refresh=*/true);
  if (selected) {
    // Only a text that is still on its page can be deleted as a whole.
    if (!GetPage() || !GetPage()->GetObjectIndex(&GetPDFObject())) return false;
    RecordUndo(std::make_unique<CPDFSDK_TextDelete_UndoAction>(*this));
    return true;
  }
  if (caret_ < 0) return false;
  pdf::EditedText before = TakeState();
  ReloadComposite();
  // Behind the last character there is nothing to delete, and so nothing to record.
  if (!composite_.DeleteCount(1)) return true;
  // What followed has moved up to the caret, which therefore stays.
  SetCaret(std::min(caret_, composite_.Count()));
  RecordTyping(std::move(before));
  return Refresh();
}

bool CPDFSDK_TextPageObject::CopySelection() {
  if (!HasSelection() || !GetFont()) return false;
  const auto [first, last] = std::minmax(anchor_, end_);
  const std::span<const pdf::TextItem> items = GetText().GetItems();
  std::u16string text;
  for (int i = std::max(first, 0); i <= std::min(last, static_cast<int>(items.size()) - 1); ++i) {
    // Kernings are no characters and are skipped. A ligature yields all of its characters.
    if (!items[i].IsKerning()) text += GetFont()->UnicodeFromCharCode(items[i].code);
  }
  return GetEnvironment().GetSystemHandler().SetPageObjectText(text);
}

// If copying fails, nothing is deleted.
bool CPDFSDK_TextPageObject::CutSelection() { return CopySelection() && DeleteSelection(/*refresh=*/true); }

bool CPDFSDK_TextPageObject::PasteText() {
  const std::u16string text = GetEnvironment().GetSystemHandler().GetPageObjectText();
  // The font is looked for before the selection goes, so text that can't be shown leaves it in
  // place.
  if (text.empty() || !FindFontFor(text)) return false;
  DeleteSelection(/*refresh=*/false);
  return InsertText(text);
}

bool CPDFSDK_TextPageObject::SelectAll() {
  if (GetText().GetItems().empty()) return false;
  anchor_ = 0;
  // The end is the last item itself, not the place behind it.
  end_ = GetText().CountItems() - 1;
  return Refresh();
}

// ---- Place and style ----

bool CPDFSDK_TextPageObject::MoveBy(float dx, float dy) {
  const CJXQ_PointF before = GetText().GetPosition();
  const CJXQ_PointF after = ClampToPage(before + CJXQ_PointF{dx, dy});
  // At a page edge, ClampToPage() may leave only 0.4 of a step of 1. Such a remainder is dropped
  // and not recorded.
  if (std::abs(after.x - before.x) < kSmallestMove && std::abs(after.y - before.y) < kSmallestMove)
    return true;
  SetPosition(after);
  RecordUndo(std::make_unique<CPDFSDK_TextMove_UndoAction>(*this, before, after));
  return true;
}

bool CPDFSDK_TextPageObject::SetPosition(CJXQ_PointF origin) {
  // Records nothing, so that a drag can call it for each event. Who calls it records the move.
  GetText().SetPosition(origin);
  MarkModified();
  Refresh();
  WidenClip();
  return true;
}

CJXQ_PointF CPDFSDK_TextPageObject::ClampToPage(CJXQ_PointF origin) {
  if (!GetPage() || !GetFont()) return origin;
  const CJXQ_FloatRect box = GetPage()->GetBBox();
  const CJXQ_Matrix to_page = GetText().GetTextMatrix();
  // In text turned by a quarter, a is 0 and b holds the scale.
  const float scale = std::abs(to_page.a) < 0.000001f ? to_page.b : to_page.a;
  // Ascent and descent are in thousandths of the font size: at size 12 and scale 1, an ascent of
  // 880 is 10.56 high.
  const float em = scale * GetText().GetFontSize() / 1000;
  const float ascent = em * static_cast<float>(GetFont()->GetAscent());
  const float descent = em * static_cast<float>(GetFont()->GetDescent());
  // How far the origin lies to the right of the left edge of what is painted.
  const float overhang = GetText().GetPosition().x - GetText().GetPaintedBox().left;
  const float width = GetRect().Width();
  if (box.left > origin.x - overhang) origin.x = overhang + box.left + kBorder;
  // Tested after the left side, so a text wider than the page keeps its right end in view: on a
  // page from 0 to 100, a width of 150 without overhang gives -51.
  if (width + (origin.x - overhang) > box.right) origin.x = overhang + (box.right - width) - kBorder;
  if (origin.y + ascent > box.top) origin.y = box.top - ascent;
  // Likewise the bottom wins over the top if the text is too tall.
  if (box.bottom > origin.y + descent) origin.y = box.bottom - descent;
  return origin;
}

void CPDFSDK_TextPageObject::WidenClip() {
  // A clip made for the old place or length would cut off what was moved or typed. GetRect() must
  // be up to date by then.
  if (GetText().clip_path) GetText().clip_path.UniteRectClips(GetRect());
}

bool CPDFSDK_TextPageObject::SetTextAttributes(const pdf::TextAttributes& attributes) {
  // Family, size and color are taken in this order. One that is refused, or a size that is already
  // set, ends the call, and what came before it stays.
  if (attributes.family && !SetFontName(*attributes.family)) return false;
  if (attributes.size) {
    if (IsRemoved() || !GetPage()) return false;
    if (std::abs(*attributes.size - GetFontSize()) < kSamePoint) return false;
    RecordUndo(std::make_unique<CPDFSDK_FontSize_UndoAction>(*this, GetFontSize(), *attributes.size));
  }
  return !attributes.color || SetTextColor(*attributes.color, editors::Undoable::Yes);
}

bool CPDFSDK_TextPageObject::GetTextAttributes(pdf::TextAttributes& attributes) {
  // The family is empty if the font is not installed.
  attributes = {.family = pdf::FindInstalledFamily(pdf::GetBaseFontName(GetFont().get())),
                .size = GetFontSize(),
                .color = GetTextColor()};
  return true;
}

bool CPDFSDK_TextPageObject::SetFontName(std::u16string_view name) {
  if (IsRemoved() || !GetPage() || !GetFont()) return false;
  std::string wanted = CJXQ_ByteString::FromUnicode(name);
  // A name that is not installed is replaced, not refused.
  if (pdf::FindInstalledFamily(wanted).empty()) wanted = "SimSun";
  CPWL_FontMap& fonts = GetEditor().GetFontMap();
  const std::shared_ptr<CJXQPDF_Font> font = fonts.GetFontByIndex(fonts.FontIndexForName(
      CJXQ_WideString::FromLocal(pdf::MapSurrogateFontName(wanted)), pdf::FontCharset::kDefault));
  if (!font || font == GetFont()) return false;
  // The text object is left as it is here: the new codes and the moved caret go into this state
  // for the undo item.
  pdf::EditedText after{.codes = {}, .caret = caret_, .font = font};
  auto codes = pdf::ReencodeChars(fonts, font, *GetFont(), GetText().GetItems(), &after.caret);
  if (!codes) return false;
  after.codes = std::move(*codes);
  if (font->GetFontDict()) AddPageResource("Font", *font->GetFontDict());
  RecordUndo(std::make_unique<CPDFSDK_Font_UndoAction>(*this, TakeState(), std::move(after)));
  return true;
}

float CPDFSDK_TextPageObject::GetFontSize() const {
  // The size as seen includes the matrix: 10 with a d of 1.2 is 12.
  return GetText().text_state ? GetText().text_state->font_size * GetText().text_state->matrix.d : 0;
}

bool CPDFSDK_TextPageObject::ApplyFontSize(float size) {
  auto& state = GetText().text_state.GetModify();
  // The reverse of GetFontSize(): 24 with a d of 1.2 is stored as 20. A d of 0 can't be divided
  // by.
  state.font_size = state.matrix.d == 0 ? size : size / state.matrix.d;
  // The advance of each character depends on the size.
  GetText().CalcPositions();
  MarkModified();
  Refresh();
  WidenClip();
  return true;
}

bool CPDFSDK_TextPageObject::SetTextColor(std::uint32_t rgb, editors::Undoable undoable) {
  if (!GetText().color_state) return false;
  // 0xFF8000 gives 1, about 0.502 and 0.
  const auto component = [&](int shift) { return static_cast<float>(rgb >> shift & 0xFF) / 255; };
  const float components[] = {component(16), component(8), component(0)};
  const pdf::ColorSpacePtr space = GetStockColorSpace(ColorSpaceFamily::DeviceRGB);
  const CJXQPDF_ColorState before = GetText().color_state;
  CJXQPDF_ColorState after = before;
  after.SetFillColor(space, components);
  // The outline gets the color too, for text that is drawn with one.
  after.SetStrokeColor(space, components);
  ApplyColors(after);
  if (undoable == editors::Undoable::Yes)
    RecordUndo(std::make_unique<CPDFSDK_TextColor_UndoAction>(*this, before, after));
  return true;
}

bool CPDFSDK_TextPageObject::ApplyColors(const CJXQPDF_ColorState& colors) {
  GetText().color_state = colors;
  MarkModified();
  return Refresh();
}

std::uint32_t CPDFSDK_TextPageObject::GetTextColor() const {
  if (!GetText().color_state) return pdf::kNoTextColor;
  // Only the fill color is reported, even if the outline differs.
  const auto rgb = GetText().color_state->fill_color.GetRGB();
  return rgb ? rgb->AsRgbWord() : pdf::kNoTextColor;
}

// ---- The end ----

void CPDFSDK_TextPageObject::EndEditing() {
  StopCaretTimer();
  caret_visible_ = false;
  DropSelection();
  // caret_ is kept; only the modes end.
  editing_ = pressed_ = selected = false;
  Refresh();
}

void CPDFSDK_TextPageObject::OnTimer() {
  // The caret doesn't blink while characters or the whole text are selected.
  if (HasSelection() || selected) return;
  caret_visible_ = !caret_visible_;
  Refresh();
}

// What comes back has the focus, as it had when it was deleted.
void CPDFSDK_TextPageObject::OnPresenceChanged() {
  // Of a text that has just left the page, nothing is to be shown or focused.
  if (IsRemoved()) return;
  GetEditor().SetFocus(this);
  hovered_ = false;
  caret_visible_ = true;
  StartCaretTimer(kCaretPeriod);
}
