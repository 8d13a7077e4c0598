#pragma once

// Copying and pasting whole sections, as the keyboard and the menus ask for it. This one holds nothing.

#include <string_view>

#include "base/geometry.h"
#include "editors/section/fwd.h"
#include "pdf/sdk/fwd.h"

class SectionClipboard {
 public:
  // What was copied last.
  enum class CopyKind { None = 0, Note = 2, Typewriter = 3, Callout = 4, PageText = 5 };

  virtual ~SectionClipboard() = default;

  virtual bool IsEmpty() const { return true; }
  // Whether this is the text that was copied here.
  virtual bool ClipboardMatchesText(std::u16string_view /*text*/) const { return false; }
  // The marked sections, the one whose box is selected, or the selected text.
  virtual bool CopySections(CPDFSDK_ViewPage&) { return false; }
  virtual bool CutSections(CPDFSDK_ViewPage&) { return false; }
  virtual bool PasteSectionsAt(CPDFSDK_ViewPage&, CJXQ_PointF) { return false; }
  virtual bool PasteSectionsIntoFocus(CPDFSDK_ViewPage&, CJXQPDF_PageSectionEdit&) { return false; }
  virtual bool PasteTextAsSection(CPDFSDK_ViewPage&, CJXQ_PointF, std::u16string_view /*text*/) {
    return false;
  }
  virtual bool PasteAnnotXml(CPDFSDK_ViewPage&, CJXQ_PointF, std::string_view /*xml*/) { return false; }

  CopyKind last_copy_kind = CopyKind::None;
};
