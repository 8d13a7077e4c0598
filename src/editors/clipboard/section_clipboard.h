#pragma once

// Copying and pasting whole sections, and text out of them. It keeps what was copied last with all of its
// looks; the host's clipboard gets plain text, HTML, and for notes a format of our own. As long as the
// clipboard holds the text that was sent there, pasting takes the kept copies.

#include <string>
#include <string_view>
#include <vector>

#include "editors/section/controller/section_controller.h"
#include "editors/section/text_converter.h"
#include "pdf/sdk/text_styles.h"

// One copied section.
struct SectionClipRecord {
  enum class Kind { PageText = 0, Note = 2, Typewriter = 3, Callout = 4 };

  bool IsFreeText() const { return kind != Kind::PageText; }

  editors::SectionContent content = {};
  CJXQ_FloatRect rect = {};
  float angle = 0;               // degrees, about the middle of the page
  CJXQ_FloatRect page_box = {};  // all zero without a page
  int page_rotation = -1;        // quarter turns; -1 without a page
  Kind kind = Kind::PageText;
  CJXQPDF_FreeTextProps properties = {};  // of a note
  std::string intent = {};
};

class SectionClipboard {
 public:
  using Section = CJXQPDF_PageSectionEdit;
  using Page = CPDFSDK_ViewPage;
  // What was copied last.
  enum class CopyKind { None = 0, Note = 2, Typewriter = 3, Callout = 4, PageText = 5 };

  explicit SectionClipboard(CJXQPDF_PageSectionEditCtrl& controller) : controller_(controller) {}

  bool IsEmpty() const { return records_.empty(); }
  const std::vector<SectionClipRecord>& GetRecords() const { return records_; }
  void Clear() { records_.clear(); }
  // Returns whether this is the text that was copied here.
  bool ClipboardMatchesText(std::u16string_view text) const;

  // Copies the marked sections, the one whose box is selected, or the selected text. Nothing is cut that the
  // host's clipboard has not taken.
  bool CopySections(Page& page) { return Copy(page, /*cuts=*/false); }
  bool CutSections(Page& page) { return Copy(page, /*cuts=*/true); }

  // Pastes all sections as they stood to each other, the first one with its upper left corner at the point.
  // On a page that is shown in another way they are turned with it.
  bool PasteSectionsAt(Page& page, CJXQ_PointF point);
  bool PasteSectionsIntoFocus(Page& page, Section& focus);
  bool PasteTextAsSection(Page& page, CJXQ_PointF point, std::u16string_view text);
  bool PasteAnnotXml(Page& page, CJXQ_PointF point, std::string_view xml);

  CopyKind last_copy_kind = CopyKind::None;

 private:
  bool Copy(Page& page, bool cuts);
  SectionClipRecord RecordOf(Section& section, bool selected_only) const;
  // An empty one, with the note that it belongs to if the page makes notes of what is pasted.
  Section* MakeSection(Page& page, CJXQ_PointF point, const CJXQ_FloatRect& rect, float angle, bool is_plain);
  // The paste is undone in one step; the last section gets the focus if it is to have it.
  bool FinishPaste(Page& page, const std::vector<Section*>& pasted, bool takes_focus);

  CJXQPDF_PageSectionEditCtrl& controller_;
  std::vector<SectionClipRecord> records_;
  std::u16string sent_text_;
};
