// The frames that are drawn on a page, what lies under a point, and which section has the focus.

#include <algorithm>
#include <cmath>

#include "editors/section/controller/drag_geometry.h"
#include "editors/section/controller/frame_drawing.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/controller/text_of_cell.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/merge_geometry.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::HandleSizes;
using editors::kFrameMargin;
using editors::Margin;
using editors::PageItem;
using editors::SectionColor;
using editors::TurnedBox;
namespace section_flag = editors::section_flag;

namespace {

// The margin for items asked for by index and for the focused frame; the frame with handles uses
// kFrameMargin instead.
constexpr Margin kItemMargin{.x = 2, .y = 2};

CJXQ_FloatRect Widened(const CJXQ_FloatRect& rect, Margin margin) {
  // Normalized first, so that the margin goes outwards even if the edges are swapped. A width from
  // 10 to 50 with a margin of 2 becomes 8 to 52.
  CJXQ_FloatRect widened = rect.Normalized();
  widened.Inflate(margin.x, margin.y);
  return widened;
}

CJXQ_FloatRect FrameOf(const CJXQ_FloatRect& rect) { return Widened(rect, kFrameMargin); }

bool IsTooSmallForAnItem(const CJXQ_FloatRect& rect) {
  constexpr float kLeast = 0.00001f;
  // One flat side is enough. The absolute value is needed because swapped edges give a negative
  // width or height.
  return std::fabs(rect.Width()) < kLeast || std::fabs(rect.Height()) < kLeast;
}

}  // namespace

// BeginRotate starts no turn without this permission.
bool Controller::MayEdit() const { return environment_.EnvGetSDKDocument().CheckPermission(0x8); }
bool Controller::MayCopy() const { return environment_.EnvGetSDKDocument().CheckPermission(0x10); }

// Without a current page the handles are sized as for a scale of 1.
float Controller::GrabScale() const { return current_page_ ? editors::ViewScale(*current_page_) : 1; }

std::vector<PageItem> Controller::ItemsOf(const Page* page) {
  std::vector<PageItem> items;
  if (const std::vector<TextBoxBlock>* boxes = GetTextBoxes(page)) {
    for (const TextBoxBlock& box : *boxes) {
      // The item points into the page's list of boxes, so it must not be kept after that list
      // changes.
      items.push_back({.box = &box, .rect = box.rect, .angle = editors::AngleOfBox(box)});
    }
  }
  // Sections follow the text boxes, and the functions that take an index count in this order: with
  // three boxes, index 3 is the first section. Deleted sections keep their place, so callers have
  // to skip them.
  for (Section* section : GetSections(page)) {
    items.push_back({.section = section, .rect = section->GetRect(), .angle = section->GetAngle()});
  }
  return items;
}

// ---- Drawing ----

void Controller::OnDraw(Page* page, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                        const CJXQPDF_RenderOptions& /*options*/) {
  if (!page || !page->PageViewGetPDFPage()) return;
  const std::lock_guard lock(GetLock());
  const CJXQPDF_Page& pdf_page = *page->PageViewGetPDFPage();
  const float scale = editors::ViewScale(*page);
  const bool edits_sections = GetActiveEditorKind(page) == static_cast<int>(pdf::EditMode::Sections);
  const auto color = [this](SectionColor which) { return colors_[static_cast<size_t>(which)]; };
  constexpr int kDarkMode = 5;
  const uint32_t selection_color =
      color(environment_.GetHost().GetDrawMode() == kDarkMode ? SectionColor::SelectionOnDark
                                                              : SectionColor::Selection);

  const auto draw_frame = [&](const PageItem& item, const CJXQ_Matrix& to_device, bool is_marked) {
    // All edges count: a column's paragraphs must not light up together.
    const bool is_hovered = FloatPointsNearlyEqual(item.rect, hover_rect_);
    // In the mode for hovered frames a marked section gets no frame of its own unless the pointer
    // is over it.
    if (!edits_sections || frame_mode_ == editors::SectionFrameMode::None ||
        (frame_mode_ == editors::SectionFrameMode::HoveredOnly && !is_hovered)) {
      return;
    }
    const SectionColor which = is_hovered || is_marked ? SectionColor::ActiveFrame : SectionColor::Frame;
    editors::FramePainter(device, to_device).DrawBoxFrame(item.rect, color(which));
  };
  const auto draw_text = [&](Section& section, bool draw_caret) {
    // The page already paints such a section, so drawing it here would put its text down twice.
    if (section.IsShownByPage()) return;
    section.Draw(device, page_to_device, section.GetTurnedBox().ToPage(), selection_color, draw_caret);
  };

  bool has_marked = false;
  Section* drawn_last = nullptr;
  for (const PageItem& item : ItemsOf(page)) {
    // First the item's own turn, then the way from page to device; that lets the painter work with
    // the unturned rectangle.
    const CJXQ_Matrix to_device = item.Turned(pdf_page).ToPage() * page_to_device;
    // A text box that is not a section gets a frame only; no text is drawn for it here.
    if (!item.section) {
      draw_frame(item, to_device, false);
      continue;
    }
    Section& section = *item.section;
    if (section.IsDeleted()) continue;
    const bool shows_frames = edits_sections && frame_mode_ != editors::SectionFrameMode::None;
    if (&section == focus_) {
      // The focused section is put off only while no group is selected. Skipping has_marked for it
      // therefore does no harm, as that is read only for a group.
      if (shows_frames && !multi_select_) {
        drawn_last = &section;  // on top of all others
        continue;
      }
      if (shows_frames) {
        // Within a group the focused section is drawn in its turn, with a plain frame and without
        // handles.
        editors::FramePainter(device, to_device).DrawBoxFrame(item.rect, color(SectionColor::ActiveFrame));
      }
    } else {
      // An empty section shows neither frame nor text unless it has the focus.
      if (section.HasFlag(section_flag::kEmpty)) continue;
      draw_frame(item, to_device, section.HasFlag(section_flag::kMarked));
    }
    has_marked = has_marked || section.HasFlag(section_flag::kMarked);
    draw_text(section, /*draw_caret=*/false);
  }

  if (drawn_last) {
    Section& section = *drawn_last;
    const bool is_box_selected = section.HasFlag(section_flag::kBoxSelected);
    // The caret is shown only while the text is being edited, not while the box as a whole is
    // selected.
    draw_text(section, /*draw_caret=*/!is_box_selected);
    const CJXQ_Matrix to_device = section.GetTurnedBox().ToPage() * page_to_device;
    const editors::FramePainter painter(device, to_device);
    // This also refreshes handle_rects_, from which HitTestHandles answers until the next call.
    // Here they lie in the section's own axes.
    ComputeHandleRects(section.GetRect());
    if (section.HasFlag(section_flag::kEmpty)) {
      // One unit is added at the left and right, so that an empty section without any width still
      // shows a frame.
      painter.DrawRect(Widened(section.GetRect(), {.x = 1, .y = 0}),
                       color(is_box_selected ? SectionColor::EmptyFrame : SectionColor::ActiveFrame));
    } else {
      painter.DrawSelectionFrame(section.GetRect(), scale, handle_rects_, color(SectionColor::ActiveFrame));
    }
  }
  // The outline and the frame around several sections belong to the sections mode alone.
  if (!edits_sections) return;
  ReportDragOutline(page);
  if (has_marked && multi_select_ && !selection_rect_.IsEmpty()) {
    // For a group the handles are computed anew in the axes of the page, and the frame is drawn
    // with page_to_device alone, without a turn.
    ComputeHandleRects(selection_rect_);
    editors::FramePainter(device, page_to_device)
        .DrawSelectionFrame(selection_rect_, scale, handle_rects_, color(SectionColor::ActiveFrame));
  }
}

// ---- Frame geometry; in the axes of the focused section, or of the page for several ----

void Controller::ComputeHandleRects(const Rect& rect) {
  // The handles sit on the widened frame, not on the text's rectangle, and their size depends on
  // the scale of the view.
  handle_rects_ = editors::HandleRectsOf(FrameOf(rect), HandleSizes(GrabScale()));
}

// The point must be in the axes for which the handles were last computed: upright for the focused
// section, those of the page for a group. Where handles overlap, the one with the lowest index
// wins.
int Controller::HitTestHandles(Point point) {
  const auto hit = std::ranges::find_if(handle_rects_, [&](const Rect& rect) {
    return !rect.IsEmpty() && rect.ContainsPoint(point.x, point.y);
  });
  return hit == handle_rects_.end() ? editors::kNoHandle : static_cast<int>(hit - handle_rects_.begin());
}

Controller::Rect Controller::GetHandleRect(int index) {
  // Without a focus, or for an index out of range, the answer is an empty rectangle.
  const bool exists = focus_ && index >= 0 && index < editors::kHandleCount;
  return exists ? handle_rects_[static_cast<size_t>(index)] : Rect{};
}

bool Controller::IsOnFrameBorder(const Rect& rect, Point point) {
  // The border is a ring around the box. If margin and grab width add up to 6, a box from 100 to
  // 200 is held by its border at 96, but not at 103, which is inside, nor at 93.
  const Rect outer = Widened(rect, kFrameMargin + HandleSizes(GrabScale()).grab);
  return outer.ContainsPoint(point.x, point.y) && !rect.ContainsPoint(point.x, point.y);
}

bool Controller::IsOnRotateHandle(Point point) {
  if (!multi_select_ && !focus_) return false;
  // Worked out from the current frame and not from handle_rects_, so the answer does not depend on
  // what was drawn last.
  const Rect frame = FrameOf(multi_select_ ? selection_rect_ : focus_->GetRect());
  return editors::RotateHandleRectOf(frame, HandleSizes(GrabScale())).ContainsPoint(point.x, point.y);
}

std::optional<Controller::Rect> Controller::GetFocusFrameRect() {
  if (!focus_) return {};
  return Widened(focus_->GetRect(), kItemMargin);
}

CJXQ_Matrix Controller::GetFocusMatrix(Page* page) {
  if (!focus_ || !page || !page->PageViewGetPDFPage()) return {};
  // Built from the box of the page and the angle of the section; without a focus or a page the
  // matrix is the default one.
  return MakeRectCenterRotationMatrix(page->PageViewGetPDFPage()->GetBBox(), focus_->GetAngle());
}

// ---- Items by index ----

std::optional<PageItem> Controller::GetShownItem(Page* page, int index) {
  const std::vector<PageItem> items = ItemsOf(page);
  if (index < 0 || static_cast<size_t>(index) >= items.size()) return {};
  const PageItem& item = items[static_cast<size_t>(index)];
  // The focused section is let through before the other tests, so it stays reachable by index even
  // while it is empty or has no width.
  if (item.section && item.section == focus_) return item;
  if (IsTooSmallForAnItem(item.rect)) return {};
  // A hidden item gives no value but keeps its index, so the numbers of those after it do not
  // shift.
  if (item.section && (item.section->IsDeleted() || item.section->GetTotalWords() == 0)) return {};
  return item;
}

Controller::Rect Controller::GetItemRect(Page* page, int index) {
  const std::optional<PageItem> item = GetShownItem(page, index);
  // An index out of range and a hidden item look the same to the caller: an empty rectangle
  // without a margin.
  return item ? Widened(item->rect, kItemMargin) : Rect{};
}

CJXQ_Matrix Controller::GetItemMatrix(Page* page, int index) {
  const std::optional<PageItem> item = GetShownItem(page, index);
  const CJXQPDF_Page* pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  return item && pdf_page ? item->Turned(*pdf_page).ToPage() : CJXQ_Matrix{};
}

float Controller::GetItemAngle(Page* page, int index) {
  const std::optional<PageItem> item = GetShownItem(page, index);
  return item ? item->angle : 0;
}

bool Controller::HasItemAt(Page* page, Point point) {
  const CJXQPDF_Page* pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page) return false;
  return std::ranges::any_of(ItemsOf(page), [&](const PageItem& item) {
    // Unlike GetShownItem, this also counts sections without words; only deleted ones are left
    // out.
    return (!item.section || !item.section->IsDeleted()) && item.Turned(*pdf_page).Holds(point, kItemMargin);
  });
}

// ---- Which section? ----

Controller::Section* Controller::FindSectionAt(Page* page, Point point, Margin tolerance) {
  const std::vector<Section*> sections = GetSections(page);
  // The first match in list order wins, whereas HitTestSections prefers the last. Where sections
  // overlap, the two can give different answers.
  const auto hit = std::ranges::find_if(sections, [&](Section* section) {
    return !section->IsDeleted() && section->GetPDFPage() && section->GetTurnedBox().Holds(point, tolerance);
  });
  return hit == sections.end() ? nullptr : *hit;
}

Controller::Section* Controller::HitTestSections(Page* page, Point point) {
  if (!page) return nullptr;
  std::vector<Section*> sections = GetSections(page);
  std::ranges::reverse(sections);  // the last one lies on top
  // The reaches are tried one after the other over all sections, so a match in an earlier reach
  // beats one in a later reach, whichever section lies on top.
  for (const Margin margin : ReachOfClicks(*page)) {
    const auto hit = std::ranges::find_if(sections, [&](Section* section) {
      // A section is passed over if another box lies between it and the point, as the click then
      // belongs to that box.
      return !section->IsDeleted() && section->GetPDFPage() && section->GetTurnedBox().Holds(point, margin) &&
             !editors::HasBoxBetween(*section->GetPDFPage(), section->GetTurnedBox(), point);
    });
    if (hit != sections.end()) return *hit;
  }
  return nullptr;
}

bool Controller::CanEditAt(Page* page, Point point) {
  // A focused section answers for any point, even one far away from it; only without a focus is
  // the page searched.
  const Section* section = focus_ ? focus_ : HitTestSections(page, point);
  return section && !section->IsDeleted();
}

Controller::Rect Controller::GetSectionRect(Page* page, const Section* section) {
  const std::vector<Section*> sections = GetSections(page);
  // The pointer is only compared until it is found in the page's list, so one to a section that is
  // gone is not followed.
  return section && std::ranges::count(sections, section) ? section->GetRect() : Rect{};
}

bool Controller::HasMarkedSections(const Page* page) const {
  return std::ranges::any_of(GetSections(page),
                             [](const Section* section) { return section->HasFlag(section_flag::kMarked); });
}

// ---- The focus ----

int Controller::GetActiveEditorKind(Page* page) {
  return page ? static_cast<int>(page->GetSDKDocument().GetEditMode()) : 0;
}

void Controller::RepaintArea(Page* page, const Rect& rect, float degrees) {
  RepaintPageArea(page, rect, degrees);
}

void Controller::RepaintSection(const Section& section) {
  RepaintPageArea(section.GetPageView(), section.GetRect(), section.GetAngle());
}

void Controller::RepaintMove(const Section& section, const Rect& before, const Rect& after) {
  const auto repaint = [&](const Rect& rect) {
    RepaintPageArea(section.GetPageView(), rect, section.GetAngle());
  };
  // Two places far apart are repainted singly, so that the area between them is left alone;
  // overlapping ones are joined, so that the shared part is painted once.
  if (!before.Overlaps(after)) {
    repaint(before);
    return repaint(after);
  }
  Rect both = before;
  both.UnionNonEmpty(after);
  repaint(both);
}

bool Controller::SetFocusEdit(Page* page, Section* section) {
  const std::lock_guard lock(GetLock());
  // An undone change gets the caret only while texts can be edited here.
  const auto mode = page ? page->GetSDKDocument().GetEditMode() : pdf::EditMode::Sections;
  // Returning true here means that nothing needed doing; the focus stays where it was.
  if (mode == pdf::EditMode::Annotations || mode == pdf::EditMode::Content) return true;
  if (section == focus_) return true;
  // focus_ is already null while the old section gives up its focus, so code called from there
  // does not take it for the focused one.
  if (Section* const old = std::exchange(focus_, nullptr)) {
    // Read before the focus goes, so that the repaint covers the area which the section took up
    // until then.
    const Rect rect = old->GetRect();
    old->SetFocus(false);
    RepaintPageArea(old->GetPageView(), rect, old->GetAngle());
  }
  focus_ = section;
  if (section) {
    RemoveGeneratedObjects(page, section);
    section->SetFocus(true);
  }
  current_page_ = page;
  if (page && page->PageViewGetPDFPage()) environment_.GetHost().SetCurrentPage(page->page);
  return true;
}

bool Controller::SetFocusRect(const Rect& rect) {
  if (!focus_) return false;
  page_modified_ = true;
  // The old rectangle is needed both for the move and for the repaint, so it is read before the
  // box changes.
  const Rect old_rect = focus_->GetRect();
  focus_->MoveTextBox(focus_->GetEdit().GetPlateRect(), rect, old_rect, rect, editors::Undoable::Yes);
  RepaintMove(*focus_, old_rect, rect);
  return false;
}

bool Controller::ActivateSection(Page* page, Section* section) {
  // A section that is not in this page's list is refused before anything of it is touched.
  if (!page || !section || !std::ranges::count(GetSections(page), section)) return false;
  section->SetFlag(section_flag::kBoxSelected, true);
  // Another section has to give up the focus first; one that already has it is not closed and
  // opened again.
  if (focus_ && focus_ != section) KillFocus();
  section->SetFocus(true);
  focus_ = section;
  const Rect last = GetCharRect(page, section->GetTotalWords());
  // A press three quarters into the last character puts the caret behind it: for one from 100 to
  // 108 that is x = 106, past its middle.
  section->OnLButtonDown({last.left + last.Width() * 0.75f, last.Center().y}, 0);
  RepaintSection(*section);
  return true;
}

bool Controller::CommitAnnotSection(Page* page, CPDFSDK_Annot* annot) {
  for (Section* section : GetSections(page)) {
    // Only the first section that belongs to the annotation is written back; false means that the
    // page has none.
    if (section->GetAnnot() != annot) continue;
    section->CommitToAnnot(*page, /*quiet=*/false);
    RepaintSection(*section);
    return true;
  }
  return false;
}

// ---- Several sections ----

void Controller::ClearTextSelections(Page* page, const Section* spare, bool repaint) {
  Rect cleared;
  for (Section* section : GetSections(page)) {
    // With a null spare no section is left out. Those without a selection are skipped, so they do
    // not enlarge the area to repaint.
    if (section == spare || section->GetSelectionState() == editors::SelectionKind::None) continue;
    section->SelectNone();
    // The turned boxes are collected as they lie on the page, which is why the one repaint at the
    // end uses an angle of 0.
    if (section->GetPDFPage()) cleared.UnionNonEmpty(section->GetTurnedBox().OnPage());
  }
  if (repaint && !cleared.IsEmpty()) RepaintPageArea(page, cleared, 0);
}

bool Controller::ToggleGroupMemberAt(Page* page, Point point) {
  // A text box under the point first has to become a section, since only sections can carry the
  // mark.
  const OpenedBox opened = CreateSectionFromTextBoxAt(page, point);
  if (!opened.section && opened.refused) return false;
  Section* const section = opened.section ? opened.section : HitTestSections(page, point);
  // A click on an empty spot counts as handled and leaves focus and marks as they were.
  if (!section) return true;

  const auto toggle = [](Section& member) {
    member.SetFlag(section_flag::kMarked, !member.HasFlag(section_flag::kMarked));
  };
  if (Section* const old = focus_; old && old != section) {
    RemoveGeneratedObjects(page, old);
    old->SetFlag(section_flag::kBoxSelected, false);
    // A section that is left without words is flagged, and OnDraw then no longer shows it.
    if (old->GetTotalWords() <= 0) old->SetFlag(section_flag::kEmpty, true);
    if (old->GetPageView() == page) {
      // The section edited so far joins the group, so the first such click on another text gives a
      // group of two. One on another page cannot join and is only repainted.
      old->SetFlag(section_flag::kMarked, true);
    } else {
      RepaintSection(*old);
    }
    old->SetFocus(false);
  }
  focus_ = nullptr;
  // Clicking a marked member takes it out again. If the section itself had the focus, the block
  // above was skipped and this is the only change to its mark.
  toggle(*section);
  RemoveGeneratedObjects(page, section);
  section->SetFocus(false);
  // The common frame is updated only after the marks of both sections are final.
  UpdateSelectionRect(page);
  RepaintSection(*section);
  return true;
}
