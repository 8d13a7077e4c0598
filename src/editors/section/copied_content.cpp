/*
 * Copies the words of a section, or the selected ones, into content that can be set again
 * elsewhere. One pass over the words in page order opens a paragraph or a line whenever the place
 * of a word changes, and adds the line ends between them. The result has at least one line and one
 * paragraph even if no word was copied.
 */
#include "editors/section/copied_content.h"

#include "editors/section/section_edit.h"
#include "pdf/edit/text/text_breaks.h"

editors::SectionContent editors::CopyContent(CJXQPDF_PageSectionEdit& section, bool selected_only) {
  SectionContent content;
  const std::vector<CJXQPVT_Word> words = section.GetWords(selected_only, /*in_page_order=*/true);
  int paragraph = -1, line = -1;
  size_t ends = 0;  // of paragraphs
  const auto end_line = [&](const CJXQPVT_Word& look) {
    pdf::AppendBreak(content.words, pdf::kLineEnd, look);
  };
  for (const CJXQPVT_Word& word : words) {
    if (!pdf::IsHalfBreak(word)) {
      if (word.place.section != paragraph) {
        paragraph = word.place.section;
        line = -1;
        content.paragraphs.push_back({.alignment = section.GetAlignmentAt(word.place)});
      }
      if (word.place.line != line) {
        if (line >= 0) end_line(content.words.back());
        line = word.place.line;
        const auto of_paragraph = section.GetSectionLineProps(paragraph);
        const bool is_known = of_paragraph && static_cast<size_t>(line) < of_paragraph->size();
        content.lines.push_back(is_known ? (*of_paragraph)[static_cast<size_t>(line)] : CJXQPVT_LineProps{});
        content.lines.back().height = {};  // measured anew, since some of the letters may be missing
      }
    } else if (word.character == u'\r') {
      // With "a", two paragraph ends and "b", the first end finds one paragraph and none ended.
      // The second finds one of each, so the paragraph it ends is empty and gets its own entry.
      if (content.paragraphs.size() == ends++) {  // an empty one
        content.paragraphs.push_back({.alignment = section.GetAlignmentAt(word.place)});
        content.lines.emplace_back();
      }
      end_line(word);
    }
    content.words.push_back(word);
    content.words.back().props.laid_out = {};  // else their line would seem to have grown
  }
  if (line >= 0) end_line(content.words.back());
  // After a final paragraph end one more paragraph follows, which takes the look of the last.
  if (content.paragraphs.size() == ends && ends > 0) content.paragraphs.push_back(content.paragraphs.back());
  if (content.lines.empty()) content.lines.emplace_back();
  if (content.paragraphs.empty()) content.paragraphs.emplace_back();
  // The distance to a line that is not copied.
  const bool begins_inside = !words.empty() && (words[0].place.section > 0 || words[0].place.line > 0);
  if (begins_inside) content.lines.front().spacing = 0;
  return content;
}
