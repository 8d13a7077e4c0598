// What the mouse does: frames light up, the cursor tells what a press would do, and presses open, focus or
// take hold of sections.

#include <algorithm>
#include <cmath>

#include "editors/section/controller/drag_geometry.h"
#include "editors/section/controller/frame_drawing.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/controller/text_of_cell.h"
#include "editors/section/page_content.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/merge_geometry.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::PageItem;
namespace section_flag = editors::section_flag;

namespace {

// The cursors that applications know by number.
namespace cursor {
constexpr int kArrow = 0, kInText = 208, kMove = -22, kRotate = 11;
constexpr int kOutside = 230, kNewText = 231;
constexpr std::array kResize = {-6, -7, -8, -9};  // by handle, and the same on the other side
}  // namespace cursor

// Edit tools; see CPDFSDK_FormFillDoc.
constexpr int kAddTextTool = 4;

// OnButtonDown asks this only after a left press has found nothing to open or create; a hit makes
// it tell the host that scanned text cannot be edited. Every object on the page is looked at, so
// it does not belong in the path of a mouse move.
bool HasUnseenTextAt(const CJXQPDF_Page& page, CJXQ_PointF point) {
  return std::ranges::any_of(editors::ContentOf(page), [&](const editors::PlacedObject& placed) {
    return editors::IsUnseenText(*placed.object) && placed.GetBoxIn({}).ContainsPoint(point.x, point.y);
  });
}

}  // namespace

// Expects the point in the item's own upright frame. With a rect from 100 to 200 across and 50 to
// 62 in height, (210, 55) lies beside the text, but (150, 55) and (210, 70) do not. Sections with
// vertical writing give false everywhere.
bool PageItem::IsBesideText(CJXQ_PointF upright) const {
  return rect.bottom <= upright.y && upright.y <= rect.top &&
         (upright.x < rect.left || upright.x > rect.right) && !(section && section->IsVertical());
}

// Replaces the page's whole list, so pointers into the former one must not be kept across this
// call. An empty list is ignored and leaves the stored boxes as they are.
void Controller::SetPageTextBoxes(Page* page, std::vector<TextBoxBlock> boxes) {
  if (!page || boxes.empty()) return;
  const std::lock_guard lock(GetLock());
  text_boxes_[page] = std::move(boxes);
}

void Controller::SetCursor(int number) { environment_.GetSystemHandler().SetCursor(number); }
void Controller::SetMoveCursor() { SetCursor(cursor::kMove); }
void Controller::SetRotateCursor() { SetCursor(cursor::kRotate); }

// A handle outside the range, or a focused fill-in section, leaves the cursor unchanged. Opposite
// handles share an entry: 1 and 5 both give index 1, as 5 % 4 is 1.
void Controller::SetHandleCursor(int handle) {
  if (handle < 0 || handle >= editors::kHandleCount || (focus_ && focus_->IsFillIn())) return;
  SetCursor(cursor::kResize[static_cast<size_t>(handle) % cursor::kResize.size()]);
}

// Takes the first item that holds the point and lets a later one replace it for two reasons only:
// the found item is more than four times as tall, or a line of the later box is nearer. An item
// 100 high gives way to one of 20, since 100 > 80, but not by height alone to one of 30. Deleted
// sections are passed over.
std::optional<PageItem> Controller::FindItemAt(Page* page, Point point, editors::Margin margin) {
  // Large letters behind a text hold it too; whoever clicks there means the text.
  constexpr float kMuchLarger = 4;
  // Where one line of a text is longer than the next, another text may stand behind that. The boxes of lines
  // that stand close overlap: whoever clicks there means the nearer one.
  struct LineThere {
    float distance, height;
  };
  // Returns the line under the point whose middle is nearest in height, or nothing. The point is
  // turned into the item's upright frame first, because the line rects are kept there. Open
  // sections have no recognised lines here, so they give nothing.
  const auto find_line = [&](const PageItem& item) {
    std::optional<LineThere> nearest;
    if (!item.box) return nearest;
    const Point upright = item.Turned(*page->PageViewGetPDFPage()).FromPage().Transform(point);
    for (const TextBoxLine& line : item.box->lines) {
      const float distance = std::abs(line.rect.Center().y - upright.y);
      if (line.rect.ContainsPoint(upright.x, upright.y) && (!nearest || distance < nearest->distance))
        nearest = {distance, line.rect.Height()};
    }
    return nearest;
  };
  // An item without a line at the point never wins, and one that has a line wins over one without.
  // If both have one, the nearer wins unless its line is too tall: at distances 2 and 5, a line of
  // 14 beats one of 10, since 14 < 15, but a line of 16 does not.
  const auto is_nearer = [&](const PageItem& item, const PageItem& other) {
    constexpr float kAlike = 1.5f;
    const std::optional<LineThere> line = find_line(item), other_line = find_line(other);
    if (!line || !other_line) return line.has_value();
    return line->distance < other_line->distance && line->height < kAlike * other_line->height;
  };
  std::optional<PageItem> found;
  for (const PageItem& item : ItemsOf(page)) {
    const bool is_there = !item.section || !item.section->IsDeleted();
    const editors::TurnedBox box = item.Turned(*page->PageViewGetPDFPage());
    if (!is_there || !box.Holds(point, margin) ||
        editors::HasBoxBetween(*page->PageViewGetPDFPage(), box, point))
      continue;
    if (!found || found->rect.Height() > kMuchLarger * item.rect.Height() ||
        (found->box && is_nearer(item, *found)))
      found = item;
  }
  return found;
}

// Widens the reach step by step and stops at the first hit, so a text right under the pointer wins
// over a neighbour's frame. If that hit is an open section the result is empty, and callers go on
// to HitTestSections.
std::optional<PageItem> Controller::HitTestTextBox(Page* page, Point point) {
  if (!page || !page->PageViewGetPDFPage()) return {};
  // Frames of neighbouring lines overlap: the nearest is meant, be it a box or a section.
  for (const editors::Margin margin : ReachOfClicks(*page)) {
    if (const std::optional<PageItem> hit = FindItemAt(page, point, margin))
      return hit->section ? std::nullopt : hit;
  }
  return {};
}

// The order counts, as HitTestTextBox takes the first reach that hits: the bare box, then room at
// its sides, then the whole frame. The room for grabbing handles depends on the view scale.
std::array<editors::Margin, 3> Controller::ReachOfClicks(const Page& page) {
  const editors::Margin frame = editors::kFrameMargin + editors::HandleSizes(editors::ViewScale(page)).grab;
  return {editors::Margin{}, editors::Margin{.x = frame.x}, frame};
}

// Needs a focus, which it dereferences. An item that holds the centre of the focused section
// counts as its background, not as another text, so the border of a small text on top of a large
// one can still be grabbed.
bool Controller::IsOnOtherText(Page* page, Point point, editors::Margin margin) {
  const std::optional<PageItem> item = FindItemAt(page, point, margin);
  if (!item || item->section == focus_) return false;
  const bool is_behind_focus =
      item->Turned(*page->PageViewGetPDFPage()).Holds(focus_->GetTurnedBox().OnPage().Center());
  return !is_behind_focus;
}

// The selection's rect is compared with the point as it is on the page, but each marked section is
// tested in its own upright frame, since sections may be turned by different angles.
bool Controller::HitSelectionBorder(Page* page, Point point) {
  if (!selection_rect_.IsEmpty() && IsOnFrameBorder(selection_rect_, point)) return true;
  return std::ranges::any_of(GetSections(page), [&](const Section* section) {
    return section->HasFlag(section_flag::kMarked) && !section->IsDeleted() && section->GetPDFPage() &&
           IsOnFrameBorder(section->GetRect(), UprightPoint(*section, point));
  });
}

Controller::Point Controller::UprightPoint(const Section& section, Point point) {
  return section.GetPDFPage() ? section.GetTurnedBox().FromPage().Transform(point) : point;
}

// Sets the cursor, remembers the frame to light up and passes drags on. Boxes are asked before
// sections; HitTestTextBox has already given way if a section is nearer, so the two calls together
// find one item.
bool Controller::OnMouseMove(Page* page, Flags flags, Point point) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const std::lock_guard lock(GetLock());
  std::optional<PageItem> under = HitTestTextBox(page, point);
  if (!under) {
    if (Section* const section = HitTestSections(page, point)) {
      under = PageItem{.section = section, .rect = section->GetRect(), .angle = section->GetAngle()};
    }
  }
  if (under) {
    // hover_rect_ is still the frame from the event before; it changes further down. Beside a line
    // the text cursor stays even on the border, because a click there is meant for typing.
    const Point upright = under->Turned(*page->PageViewGetPDFPage()).FromPage().Transform(point);
    const bool is_on_border = !hover_rect_.IsEmpty() && IsOnFrameBorder(hover_rect_, upright);
    SetCursor(is_on_border && !under->IsBesideText(upright) ? cursor::kMove : cursor::kInText);
  } else {
    const int tool = page->GetSDKDocument().GetEditTool();
    SetCursor(tool == kAddTextTool     ? cursor::kNewText
              : tool >= 1 && tool <= 3 ? cursor::kOutside
                                       : cursor::kArrow);
  }

  // The old frame is kept together with its angle, as both are needed to repaint the place it
  // leaves.
  const Rect old_hover = hover_rect_;
  const float old_hover_angle = hover_angle_;
  hover_rect_ = under ? under->rect : Rect{};
  hover_angle_ = under ? under->angle : 0;
  if (multi_select_) {
    DragSelection(page, point);
    return true;
  }
  if (focus_ && focus_->GetPageView() == page) DragFocus(page, flags, point);
  // Only the two frames have changed.
  if (!FloatPointsNearlyEqual(old_hover, hover_rect_)) {
    if (!old_hover.IsEmpty()) RepaintPageArea(page, old_hover, old_hover_angle);
    if (!hover_rect_.IsEmpty()) RepaintPageArea(page, hover_rect_, hover_angle_);
  }
  return true;
}

// Both buttons go down through OnButtonDown, which remembers which one it was; BeginMove and the
// others read that later. Leave changes hover_rect_ here and so takes the lock itself, while
// OnMouseMove and OnButtonDown take it inside.
bool Controller::OnPointer(Page* page, const pdf::PointerEvent& event) {
  const auto& [kind, point, keys, wheel] = event;
  switch (kind) {
    case pdf::PointerKind::Leave: {
      const std::lock_guard lock(GetLock());
      hover_rect_ = {};
      RepaintPageArea(page, {}, 0);
      return true;
    }
    case pdf::PointerKind::Move:
      return OnMouseMove(page, keys, point);
    case pdf::PointerKind::LeftDown:
    case pdf::PointerKind::RightDown:
      return OnButtonDown(page, keys, point, /*left_button=*/kind == pdf::PointerKind::LeftDown);
    case pdf::PointerKind::LeftUp:
      return OnLButtonUp(page, keys, point);
    case pdf::PointerKind::LeftDoubleClick:
      return OnLButtonDblClk(page, keys, point);
    case pdf::PointerKind::LeftTripleClick:
      return SelectInFocus(page, keys, point, &Section::OnLButtonTripleClk);
    case pdf::PointerKind::RightUp:
      return OnRButtonUp(page, keys, point);
    default:
      return false;
  }
}

// ---- Clicks ----

bool Controller::SelectInFocus(Page* page, Flags flags, Point point, bool (Section::*select)(Point, Flags)) {
  // Acts only on the section that already has the focus, and only if the press falls into its
  // turned box on this page. What `select` returns is dropped: true means that the click was used,
  // whether or not it changed the selection.
  const std::lock_guard lock(GetLock());
  if (!page || !focus_ || focus_->GetPageView() != page || !focus_->GetPDFPage() ||
      !focus_->GetTurnedBox().Holds(point)) {
    return false;
  }
  (focus_->*select)(UprightPoint(*focus_, point), flags);
  RepaintSection(*focus_);
  return true;
}

bool Controller::OnLButtonDblClk(Page* page, Flags flags, Point point) {
  return SelectInFocus(page, flags, point, &Section::OnLButtonDblClk);
}

bool Controller::OnRButtonUp(Page* page, Flags /*flags*/, Point point) {
  if (!page) return true;
  const std::lock_guard lock(GetLock());
  return environment_.GetHost().HasContextMenu() ? ShowHostContextMenu(page, point)
                                                 : ShowContextMenu(page, point);
}

// Returns false and changes nothing for a right press or without the right to edit. The point kept
// in last_point_ is in the frame of what is dragged: upright for a section, the page's for a
// selection of several.
bool Controller::BeginMove(Section* section, Point point) {
  if (!left_button_ || !MayEdit()) return false;
  if (multi_select_) {
    drag_rect_ = selection_rect_;
  } else if (section) {
    section->SetSavedRect({});
  }
  SetMoveCursor();
  last_point_ = point;
  moving_ = true;
  return true;
}

// ComputeHandleRects has to run for the same frame first, as HitTestHandles is given only the
// point. A point off the handles returns false, which callers use to try BeginMove next.
bool Controller::BeginHandleDrag(Section* section, Point point) {
  if (!left_button_ || !MayEdit()) return false;
  drag_handle_ = HitTestHandles(point);
  if (drag_handle_ < 0) return false;
  if (multi_select_) {
    drag_rect_ = selection_rect_;
  } else {
    if (!section || !section->GetPageView()) {
      // The handle was already stored above, so it has to be cleared again; otherwise a drag that
      // never began would look active.
      drag_handle_ = editors::kNoHandle;
      return false;
    }
    section->SetSavedRect({});
  }
  SetHandleCursor(drag_handle_);
  last_point_ = point;
  return true;
}

// An answer ends the press, and OnButtonDown returns it. No answer means that the press was not
// for the focus and the search goes on. `released` then tells whether the sections of this page
// were already let go.
std::optional<bool> Controller::PressFocus(Page* page, Flags flags, Point point, bool& released) {
  Section& section = *focus_;
  // When the press lands on another page, the focus ends on the old one and only the old page's
  // sections are released. `released` stays false, so OnButtonDown can still release those of the
  // new page.
  if (section.GetPageView() != page) {
    Page* const old_page = section.GetPageView();
    const Rect rect = section.GetRect();
    section.SetFocus(false);
    RepaintPageArea(old_page, rect, section.GetAngle());
    ClearTextSelections(old_page, nullptr, false);
    focus_ = nullptr;
    ReleaseSections(old_page);
    return {};
  }

  const Point upright = UprightPoint(section, point);
  ComputeHandleRects(section.GetRect());
  // The rotate handle is asked before the border and the text, which could otherwise claim the
  // same point. An empty section does not turn, and the press then ends with false.
  if (IsOnRotateHandle(upright)) {
    ClearTextSelections(page, nullptr, false);
    return !section.HasFlag(section_flag::kEmpty) && BeginRotate(&section, upright);
  }
  // The handles reach into small texts, where people click to type.
  const bool is_in_text =
      !section.HasFlag(section_flag::kBoxSelected) && section.GetRect().ContainsPoint(upright.x, upright.y);
  // The border yields to another text that lies there. Once the box itself is selected, is_in_text
  // is false, and a press inside can take a handle or the border again.
  const bool is_on_border = IsOnFrameBorder(section.GetRect(), upright) && !IsOnOtherText(page, point);
  if (!is_in_text && (is_on_border || HitTestHandles(upright) >= 0)) {
    RemoveGeneratedObjects(page, &section);
    section.SetFlag(section_flag::kBoxSelected, true);
    // Has to be read before SetFocus(false) below, which ends the typing it asks about.
    was_typing_ = section.HasFocus();
    section.SetFocus(false);
    if (!BeginHandleDrag(&section, upright)) BeginMove(&section, upright);
    ClearTextSelections(page, nullptr, false);
    return true;
  }
  if (section.GetRect().ContainsPoint(upright.x, upright.y)) {
    RemoveGeneratedObjects(page, &section);
    section.SetFlag(section_flag::kBoxSelected, false);
    // Its own selection is the press's to change: a right press keeps it for the menu that follows.
    ClearTextSelections(page, &section, false);
    if (left_button_) section.OnLButtonDown(upright, flags);
    section.SetFocus(true);
    return true;
  }

  LeaveFocus(page);
  released = true;
  return {};
}

// Ends typing in the focused section. One that is empty and unmodified is taken away altogether:
// its annotation is restored while the section still exists, and focus_ is cleared before the
// removal so that it does not point to a removed section.
void Controller::LeaveFocus(Page* page) {
  Section& section = *focus_;
  ClearTextSelections(page, nullptr, false);
  RepaintSection(section);
  section.SetFlag(section_flag::kBoxSelected, false);
  section.SetFocus(false);
  if (section.HasFlag(section_flag::kEmpty) && !section.IsModified()) {
    section.RestoreAnnot();
    focus_ = nullptr;
    RemoveSectionEdit(page, &section);
  }
  ReleaseSections(page);
}

// Works in page coordinates, like selection_rect_. Rotate handle, border and handles use up the
// press, and a right press inside keeps the selection as it is. Any other press clears the marks
// and gives no answer, so OnButtonDown goes on and leaves the multi-select mode.
std::optional<bool> Controller::PressSelection(Page* page, Point point) {
  ComputeHandleRects(selection_rect_);
  if (IsOnRotateHandle(point)) {
    BeginRotate(nullptr, point);
    return true;
  }
  if (HitSelectionBorder(page, point) || HitTestHandles(point) >= 0) {
    selection_pressed_ = true;
    last_point_ = point;
    if (!BeginHandleDrag(nullptr, point)) BeginMove(nullptr, point);
    return true;
  }
  if (!left_button_ && selection_rect_.ContainsPoint(point.x, point.y)) return true;
  if (MarkAllOnPage(page, false)) RepaintPageArea(page, {}, 0);
  return {};
}

// Asks in a fixed order: Ctrl toggles a mark, then the focus may use the press, then the
// selection, and only then is a text opened, found or created. Each stage may return early, so
// what every press needs has to stand above them.
bool Controller::OnButtonDown(Page* page, Flags flags, Point point, bool left_button) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const std::lock_guard lock(GetLock());
  // Set before anything else is asked, because BeginMove, BeginHandleDrag and PressFocus all
  // decide by it.
  left_button_ = left_button;
  was_typing_ = false;
  down_point_ = point;
  all_wanted_ = false;
  if (current_page_ && current_page_ != page && HasMarkedSections(current_page_)) {
    SetMultiSelectMode(current_page_, false);
    RepaintPageArea(current_page_, {}, 0);
  }
  current_page_ = page;
  if (flags & pdf::kCtrlKey) {
    ClearTextSelections(page, nullptr, false);
    SetMultiSelectMode(page, true);
    return ToggleGroupMemberAt(page, point);
  }
  environment_.GetHost().HostEditNotify({.code = pdf::EditNotice::HideGuides});
  snaps_ = {};
  FindStampAt(*page, point);

  bool released = false;
  if (focus_) {
    if (const std::optional<bool> answer = PressFocus(page, flags, point, released)) return *answer;
  }
  if (multi_select_) {
    if (const std::optional<bool> answer = PressSelection(page, point)) return *answer;
  }
  selection_pressed_ = false;
  SetMultiSelectMode(page, false);
  ClearTextSelections(page, nullptr, false);

  const bool makes_texts = page->GetSDKDocument().GetEditTool() == kAddTextTool;
  // A left press on nothing may be led to a text of the same table cell. From here on the hit
  // tests and the caret use the new point, while down_point_ keeps the real one. With the tool for
  // adding text an empty spot means new text, so the point stays.
  if (left_button && !makes_texts && !HitTestTextBox(page, point) && !HitTestSections(page, point))
    point = editors::FindTextOfCell(*page, ItemsOf(page), point);
  // A box to tick may stand between the words of a row.
  const bool is_in_tick_box = makes_texts && editors::IsInEmptyTickBox(*page->PageViewGetPDFPage(), point);
  // Inside an empty tick box neither boxes nor open sections are tried, so that the press makes a
  // new text there instead of opening the words around it.
  const OpenedBox opened = is_in_tick_box ? OpenedBox() : CreateSectionFromTextBoxAt(page, point);
  if (!opened.section && opened.refused) return false;
  Section* section = opened.section;
  if (section) {
    SetCursor(cursor::kInText);
  } else if (!is_in_tick_box) {
    section = HitTestSections(page, point);
  }
  if (!section) {
    // PressFocus may have released this page's sections already through LeaveFocus, and then it is
    // not done twice.
    if (!released) ReleaseSections(page);
    focus_ = nullptr;
    if (left_button && MayEdit() && makes_texts) {
      section = CreateSectionAtPoint(page, point);
    } else {
      RepaintPageArea(page, {.left = 0, .right = 1, .bottom = 0, .top = 1}, 0);
      if (left_button && HasUnseenTextAt(*page->PageViewGetPDFPage(), point))
        environment_.GetHost().HostNotifyUnsupported(pdf::UnsupportedEdit::ScannedText);
    }
    if (!section) return true;
  }
  FocusPressedSection(page, *section, flags, UprightPoint(*section, point));
  return true;
}

// Used for a section that did not have the focus before this press. On the border it selects the
// box and tries a drag; inside, or in an empty section, it begins to type.
void Controller::FocusPressedSection(Page* page, Section& section, Flags flags, Point upright) {
  focus_ = &section;
  RemoveGeneratedObjects(page, &section);
  ComputeHandleRects(section.GetRect());
  if (!IsOnFrameBorder(section.GetRect(), upright) || section.HasFlag(section_flag::kEmpty)) {
    section.SetFlag(section_flag::kBoxSelected, false);
    if (left_button_) section.OnLButtonDown(upright, flags);
    section.SetFocus(true);
  } else {
    section.SetFlag(section_flag::kBoxSelected, true);
    section.SetFocus(false);
    // The test for the rotate handle only keeps such a press from becoming a move. No turn begins
    // here; that takes a further press, which PressFocus handles.
    if (!BeginHandleDrag(&section, upright) && !IsOnRotateHandle(upright)) BeginMove(&section, upright);
  }
  // The press may have come without a move.
  if (!hover_rect_.IsEmpty()) RepaintPageArea(page, hover_rect_, hover_angle_);
  hover_rect_ = section.GetRect();
  hover_angle_ = section.GetAngle();
  RepaintSection(section);
}
