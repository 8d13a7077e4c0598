#pragma once

// Text of a page becomes words of a section, and words become text of the page again.
//
//   CJXQPDF_SectionTextConverter converter(fonts);
//   editors::SectionContent content;
//   converter.BuildSectionContent(block, section, content);     // the text leaves the page
//   section.SetRichText(content.words, content.paragraphs, content.lines);
//   ...
//   converter.ConvertSectionToObjects(section, layout, objects);
//
// On the way in, words stand where they are seen, and each line ends with an LF and a CR, each paragraph also
// with a CR and an LF.

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "base/text/line_direction.h"
#include "editors/section/line_end_hyphens.h"
#include "editors/section/page_glyphs.h"
#include "editors/section/section_edit.h"
#include "editors/section/width_fractions.h"
#include "pdf/writing/type3_in_ems.h"

namespace editors {

struct SectionContent {
  std::vector<CJXQPVT_Word> words;
  std::vector<CJXQPVT_SecProps> paragraphs;
  std::vector<CJXQPVT_LineProps> lines;
  std::optional<CJXQPDF_Text_Layout::Paragraph> direction{};  // of text that a page has
};

// How the blocks of a page and those of notes differ.
enum class TextSource : uint8_t { Page, FreeText };

}  // namespace editors

class CJXQPDF_SectionTextConverter {
 public:
  using Section = CJXQPDF_PageSectionEdit;
  using Words = std::vector<CJXQPVT_Word>;
  using Objects = editors::ObjectLoan::Objects;

  explicit CJXQPDF_SectionTextConverter(CPWL_FontMap& fonts) : fonts_(fonts) {}

  // ---- From the page: from_page/ ----

  // Moves the text and its decorations from the page to the section, whose plate is set around them. False,
  // and nothing is changed, if the page has gone.
  bool BuildSectionContent(TextBoxBlock& block, Section& section, editors::SectionContent& content) {
    return BuildContent(block, section, editors::TextSource::Page, content);
  }
  // `text` tells which lines of a note go on in the next one. Where it says something else than the lines,
  // each of them is a paragraph.
  bool BuildFreeTextContent(TextBoxBlock& block, Section& section, std::u16string_view text,
                            editors::SectionContent& content) {
    return BuildContent(block, section, editors::TextSource::FreeText, content, text);
  }
  // Returns null without a page.
  std::unique_ptr<Section> CreateSectionEdit(CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect);
  // The section keeps the block's layout; with `consume` the block is emptied instead. Null, and the text is
  // back on the page, if the section cannot be filled.
  std::unique_ptr<Section> CreateSectionEditForBlock(CPDFSDK_ViewPage& page, TextBoxBlock& block,
                                                     const CJXQ_FloatRect& rect, bool consume);
  // The part of the above that comes after the making of the section.
  bool FillSection(Section& section, TextBoxBlock& block, bool consume);

  // Returns the words of a block, which stays as it is, for whoever wants to know how its text looks. Nothing
  // if the section's page has gone.
  std::optional<Words> BuildSectionWords(const TextBoxBlock& block, const Section& section);
  // The words of one text object; empty if it has no font.
  Words TextObjectToWords(const Section& section, const CJXQPVT_Word& previous, const TextObjAttr& attr,
                          const std::vector<MergePathRect>& decorations, editors::TextSource source);

  // ---- To the page: to_page/ ----

  // Makes page objects in drawing order. `layout` tells where the new objects stand, as if recognition had
  // found them. False if there are no words.
  bool ConvertSectionToObjects(Section& section, TextBoxBlock& layout, Objects& objects,
                               bool set_plate = false);
  bool WordsToPageObjects(Section& section, const Words& words, TextBoxBlock& layout, Objects& objects,
                          bool set_plate);
  // For ObjectLoan::SetStandIns: text that has not changed stays, in the last conversion, where the page has
  // drawn it, up to the first that has.
  editors::ObjectLoan::Places TakePlaces() { return std::exchange(places_, {}); }

 private:
  struct Line;
  class BlockReader;

  Line AssembleLineWords(const Section& section, const TextBoxLine& line, editors::TextSource source,
                         bool always_spaces);
  bool BuildContent(TextBoxBlock& block, Section& section, editors::TextSource source,
                    editors::SectionContent& content, std::u16string_view note_text = {});
  base::LetterCounts LettersOn(const CJXQPDF_Page& page);
  float SpaceWidth(const CJXQPVT_Word& word);
  CJXQPVT_Word SpaceBehind(const CJXQPVT_Word& last, float size);
  void AppendSpaceWord(Words& words, float size);
  // The blank that parts the line's last word from the next line's first, where their script has one.
  // `parts_scripts`: an ideograph and a Latin word meet there, which blanks part in this text.
  void JoinToNextLine(Words& words, CJXQPDF_Text_Layout::Paragraph direction, bool parts_scripts = false);
  void FillGaps(Words& words);
  bool NeedsSpaceBetween(const CJXQ_FloatRect& previous, const CJXQ_FloatRect& current,
                         const CJXQPVT_Word& last);
  pdf::ScriptKind ScriptKindAgainst(const Section& section, const CJXQPVT_Word& reference,
                                    const CJXQ_FloatRect& rect) const;
  pdf::ScriptKind FindScript(const Section& section, const CJXQPVT_Word& previous, const TextObjAttr& attr,
                             const CJXQPDF_Font& font, float font_size);
  void OrderLineWords(Words& words);
  const pdf::FontInEms& InEms(const pdf::FontPtr& font);

  CPWL_FontMap& fonts_;
  std::map<pdf::FontPtr, pdf::FontInEms> in_ems_;
  editors::WidthFractions fractions_;
  editors::LineEndHyphens hyphens_;
  // Of the page whose text was opened last. A few letters that have changed since do no harm.
  const CJXQPDF_Dictionary* counted_page_ = nullptr;
  base::LetterCounts page_letters_;
  editors::ObjectLoan::Places places_;
  editors::PageGlyphs glyphs_;  // of the text that is being opened
  CJXQPVT_Word last_word_;      // of regular size; raised and lowered text is told by it
};
