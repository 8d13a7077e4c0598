#pragma once

// Puts the text of elements one behind the other, with the blanks and the line ends that HTML has between
// them.

#include <string_view>
#include <vector>

#include "editors/html_paste/style_sheet.h"

namespace editors {

class TextFlow {
 public:
  explicit TextFlow(std::vector<HtmlRun>& runs) : runs_(runs) {}

  // A paragraph, or another thing that has its lines for itself, begins or ends here.
  void EndLine();
  void BreakLine();  // also if nothing stands on the line
  void Text(const ElementStyle& style, std::string_view utf8);
  void Blank(const ElementStyle& style);  // unless there is one, or the line is empty
  // Something else than text stands here.
  void Object() { line_is_open_ = true; }
  // Each paragraph begins with that many blanks.
  void SetIndent(int blanks) { indent_ = blanks; }
  // The next text begins with it.
  void SetMarker(std::u16string_view marker) { marker_ = marker; }

 private:
  bool HasBlank() const { return blank_ || blank_of_last_run_; }
  void DropBlank();
  void Put(const HtmlRun& style, std::string_view utf8);
  void TextWithBlanks(const ElementStyle& style, std::string_view utf8);

  std::vector<HtmlRun>& runs_;
  size_t breaks_ = 0;  // to come before the next text
  bool line_is_open_ = false;
  bool paragraph_begins_ = true;
  int indent_ = 0;
  std::u16string marker_;
  // A blank shows if more text follows on its line. Behind words it is theirs.
  bool blank_of_last_run_ = false;
  std::optional<HtmlRun> blank_;
};

}  // namespace editors
