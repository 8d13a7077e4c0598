#pragma once

// The editor of page text. It works on whole blocks, as the merge has found them, never on single text
// objects.
//
// A block is idle until it is selected. Then a section takes the block's objects off the page and holds its
// text as words, and this editor draws it. When the block is left, a text that was changed goes to the page
// as new objects; the section stays, so that its changes can be undone. An unchanged block gets its own
// objects back, to their places.
//
//   block      section   kWrittenBack   who draws it
//   idle       none      clear          the page
//   live       present   clear          this editor
//   at rest    present   set            the page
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

  // Without a manager it has no handles.
  CJXQPDF_TextEditor(CPDFDoc_Environment& environment, CJXQPDF_EditManager* manager);
  ~CJXQPDF_TextEditor() override;

  // ---- Blocks ----
  virtual std::shared_ptr<CJXQPDF_TextEditHandle> NewTextHandle(CPDFSDK_ViewPage* page);
  // The handle of a block that the merge has found; the editor of scanned text makes it for symbolic fonts.
  // Adds it to the registry if asked to.
  std::shared_ptr<CJXQPDF_TextEditHandle> ChooseTextEditor(CPDFSDK_ViewPage& page, TextBoxBlock block,
                                                           bool add_to_registry);
  void AddTextHandles(CPDFSDK_ViewPage& page, std::vector<TextBoxBlock> blocks) override;
  // A copy of the selected text, or of all of it, that is on no page yet.
  HandlePtr CreateEditHandle(Handle* handle) override;
  // Empty, and not in the registry.
  HandlePtr CreateTextBlockAt(CPDFSDK_ViewPage& page, CJXQ_PointF point) override;
  CPDFSDK_ViewPage* GetHandlePage(Handle*) const override { return nullptr; }
  static CJXQPDF_TextEditHandle* AsTextHandle(Handle* handle);
  // Words and text, of the selection if there is one.
  bool GetText(Handle* handle, std::vector<CJXQPVT_Word>& words, std::u16string& text);
  enum class MergeResult { Merged = 512, SideBySide = 514, TurnedDifferently = 515, TooFew = 516 };
  // Joins blocks of one page, from top to bottom unless their order is to be kept. They count as deleted
  // afterwards.
  MergeResult MergeTextBlocks(std::vector<HandlePtr> handles, bool keep_order, HandlePtr& merged);
  // Among the objects of a table cell the text comes after the others.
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
  // The page view closes. What was typed stays on the page.
  bool CommitHandle(Handle* handle) override { return ApplyEdits(handle); }
  bool SetEditing(Handle* handle, bool on) override;
  bool SetCaretVisible(Handle* handle, bool on) override;
  bool CanEdit(Handle* handle) const override;
  bool IsInTableCell(Handle* handle) const override;

  // ---- Commands ----
  bool QueryProperties(Handle* handle, editors::EditProperties& properties) override;
  bool ExecuteCommand(Handle* handle, const editors::EditCommand& command, CPDFSDK_ViewPage* page) override;
  // The whole block, or else what the Delete key deletes in it.
  bool DeleteObject(Handle* handle, bool whole_block = false) override;
  bool Delete(Handle* handle, bool mark, bool record, size_t* index = nullptr) override;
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
  // At the caret: these words, or else what the clipboard holds.
  bool Paste(Handle* handle, std::vector<CJXQPVT_Word> words, bool plain_only);
  // Rich text in its own style, or else plain text as it is typed usually. Null if there is nothing that
  // could be shown.
  HandlePtr PasteAsNewBlock(CPDFSDK_ViewPage& page, CJXQ_PointF point, const editors::RichText& rich,
                            std::u16string_view plain);
  // A block that lies on no page yet goes to the top of its own, which is one step to be undone.
  bool AddNewBlock(const HandlePtr& handle);
  std::u16string GetCopyHtml(Handle* handle) override;

  // ---- The pointer inside a block ----
  bool OnPointerDownInObject(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;
  bool OnPointerDragInObject(Handle* handle, CJXQ_PointF point, pdf::EventFlags flags, bool moving,
                             bool pressed) override;
  bool OnDoubleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;
  bool OnTripleClick(Handle* handle, pdf::EventFlags flags, CJXQ_PointF point) override;

  // ---- Geometry; text_block_geometry.cpp. Blocks are set anew in their boxes, not scaled. ----
  CJXQ_PointF MapPointToObject(Handle* handle, CJXQ_PointF point) const override;
  bool HitTestObject(Handle* handle, CJXQ_PointF point) override;
  struct TurnedRect {
    CJXQ_FloatRect rect;  // turned back about its own centre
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
  bool Move(Handle* handle, const CJXQ_FloatRect& target, bool bind_to_table, bool record) override;
  bool Resize(Handle* handle, const CJXQ_FloatRect& from, const CJXQ_FloatRect& to, bool bind_to_table,
              bool record) override;
  bool Rotate(Handle* handle, float degrees, const CJXQ_FloatRect& centre, const CJXQ_FloatRect& text_rect,
              bool bind_to_table, bool record) override;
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

 protected:
  using IJXQPDF_EditorBase::RecordUndo;
  virtual void OnSectionChanged(Section& section);
  virtual editors::Kind GetKind() const { return editors::Kind::Text; }

  CPWL_FontMap& fonts() const { return fonts_; }
  CJXQPDF_SectionTextConverter& converter() const { return *converter_; }

  // The handle, if it is a valid text handle with a section.
  static CJXQPDF_TextEditHandle* WithSection(Handle* handle);
  // The section's present text becomes the objects that stand for the block. They are not shown yet.
  bool MakeObjects(CJXQPDF_TextEditHandle& handle);
  void ShowObjects(CJXQPDF_TextEditHandle& handle);

 private:
  // Turned as the handle is, about the centre of its page.
  static CJXQ_Matrix TurnOf(const Handle& handle, float more = 0);
  void DragTurn(Handle& handle, const CJXQ_FloatRect& pivot, bool free, std::optional<CJXQ_PointF> pointer);
  void FinishChange(CJXQPDF_TextEditHandle& handle, const CJXQ_FloatRect& area, float angle,
                    std::unique_ptr<IJXQPDF_EditUndoRedo> item, editors::Kind kind, bool bind_to_table,
                    bool record);
  uint32_t SelectionColour() const;

  CPWL_FontMap& fonts_;
  const std::unique_ptr<CJXQPDF_SectionTextConverter> converter_;
  // Blocks at rest whose text is as it was first: their own objects, which lie on the page. They are only
  // compared with those that the page has.
  std::map<editors::SectionId, std::vector<CJXQPDF_PageObject*>> returned_;
};
