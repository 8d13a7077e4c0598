#pragma once

// The editor of page text. It edits whole blocks, which text recognition has found, not single text objects.
//
// When a block is selected, a section takes its objects off the page and keeps its text as words, which this
// editor draws. When the block loses the focus, changed text is written to the page as new objects; an
// unchanged block gets its own objects back. The section stays, so that its changes can be undone.
//
//   block      section   kWrittenBack   who draws it
//   idle       none      clear          the page: its own objects
//   live       present   clear          this editor
//   at rest    present   set            the page: new objects, or its own (`returned_`) if all was undone
//   deleted    present   clear          nobody

#include <map>
#include <memory>
#include <vector>

#include "editors/manager/editor_base.h"
#include "editors/section/section_edit.h"

class CPWL_FontMap;
namespace editors {
struct RichText;
}
class CJXQPDF_SectionTextConverter;

class CJXQPDF_TextEditor : public IJXQPDF_EditorBase, public IJXQPDF_SectionEditObserver {
 public:
  using Section = CJXQPDF_PageSectionEdit;

  // `manager` may be null. There are no handles then.
  CJXQPDF_TextEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager);
  ~CJXQPDF_TextEditor() override;

  // ---- Blocks ----
  virtual std::shared_ptr<CJXQPDF_TextEditHandle> NewTextHandle(CPDFSDK_ViewPage* page);
  // Makes the handle of a recognised block, and adds it to the registry if asked to. Text in symbolic fonts
  // gets a handle of scanned text.
  std::shared_ptr<CJXQPDF_TextEditHandle> ChooseTextEditor(CPDFSDK_ViewPage& page, TextBoxBlock block,
                                                           bool add_to_registry);
  void AddTextHandles(CPDFSDK_ViewPage& page, std::vector<TextBoxBlock> blocks) override;
  // Returns a copy of the selected text, or of all of it, which lies on no page yet.
  HandlePtr CreateEditHandle(Handle* handle) override;
  // Returns an empty block, which is not in the registry.
  HandlePtr CreateTextBlockAt(CPDFSDK_ViewPage& page, CJXQ_PointF point) override;
  static CJXQPDF_TextEditHandle* AsTextHandle(Handle* handle);
  // Returns the selected words and characters, or all if none are selected.
  bool GetText(Handle* handle, std::vector<CJXQPVT_Word>& words, std::u16string& text);
  enum class MergeResult { Merged = 512, SideBySide = 514, TurnedDifferently = 515, TooFew = 516 };
  // Joins blocks of one page, from top to bottom unless `keep_order` is set. The blocks are marked as
  // deleted.
  MergeResult MergeTextBlocks(std::vector<HandlePtr> handles, bool keep_order, HandlePtr& merged);
  // The text of a table cell is placed above the other objects of the cell.
  std::optional<size_t> GetTableInsertIndex(const Handle& handle) const;

  // ---- Showing ----
  void DrawSelectionFrame(CPDFSDK_ViewPage* page, float scale, const CJXQ_FloatRect& rect,
                          float rotation) override;
  bool Draw(Handle* handle, CPDFSDK_ViewPage* page, const editors::Painting* painting, float scale) override;
  bool DrawHandle(CPDFSDK_ViewPage* page, Handle* handle) override;
  void AddSelectionFrames(Handle& handle, std::vector<pdf::EditFrameRecord>& frames) override;

  // ---- The life of an edit ----
  bool SelectHandle(Handle* handle, bool notify) override;
  bool BeginTrack(Handle* handle) override;
  bool DeselectHandle(Handle* handle, bool flag) override;
  bool ApplyEdits(Handle* handle) override;
  bool ReleaseHandleEdits(Handle* handle) override;
  // This is called when the page is closed. It writes what was typed.
  bool CommitHandle(Handle* handle) override { return ApplyEdits(handle); }
  bool SetEditing(Handle* handle, bool on) override;
  bool SetCaretVisible(Handle* handle, bool on) override;
  bool CanEdit(Handle* handle) const override;
  bool IsInTableCell(Handle* handle) const override;

  // ---- Commands ----
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  // Deletes the whole block, or else what the Delete key deletes in it.
  bool DeleteObject(Handle* handle, bool whole_block = false) override;
  bool Delete(Handle* handle, bool mark, Undoable undoable, size_t* index = nullptr) override;
  bool RestoreObject(Handle* handle, size_t index, bool keep_layer) override;

  // ---- Keys and typing ----
  bool OnHomeKey(Handle* handle, pdf::EventFlags flags) override;
  bool OnEndKey(Handle* handle, pdf::EventFlags flags) override;
  bool OnArrowKey(Handle* handle, int key, pdf::EventFlags flags) override;
  bool OnBackDelete(Handle* handle) override;
  bool SelectAll(Handle* handle) override;
  bool InsertText(Handle* handle, std::u16string_view text) override;
  bool InsertTextWithFont(Handle* handle, std::u16string_view font, std::u16string_view text) override;
  bool SetCompositionText(Handle* handle, std::u16string_view text, int cursor) override;

  // ---- Pasting and copying; text_paste.cpp ----
  // Pastes at the caret: these words, or else the content of the clipboard.
  bool Paste(Handle* handle, std::vector<CJXQPVT_Word> words, bool plain_only);
  // Makes a block of rich text, or else of plain text in the usual style of the document. Returns null if
  // there is no visible text.
  HandlePtr PasteAsNewBlock(CPDFSDK_ViewPage& page, CJXQ_PointF point, const editors::RichText& rich,
                            std::u16string_view plain);
  // Adds a block to the top of its page as one undo step.
  bool AddNewBlock(const HandlePtr& handle);
  std::u16string GetCopyHtml(Handle* handle) override;

  // ---- The pointer inside a block ----
  bool OnPointerDownInObject(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;
  bool OnPointerDragInObject(Handle* handle, CJXQ_PointF point, pdf::EventFlags flags, bool moving,
                             bool pressed) override;
  bool OnDoubleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;
  bool OnTripleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;

  // ---- Geometry; text_block_geometry.cpp. A resized block is typeset anew, not scaled. ----
  CJXQ_PointF MapPointToObject(Handle* handle, CJXQ_PointF point) const override;
  bool HitTestObject(Handle* handle, CJXQ_PointF point) override;
  float HitLine(Handle* handle, CJXQ_PointF point) override;
  bool HitRotateGrip(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point) override;
  struct TurnedRect {
    CJXQ_FloatRect rect;  // after it was turned back about its centre
    float angle;
  };
  std::optional<TurnedRect> GetUnrotatedRect(Handle* handle) const;
  bool TrackMove(CPDFSDK_ViewPage* page, Handle* handle, CJXQ_PointF point, editors::Phase phase,
                 bool snaps) override;
  bool TrackResize(Handle* handle, CJXQ_PointF point, int grip, editors::Phase phase,
                   bool keep_ratio) override;
  bool TrackRotate(Handle* handle, CJXQ_PointF point, const CJXQ_FloatRect& rect, editors::Phase phase,
                   bool free) override;
  bool TrackRotateAngle(Handle* handle, float angle, const CJXQ_FloatRect& rect, editors::Phase phase,
                        bool free) override;
  bool Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, Undoable undoable) override;
  bool Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to, bool bind_to_table,
              Undoable undoable) override;
  bool Rotate(Handle* handle, float degrees, const CJXQ_FloatRect& centre, const CJXQ_FloatRect& text_rect,
              bool bind_to_table, Undoable undoable) override;
  HandlePtr MoveToPage(Handle* handle, const CJXQ_FloatRect& target, CPDFSDK_ViewPage* page) override;
  bool ChangeLayer(Handle* handle, editors::LayerMove move) override;

  // ---- Undo ----
  virtual bool RecordTextUndo(Handle& handle, CPDFSDK_ViewPage* page,
                              std::unique_ptr<IJXQPDF_EditUndoRedo> item, editors::Kind kind);
  virtual float GetLineSpacingFactor() const { return 0; }

  // ---- What sections report ----
  void RecordUndo(Section& section) override { OnSectionChanged(section); }
  void CountEdit(editors::EditCount kind, int amount) override;
  CJXQ_FloatRect GetBoundsRect(const Section& section) override;
  editors::TextsAround GetTextsAround(const Section& section) override;
  bool BelongsToOther(const Section& section, const CJXQPDF_Annot& annot) override;
  // The same for a text or table that is being edited.
  editors::TextsAround GetTextsAround(CPDFSDK_ViewPage& page, const Handle* edited);

 protected:
  using IJXQPDF_EditorBase::RecordUndo;
  virtual void OnSectionChanged(Section& section);
  virtual editors::Kind GetKind() const { return editors::Kind::Text; }

  CPWL_FontMap& fonts() const { return fonts_; }
  CJXQPDF_SectionTextConverter& converter() const { return *converter_; }

  // Returns the handle if it is a valid one of a text that has a section, else null.
  static CJXQPDF_TextEditHandle* WithSection(Handle* handle);
  // Makes text objects from the present words of the section. ShowObjects adds them to the page.
  bool MakeObjects(CJXQPDF_TextEditHandle& handle);
  void ShowObjects(CJXQPDF_TextEditHandle& handle);

 private:
  // The text of such a cell can be copied, but not edited.
  bool IsInTurnedTable(Handle* handle) const;
  bool SelectToRead(Handle* handle);
  bool OpenSection(Handle* handle, bool notify);
  void SurveyPageFonts(CPDFSDK_ViewPage& page);  // if the application wants to
  // Returns the rotation of the handle, by `more` degrees more, about the centre of its page.
  static CJXQ_Matrix TurnOf(const Handle& handle, float more = 0);
  void DragTurn(Handle& handle, const CJXQ_FloatRect& pivot, bool free, std::optional<CJXQ_PointF> pointer);
  void FinishChange(CJXQPDF_TextEditHandle& handle, const CJXQ_FloatRect& area, float angle,
                    std::unique_ptr<IJXQPDF_EditUndoRedo> item, editors::Kind kind, bool bind_to_table,
                    Undoable undoable);
  uint32_t SelectionColor() const;

  CPWL_FontMap& fonts_;
  const std::unique_ptr<CJXQPDF_SectionTextConverter> converter_;
  // The objects of unchanged blocks, which have returned to the page. The pointers may be dangling: they are
  // only compared with the objects of the page.
  std::map<editors::SectionId, std::vector<CJXQPDF_PageObject*>> returned_;
};
