// A section for a block of a page, with lines that end where those of the page do.

#include "editors/section/from_page/set_lines.h"
#include "editors/section/text_converter.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Converter = CJXQPDF_SectionTextConverter;
using editors::SectionContent;

namespace {

// For each paragraph, how many words have been read at the end of each line.
std::vector<std::vector<int>> LineEndsOf(CJXQ_Edit& edit) {
  // One list per paragraph, empty if no line is found for it. The counts run on from the
  // paragraph's start rather than from the line's, so lines of five and four words give 5 and 9.
  std::vector<std::vector<int>> paragraphs(edit.GetSectionCount());
  CJXQPDF_VariableText_Iterator it = edit.GetVariableText().GetIterator();
  do {
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    // The index of the line's last word, plus one, is the count so far: index 4 gives 5.
    if (line) paragraphs[line->line_place.section].push_back(line->line_end.word + 1);
  } while (it.NextLine());
  return paragraphs;
}

// Makes paragraphs end where words would come to another line than they stand on. False if all is well.
bool EndParagraphsAtWrongLines(const std::vector<std::vector<int>>& present, bool all_lines,
                               SectionContent& content) {
  std::vector<CJXQPVT_Word> words;
  std::vector<CJXQPVT_SecProps> paragraphs;
  // Both indexes follow the content as it came in. A paragraph added below does not advance them,
  // so they still match the layout in present.
  size_t paragraph = 0, line = 0;
  int read = 0;
  bool was_mended = false, changed = false;
  for (size_t i = 0; i < content.words.size(); ++i) {
    const bool ends_line = pdf::IsBreakAt(content.words, i, pdf::kLineEnd);
    if (!ends_line && !pdf::IsBreakAt(content.words, i, pdf::kParagraphEnd)) {
      words.push_back(content.words[i]);
      ++read;
      continue;
    }
    // A break takes up two words, which are copied together and left out of the read count.
    words.push_back(content.words[i]);
    words.push_back(content.words[++i]);
    if (!ends_line) {
      paragraphs.push_back(content.paragraphs[paragraph++]);
      line = 0;
      read = 0;
      was_mended = false;
      continue;
    }
    const std::vector<int>* const ends = paragraph < present.size() ? &present[paragraph] : nullptr;
    // The last line of a paragraph needs no new end. This also passes over a line that an earlier
    // call mended, as its line break is now followed by a paragraph end.
    const bool is_last =
        i + 1 == content.words.size() || pdf::IsBreakAt(content.words, i + 1, pdf::kParagraphEnd);
    const bool differs = ends && (line >= ends->size() || (*ends)[line] != read);
    // With present ends of 5 and 9 and content ends of 5 and 8, the second line differs and the
    // paragraph ends after word 8. That moves the words after it, so later lines of this paragraph
    // can't be compared until the text is laid out again, unless all_lines ends them all now.
    if (!is_last && (was_mended ? all_lines : differs)) {
      editors::AppendBreakLike(words, pdf::kParagraphEnd);
      // The new paragraph gets a copy of the same properties, which keeps one entry for each
      // paragraph.
      paragraphs.push_back(content.paragraphs[paragraph]);
      was_mended = changed = true;
    }
    ++line;
  }
  while (paragraph < content.paragraphs.size()) paragraphs.push_back(content.paragraphs[paragraph++]);
  if (changed) {
    content.words = std::move(words);
    content.paragraphs = std::move(paragraphs);
  }
  return changed;
}

}  // namespace

std::unique_ptr<CJXQPDF_PageSectionEdit> Converter::CreateSectionEdit(CPDFSDK_ViewPage& page,
                                                                      const CJXQ_FloatRect& rect) {
  auto section = std::make_unique<Section>(page, rect);
  if (!section->Init(page.GetSDKDocument().GetTextStyleFor().font_size, fonts_)) return nullptr;
  section->GetEdit().GetVariableText().SetKeepsLineHeights(true);
  return section;
}

std::unique_ptr<CJXQPDF_PageSectionEdit> Converter::CreateSectionEditForBlock(CPDFSDK_ViewPage& page,
                                                                              TextBoxBlock& block,
                                                                              const CJXQ_FloatRect& rect,
                                                                              bool consume) {
  auto section = CreateSectionEdit(page, rect);
  // On failure the section is destroyed here and the caller gets null.
  return section && FillSection(*section, block, consume) ? std::move(section) : nullptr;
}

bool Converter::FillSection(Section& section, TextBoxBlock& block, bool consume) {
  const bool has_text = !block.lines.empty() && !block.lines[0].objects.empty();
  // The first object sets angle and direction for the whole block; a block without text gets 0 and
  // horizontal.
  section.SetAngle(has_text ? block.lines[0].objects[0]->angle : 0);
  section.SetVertical(has_text && block.lines[0].objects[0]->vertical);

  SectionContent content;
  bool filled = BuildSectionContent(block, section, content) &&
                section.SetRichText(content.words, content.paragraphs, content.lines, content.direction);
  constexpr int kMaxAttempts = 6;
  // Each pass lays the text out anew and mends at most one line per paragraph, up to the sixth,
  // which ends all lines after a wrong one.
  for (int i = 1; filled && i <= kMaxAttempts; ++i) {
    const bool all_lines = i == kMaxAttempts;
    if (!EndParagraphsAtWrongLines(LineEndsOf(section.GetEdit()), all_lines, content)) break;
    filled = section.SetRichText(content.words, content.paragraphs, content.lines, content.direction);
  }
  if (!filled) {
    section.ReleaseReplacedObjects();
    return false;
  }
  section.GetEdit().GetVariableText().MarkLinesOfPage();
  glyphs_.SetOpened(section.GetWords(/*selected_only=*/false), section.GetAngle());
  // The exchange leaves the converter with empty glyphs for its next block.
  section.SetPageGlyphs(std::exchange(glyphs_, {}));
  if (consume) {
    block = {};
  } else {
    section.OpenFrom(block);
  }
  return true;
}
