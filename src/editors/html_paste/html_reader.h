#pragma once

// Reads pasted HTML: as styled text, or as the texts, pictures and tables for a page. It takes anything. What
// is no HTML, or nests too deep, has no content; paste the plain text of the clipboard then.
//
//   CJXQPDF_HtmlPasteReader reader(clipboard.html);
//   for (const HtmlRun& run : reader.ReadRuns()) ...

#include <memory>
#include <string_view>
#include <vector>

#include "editors/html_paste/html_items.h"

class CJXQPDF_HtmlPasteReader {
 public:
  // The text may have the header that clipboards put in front of it.
  explicit CJXQPDF_HtmlPasteReader(std::u16string_view html);
  CJXQPDF_HtmlPasteReader(const CJXQPDF_HtmlPasteReader&) = delete;
  CJXQPDF_HtmlPasteReader& operator=(const CJXQPDF_HtmlPasteReader&) = delete;
  ~CJXQPDF_HtmlPasteReader();

  HtmlSourceKind GetSourceKind() const { return source_; }

  // Cells of tables end in a blank, their rows in a new line. Pictures are left out.
  std::vector<HtmlRun> ReadRuns() const;
  // Tables still have to be laid out: see LayoutTableGrid. One that has too many cells comes as text. The
  // page's width is that of shares such as "50%".
  std::vector<HtmlPasteItem> ReadItems(float page_width) const;

 private:
  struct Parsed;
  HtmlSourceKind source_ = HtmlSourceKind::Unknown;
  std::unique_ptr<Parsed> parsed_;  // null without a document
};

namespace editors {

// Tells which program wrote the HTML, by its head and by what stands in front of it.
HtmlSourceKind DetectHtmlSource(std::string_view html);

}  // namespace editors
