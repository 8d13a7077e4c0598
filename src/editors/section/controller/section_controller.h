#pragma once

// Drives the editing of text on the pages of one document. For every page view it keeps the text boxes that
// were recognised there and the sections that are open; one section has the focus, or several are marked. It
// takes the events of the mouse and the keyboard, and writes changed text back into the page.
//
// Points and rectangles are on the page, if not said otherwise. Events and commands return whether they were
// used; for a null page view they do nothing. Notes typed on the page have a controller of their own, which
// derives from this one.
//
//   section_controller.cpp    its making, settings and small questions
//   opening_sections.cpp      from a text box or an empty place to an open section
//   sections_on_page.cpp      on and off the page, closing, writing back
//   marked_sections.cpp       several sections at once
//   section_frames.cpp        frames, handles, focus
//   pointer_input.cpp         the mouse
//   section_drag.cpp          moving, resizing, turning
//   snap_guides.cpp           where moved sections stick
//   section_keys.cpp          the keyboard
//   section_commands.cpp      what keys and menus do
//   focused_text.cpp          caret and selection
//   section_undo.cpp          undo items

#include <array>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "editors/section/controller/drag_geometry.h"
#include "editors/section/controller/page_items.h"
#include "editors/section/controller/section_commands.h"
#include "editors/section/fwd.h"
#include "editors/section/section_edit.h"
#include "pdf/interaction/change.h"
#include "pdf/interaction/pointer_event.h"

struct CJXQPDF_RenderOptions;

namespace pdf {
struct EditGuideLine;  // pdf/interaction/edit_overlay.h
}

// What a section becomes on the page.
struct SectionObjectsItem {
  int tag = 0;          // see CJXQPDF_PageSectionEdit::GetObjectPosition
  CJXQ_FloatRect rect;  // on the page
  std::vector<std::unique_ptr<CJXQPDF_PageObject>> objects = {};
};

namespace editors {

// Which frames are drawn around text boxes and sections.
enum class SectionFrameMode : uint8_t { None = 0, All = 1, HoveredOnly = 2 };

// Places in the controller's table of colours.
enum class SectionColor : uint8_t {
  Frame = 0,
  ActiveFrame = 1,  // hovered or focused; handles too
  EmptyFrame = 2,
  DragOutline = 3,
  Selection = 4,
  SelectionOnDark = 5,
};
inline constexpr size_t kSectionColors = 13;

// CJXQPDF_PageSectionEdit::SetObjectPosition takes this: below all else on the page.
inline constexpr int kBottomPosition = -102400;

// Returns device pixels per unit of the page, as the view was drawn last; 1 before.
float ViewScale(const CPDFSDK_ViewPage& page);

}  // namespace editors

class CJXQPDF_PageSectionEditCtrl {
 public:
  using Page = CPDFSDK_ViewPage;
  using Section = CJXQPDF_PageSectionEdit;
  using Rect = CJXQ_FloatRect;
  using Point = CJXQ_PointF;
  using Flags = pdf::EventFlags;

  explicit CJXQPDF_PageSectionEditCtrl(CPDFDoc_Environment& environment);
  CJXQPDF_PageSectionEditCtrl(const CJXQPDF_PageSectionEditCtrl&) = delete;
  CJXQPDF_PageSectionEditCtrl& operator=(const CJXQPDF_PageSectionEditCtrl&) = delete;
  virtual ~CJXQPDF_PageSectionEditCtrl();

  // ======== For applications. Some of these have no caller here. ========

  // ---- Drawing and events ----
  virtual void OnDraw(Page* page, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device,
                      const CJXQPDF_RenderOptions& options);
  // To be called before anything else happens on a page: takes it from other editors. False if its text is to
  // be recognised then.
  bool OpenPage(Page& page);
  // Takes those that recognition has found on the page. None keeps the old ones.
  virtual void SetPageTextBoxes(Page* page, std::vector<TextBoxBlock> boxes);
  bool OnPointer(Page* page, const pdf::PointerEvent& event);
  virtual bool OnKeyDown(Page* page, int key, Flags flags, Point point);
  virtual bool OnChar(Page* page, char32_t character, Flags flags);
  // Types the text. With `composing` it is what an input method shows until it is done; the caret stands so
  // far from the text's start.
  virtual bool OnTextInput(Page* page, std::u16string_view text, bool composing, int caret);
  // What CommitPage does with the sections of a page.
  enum class CommitMode { CloseUnwritten = 0, Write = 1 };
  virtual bool CommitPage(Page* page, CommitMode mode);
  struct RotateStep {
    bool done = false;
    bool snapped = false;  // rests on a quarter turn
  };
  virtual RotateStep OnRotateStep(Page* page, float degrees, bool continues);
  virtual bool IsEditing();
  virtual bool SetTextStyle(const CJXQPDF_SectionTextFormat& format);

  // ---- The focused text. Without a focus: nothing, zero or empty. ----
  virtual std::u16string GetSelectedText();
  virtual bool GetTextFormat(CJXQPDF_SectionTextFormat& format);
  virtual bool HasModifiedSections(Page* page);
  virtual bool HasSections(Page* page);
  virtual bool SetFocusEdit(Page* page, Section* section);  // null takes the focus away
  virtual std::optional<Rect> GetCaretRect(Page* page);

  // ---- Leaving and writing back ----
  // Unless the sections are to be kept open, those of pages without changes become text boxes again.
  virtual bool ExitEditing(bool keep);
  virtual bool DropEmptyFocus();
  virtual bool ReleasePage(Page* page);  // the page view closes, and will write changed text
  virtual bool KillFocus();
  // See PageEditor. The page draws all sections then.
  std::shared_ptr<void> SuspendPage(Page& page);
  void ResumePage(Page& page, const std::shared_ptr<void>& suspended);
  // Writes the page's content as if its sections were closed. They stay open.
  virtual bool WriteSectionsToContent(Page* page);

  // ---- Settings ----
  virtual editors::SectionFrameMode GetFrameMode() const { return frame_mode_; }
  virtual void SetFrameMode(editors::SectionFrameMode mode) { frame_mode_ = mode; }
  virtual bool SetColor(size_t index, uint32_t argb);  // false beyond the table
  virtual std::recursive_mutex& GetLock() const;       // that of the environment

  // ---- Characters of the focused text, by their index ----
  virtual bool SetFocusRect(const Rect& rect);
  virtual int GetCharIndexAtPoint(Page* page, Point point);  // -1: none
  virtual std::u16string GetRangeText(Page* page, int start, int end);
  virtual Rect GetCharRect(Page* page, int index);
  virtual void SetSelection(Page* page, int start, int end);

  // ---- Which section? ----
  virtual bool CanEditAt(Page* page, Point point);
  virtual Section* FindSectionAt(Page* page, Point point, editors::Margin tolerance);
  virtual Rect GetSectionRect(Page* page, const Section* section);
  virtual bool ActivateSection(Page* page, Section* section);  // selects its box
  virtual bool CommitAnnotSection(Page* page, CPDFSDK_Annot* annot);
  virtual void LoadSectionIntent(Section*) {}
  virtual int GetEditState() { return 0; }
  virtual bool FocusAnnotSection(Page*, CPDFSDK_Annot*) { return false; }
  virtual bool IsFocusSingleLine();
  virtual editors::SelectionKind GetFocusSelectionKind(Page* page);

  // ---- A section's text as objects in the page's list, which the page then draws ----
  virtual bool RemoveGeneratedObjects(Page* page, Section* section);
  virtual bool PlaceGeneratedObjects(Page* page, Section* section);

  virtual int GetActiveEditorKind(Page* page);
  virtual void RepaintArea(Page* page, const Rect& rect, float degrees);
  virtual std::optional<std::u16string> GetFocusHtml(Page* page);
  virtual std::vector<Point> GetFocusCaretPoints(Page* page);

  // ---- The page's text boxes, and behind them its open sections, by index ----
  virtual int GetItemCount(Page* page);
  virtual Rect GetItemRect(Page* page, int index);
  virtual std::optional<Rect> GetFocusFrameRect();
  virtual int GetFocusParagraphCount();
  virtual int GetFocusWordCount();
  virtual CJXQ_Matrix GetItemMatrix(Page* page, int index);
  virtual CJXQ_Matrix GetFocusMatrix(Page* page);
  virtual bool HasItemAt(Page* page, Point point);
  struct WordSpan {
    int first = -1, last = -1;
  };
  virtual std::optional<WordSpan> GetWordAtPoint(Page* page, Point point);
  virtual std::optional<int> GetCaretIndex();
  virtual bool SetCaretIndex(int index);
  virtual float GetItemAngle(Page* page, int index);  // degrees
  virtual std::optional<WordSpan> GetSelection(Page* page);
  // One for each piece that stands together. `levels` receives 1 for those that run from right to left, else
  // 0.
  virtual std::vector<Rect> GetSelectionRects(std::vector<int>* levels = nullptr);
  virtual std::vector<Rect> GetTextRects();
  virtual std::vector<std::u16string> GetFontNames();

  // ---- Drags ----
  virtual bool IsMoving() const { return moving_; }
  virtual bool IsResizing() const { return drag_handle_ >= 0; }
  virtual int GetDragHandle() const { return drag_handle_; }
  virtual int HitTestHandles(Point point);  // 0 to 7; -1: none
  virtual bool IsOnFrameBorder(const Rect& rect, Point point);
  virtual Rect GetHandleRect(int index);

  // ---- Making sections ----
  virtual bool CreateAndFocusSectionAt(Page* page, Point point);
  virtual Section* GetFocusEdit() const { return focus_; }
  virtual void PurgeEmptySections() {}
  virtual void GetFreeTextProps(const Section*, CJXQPDF_FreeTextProps&) {}
  virtual void SetNewSectionProps(const CJXQPDF_FreeTextProps&, std::string_view /*intent*/) {}
  // The section takes over the layout of the box; with `consume` the box is emptied and the section gets
  // none. Null if it cannot be filled.
  virtual Section* CreateSectionFromBox(Page* page, TextBoxBlock& box, const Rect& rect, bool consume,
                                        bool refresh);
  virtual Section* HitTestSections(Page* page, Point point);
  virtual Section* CreateSection(Page* page, const Rect& rect, CPDFSDK_Annot* annot, bool fill);
  // The note behind a new section; null for text of the page.
  virtual CPDFSDK_Annot* CreateSectionAnnot(Page*, Point, const Rect&, bool /*is_pasted*/,
                                            bool /*is_plain*/) {
    return nullptr;
  }
  virtual void ComputeHandleRects(const Rect& rect);
  virtual bool IsOnRotateHandle(Point point);
  virtual Section* CreateSectionAtPoint(Page* page, Point point);  // an empty one
  virtual bool ShowContextMenu(Page* page, Point point);
  virtual bool ShowHostContextMenu(Page* page, Point point);
  virtual Rect GetNewSectionRect(Page* page, const CJXQ_Matrix& matrix, Point point, float height);
  // Sections without changes become text boxes again; the others stay open, and the page draws them.
  virtual bool ReleaseSections(Page* page);
  struct OpenedBox {
    Section* section = nullptr;
    bool refused = false;  // the host was told why
  };
  virtual OpenedBox CreateSectionFromTextBoxAt(Page* page, Point point);
  // Makes text boxes of the text of a stamp.
  void FindStampAt(Page& page, Point point);

  // ======== What its parts and its helpers share ========

  CPDFDoc_Environment& GetEnvironment() const { return environment_; }
  CPWL_FontMap& GetFontMap() const { return fonts_; }
  SectionClipboard& GetClipboard() const { return *clipboard_; }
  Page* GetCurrentPageView() const { return current_page_; }
  bool IsMultiSelect() const { return multi_select_; }
  void CountEdit(editors::EditCount kind, int amount) { edit_counts_[static_cast<size_t>(kind)] += amount; }

  // Opens sections, oldest first, deleted ones too.
  std::vector<Section*> GetSections(const Page* page) const;
  // Returns null once the section has been closed.
  Section* FindSection(editors::SectionId id) const;
  std::vector<TextBoxBlock>* GetTextBoxes(const Page* page);  // null: recognition has brought none

  // ---- Opening; opening_sections.cpp ----
  // Takes over a section that somebody else has made.
  bool AddSectionToPage(Page* page, std::unique_ptr<Section> section);
  // Gives it back; null if it is not open on the page.
  std::unique_ptr<Section> RemoveSectionEdit(Page* page, const Section* section);
  virtual bool ConvertPageTextBoxes(Page* page);  // opens them all

  // ---- The page; sections_on_page.cpp ----
  // Inserts objects where the item's tag says; for 0, on top.
  static void InsertSectionObjects(CJXQPDF_PageObjects& page, SectionObjectsItem& item);
  // Its content needs to be written. Only writing it clears that.
  static void SetPageEditFlag(CJXQPDF_Page& page, bool on);
  // The same by what its sections are now: a page whose changes are all undone is left alone.
  void UpdatePageEditFlag(Page* page);

  editors::TextsAround GetTextsAround(const Section& text);

  // ---- Several sections; marked_sections.cpp ----
  bool MarkAllOnPage(Page* page, bool on);
  void SetCurrentPageView(Page* page);
  bool SetMultiSelectMode(Page* page, bool on);
  bool UpdateSelectionRect(Page* page);
  std::vector<Section*> CollectMarkedSections(Page* page) const;
  // Makes one list of the marked sections, or of the focused line and those below, if the user selected all.
  // False, and nothing is done, if that would be a single text.
  bool MakeList(const CJXQPDF_SectionTextFormat& format);
  std::vector<Section*> OpenLinesBelow(Section& first);

  // ---- Guides; snap_guides.cpp ----
  // Whether one of the six lines of RectGuideLines meets an edge or middle of another box.
  bool IsGuideAligned(Page* page, const pdf::EditGuideLine& guide, int index);
  // Moves the rectangle of the focused section, and shows what it lines up with.
  void ReportSnapGuides(Page* page, float dx, float dy, Rect& rect);

 protected:
  // OnPointer leads to these.
  virtual bool OnMouseMove(Page* page, Flags flags, Point point);
  virtual bool OnButtonDown(Page* page, Flags flags, Point point, bool left_button);
  virtual bool OnLButtonUp(Page* page, Flags flags, Point point);
  virtual bool OnLButtonDblClk(Page* page, Flags flags, Point point);
  virtual bool OnRButtonUp(Page* page, Flags flags, Point point);
  // The page keeps what the section has become, and it is a text box again.
  void CloseSection(Page& page, std::unique_ptr<Section> section);
  void CloseSections(Page& page);
  bool FillTextObjects(Section& section);  // makes page objects from the present text

  using SectionList = std::vector<std::unique_ptr<Section>>;
  struct SuspendedTexts;
  SectionList* FindSections(const Page* page);
  std::vector<const Page*> PagesWithSections() const;

  // The document may forbid these to its reader; see ISO 32000-1, table 22. Looking and selecting is never
  // forbidden.
  virtual bool MayEdit() const;
  bool MayCopy() const;

  // ---- Frames and focus; section_frames.cpp ----
  std::vector<editors::PageItem> ItemsOf(const Page* page);  // text boxes, then sections
  std::optional<editors::PageItem> GetShownItem(Page* page, int index);
  float GrabScale() const;  // of the page that was pressed last
  bool HasMarkedSections(const Page* page) const;
  void RepaintSection(const Section& section);
  void RepaintMove(const Section& section, const Rect& before, const Rect& after);
  void ClearTextSelections(Page* page, const Section* spare, bool repaint);
  bool ToggleGroupMemberAt(Page* page, Point point);

  // ---- The mouse; pointer_input.cpp ----
  static Point UprightPoint(const Section& section, Point point);  // from the page
  void SetCursor(int number);
  void SetMoveCursor();
  void SetRotateCursor();
  void SetHandleCursor(int handle);
  std::optional<editors::PageItem> FindItemAt(Page* page, Point point, editors::Margin margin);
  std::optional<editors::PageItem> HitTestTextBox(Page* page, Point point);
  bool IsClick(const Page* page, Point release) const;  // a hand that trembles drags nothing
  // Upright. A hand that trembles between two lines stays in its own.
  Point SelectionEnd(const Section& section, Point point) const;
  // How far from a text a press may be, the nearest first: in it, beside it at its own height, on its frame.
  static std::array<editors::Margin, 3> ReachOfClicks(const Page& page);
  bool IsOnOtherText(Page* page, Point point, editors::Margin margin = {});  // than the focused one
  bool HitSelectionBorder(Page* page, Point point);
  bool SelectInFocus(Page* page, Flags flags, Point point, bool (Section::*select)(Point, Flags));
  // The press, if it is theirs to answer.
  std::optional<bool> PressFocus(Page* page, Flags flags, Point point, bool& released);
  void LeaveFocus(Page* page);  // for another text
  std::optional<bool> PressSelection(Page* page, Point point);
  void FocusPressedSection(Page* page, Section& section, Flags flags, Point upright);

  // ---- Drags; section_drag.cpp. Points are upright, of several sections on the page. ----
  bool BeginMove(Section* section, Point point);
  bool BeginHandleDrag(Section* section, Point point);
  bool BeginRotate(Section* section, Point point);
  void DragFocus(Page* page, Flags flags, Point point);
  void DragSelection(Page* page, Point point);
  bool MoveSectionBy(Section& section, Point by, bool by_key, bool repaint);
  bool ResizeSectionBy(Section& section, Point by, bool repaint);
  bool DragSectionTo(Section& section, const Rect& from, const Rect& to, bool repaint);
  bool MoveSelectionTo(Page* page, Point point);
  bool ResizeSelectionTo(Page* page, Point point);
  template <class MoveMember>
  bool DragMarked(Page* page, Point point, const Rect& candidate, MoveMember move);
  bool RotateSectionPreview(Section& section, Point point, bool keep_angle);
  bool IsBesideFocus(Point click) const;
  bool MeansOtherText(Page* page, Point click);  // although it has taken hold of the focus
  void EndDrag(Page* page, bool is_click);       // a click moves nothing
  bool FinishMove(Page* page);
  bool FinishResize(Page* page);
  bool FinishRotate(Page* page);
  enum class DragEnd { Move, Resize };
  bool RecordDrag(Page* page, DragEnd end);
  void SnapMovedRect(Page* page, Point by, Rect& rect);  // in the section's axes
  // Returns the frames of all text on the page that is not being moved.
  std::vector<Rect> FramesAroundFocus(const Page& page);
  // Shows which of the frame's guides meet other frames; none hides the guides.
  void ShowMetGuides(Page& page, const Rect& frame);
  void ReportDragOutline(Page* page);

  // ---- Keys and menus; section_keys.cpp, section_commands.cpp ----
  bool IsDragUnderWay() const;
  bool PressKeyOnBox(Page* page, int key, Flags flags);
  bool PressKeyInText(Page* page, int key, Flags flags);
  bool PressKeyOnGroup(Page* page, int key, std::optional<editors::SectionCommand> command);
  bool PressKeyOnPage(Page* page, int key, std::optional<editors::SectionCommand> command, Point point);
  CJXQPDF_SectionTextFormat StyleOfNewText(Page* page) const;
  bool RunCommand(Page* page, editors::SectionCommand command, editors::CommandTarget target, Point point);
  bool PasteClipboard(Page& page, editors::CommandTarget target, Point point, bool as_text);
  bool DeleteSelectedSections(Page* page);
  void NoteClipboardKind(Page* page);
  struct MenuOffer {
    editors::CommandTarget target;
    std::vector<editors::SectionCommand> commands;
    Point place;  // where it pastes
  };
  virtual std::optional<MenuOffer> OfferCommands(Page* page, Point point);
  Section* FocusOn(const Page* page) const;  // null if it is elsewhere

  CPDFDoc_Environment& environment_;
  CPWL_FontMap& fonts_;
  std::unique_ptr<CJXQPDF_SectionTextConverter> text_converter_;
  const std::unique_ptr<SectionClipboard> clipboard_;

  std::map<const Page*, std::vector<TextBoxBlock>> text_boxes_;  // recognised, not open
  std::map<const Page*, SectionList> sections_;
  Section* focus_ = nullptr;
  Page* current_page_ = nullptr;           // of the last press
  bool page_modified_ = false;             // until it is committed
  std::set<const Page*> untouched_pages_;  // whose content is as it was when the first section was opened
  std::array<int, 3> edit_counts_{};

  editors::SectionFrameMode frame_mode_ = editors::SectionFrameMode::All;
  std::array<uint32_t, editors::kSectionColors> colors_{0xFFB3B3B3, 0xFF366DCC, 0xFF808080,
                                                        0xFF808080, 0x4A404040, 0x4AFFFFFF};
  Rect hover_rect_;
  float hover_angle_ = 0;
  std::array<Rect, 8> handle_rects_{};  // counter-clockwise from the lower left corner

  // ---- Several sections ----
  bool multi_select_ = false;
  bool selection_pressed_ = false;
  bool all_wanted_ = false;  // by the command that selects all, not with the mouse
  Rect selection_rect_;

  // ---- The press and the drag that is under way ----
  Point down_point_{-1, -1}, last_point_{-1, -1};
  bool left_button_ = false;
  bool was_typing_ = false;  // into the text whose frame the press has taken hold of
  bool moving_ = false;
  int drag_handle_ = -1;
  bool rotating_ = false;
  float rotate_angle_ = 0, rotate_step_total_ = 0;
  bool rotate_snapped_ = false;
  Rect drag_rect_;
  Rect invalid_rect_;                       // around what was typed
  std::array<editors::SnapAxis, 2> snaps_;  // x, y
};

// Asks the host to repaint a rectangle that is turned about the page's centre, and what is drawn around it.
// An empty one stands for the page.
void RepaintPageArea(CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect, float degrees);

// The host applies the item when it gets it. False if nothing can be undone.
bool RecordSectionUndo(CPDFDoc_Environment& environment, std::unique_ptr<IJXQPDF_EditUndoRedo> item);
