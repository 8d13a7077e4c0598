#pragma once

// The editor of recognised text in scans, whose fonts are symbolic. A block may have a picture behind it,
// which is deleted and restored with it. Characters that were typed in another font get the font of the
// block, or one that the application makes to look like it.

#include <map>

#include "editors/text/text_editor.h"
#include "pdf/interaction/font_request.h"

class CJXQPDF_ScannedTextEditor final : public CJXQPDF_TextEditor {
 public:
  using CJXQPDF_TextEditor::CJXQPDF_TextEditor;

  std::shared_ptr<CJXQPDF_TextEditHandle> NewTextHandle(CPDFSDK_ViewPage* page) override;
  bool ApplyEdits(Handle* handle) override;
  bool ReleaseObjectResources(Handle* handle) override;
  bool ReleaseHandleEdits(Handle* handle) override;
  bool SelectHandle(Handle* handle, bool notify) override;
  // With `flag` the fonts of typed characters are not replaced.
  bool DeselectHandle(Handle* handle, bool flag) override;
  bool RecordTextUndo(Handle& handle, CPDFSDK_ViewPage* page, std::unique_ptr<IJXQPDF_EditUndoRedo> item,
                      editors::Kind kind) override;
  float GetLineSpacingFactor() const override { return 2; }

  bool RepairFallbackFonts(Handle* handle);

 protected:
  editors::Kind GetKind() const override { return editors::Kind::ScannedText; }

 private:
  // The key is the index of the word.
  using Characters = std::map<int, CJXQPVT_Word>;

  static CJXQPDF_ScannedTextEditHandle* AsScanned(Handle* handle);
  static void RemoveBackgroundImage(CJXQPDF_ScannedTextEditHandle& handle);
  static void PutBackgroundBack(CJXQPDF_ScannedTextEditHandle& handle);
  void DestroyBackground(CJXQPDF_ScannedTextEditHandle& handle);
  // Renders up to five characters in their font.
  static pdf::GlyphSamples RenderSampleGlyphs(const CJXQPDF_Font& font,
                                              const std::vector<CJXQPVT_Word>& words);
  void SetInSuppliedFont(CJXQPDF_TextEditHandle& handle, const CJXQPDF_Font& former,
                         const std::vector<CJXQPVT_Word>& samples, const Characters& missing,
                         std::map<int, CJXQPVT_WordProps>& changes);
};
