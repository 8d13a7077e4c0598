#pragma once

#include "base/geometry.h"
#include "layout/basics/edition.h"
#include "layout/framework/fwd.h"

namespace layout {

struct ModelModules;
struct PublisherNotice;

// Which outside source is asked first for the text of a character code.
enum class GlyphTextSource : int { kNone = 0, kGlyphOcr = 1, kUnicodeProvider = 2 };

// How much the lite edition does. Numbers that are not here count as kPage where a job chooses its steps.
enum class LiteMode : int {
  kPage = 0,
  kArtifacts = 1,    // ends after the watermarks
  kSections = 2,     // ends when the page is cut into sections
  kSectionsToo = 3,  // a second number for the same, which callers may send
  kTextOnly = 4,     // for the text of a page: no tables and no annotations, but also text that is faint or
                     // invisible, as over a scan
};

// How a caller configures one page job. Unless it changes something, the full edition reads the page by
// itself, without what is known of other pages.
struct CJXQDFLR_RecognizeOptions {
  // Bits of `line_ocr`.
  static constexpr int kLineOcrOff = 0x01;
  static constexpr int kLineOcrUnlessCrowded = 0x04;  // a page of many images or paths sets one of the next
  static constexpr int kLineOcrOffForPaths = 0x10;
  static constexpr int kLineOcrOffForImages = 0x20;

  void SetDefaults() { *this = {}; }

  Edition version = Edition::Full;  // any other number is refused
  LiteMode lite_mode = LiteMode::kPage;

  // What needs a model: 0 turns it off. All are without effect unless there are `models`.
  GlyphTextSource glyph_text = GlyphTextSource::kUnicodeProvider;
  int line_ocr = kLineOcrUnlessCrowded;
  int language_model = 2;
  int detection_model = 2;
  int heading_model = 2;
  bool restore_charts = false;
  bool record_headings = false;

  bool continue_tables = true;      // from page to page
  bool read_continued_rows = true;  // to tell whether a row is broken by the page, and heads by their meaning
  bool partial_store_read = false;  // of the links and the outline in `memory`
  // Leaves out slides, titles and the like, and has the document's links read again for each page.
  bool reduced_analysis = false;
  bool find_form_fields = false;
  bool find_borders_in_bitmaps = true;
  // Cuts a line that stands alone at its wide gaps, as if its words were columns, and the texts of a flow
  // chart from each other. For the full edition.
  bool cut_single_lines = false;

  CJXQ_FloatRect clip;  // only what lies in it is read. None, if it has no area.

  // These are borrowed for the length of the job; each may be null.
  IJXQPDF_OCContext* optional_content = nullptr;
  DocumentMemory* memory = nullptr;
  RecognitionObserver* observer = nullptr;
  const ModelModules* models = nullptr;
  const PublisherNotice* publisher_notice = nullptr;  // by which watermarks of a journal are known
};

}  // namespace layout
