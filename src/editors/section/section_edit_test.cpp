/*
 * Types, formats, deletes and searches text in an editable section of a PDF page, then checks what
 * can be read back: the text, the font, size and place of its words, or the pixels it draws. The
 * tests start from a section in 10-point Helvetica on an otherwise empty page, and table-driven
 * ones build a new section per case so that no format or caret carries over. An edit acts at the
 * current caret or selection, so a test sets that by index before it types or deletes. Where
 * letters are missing from a font, a word's index in the shared font map tells which font supplied
 * it.
 */
#include "editors/section/section_edit.h"

#include <gtest/gtest.h>

#include "editors/section/text_format.h"
#include "graphics/device/render_device.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/thai_forms.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/writing/text_shaper.h"
#include "testing/form_session.h"
#include "testing/pdf_builder.h"
#include "testing/test_rendering.h"

namespace {

namespace bits = pdf::text_format;
using Format = CJXQPDF_SectionTextFormat;

std::string OnePage() {
  test::PdfBuilder pdf;
  pdf.AddPage("", "/MediaBox[0 0 400 600]");
  return pdf.Build();
}

// The base is built before the member, so the document is open when Open(0) supplies the page for
// the section. The section takes the same font map that tests reach through sdk(), which is why an
// index they get from it can go straight into SetWordFormat. The section's rectangle lies within
// the 400 by 600 page.
struct TypedSection : test::FormSession {
  TypedSection() : FormSession(OnePage()), section(Open(0), {50, 350, 300, 500}) {
    EXPECT_TRUE(section.Init(10, sdk().FormFillGetOrCreateFontMap()));
    // The mask names the fields that count; a field that is set without its bit would have no say.
    section.SetWordFormat(
        {.mask = bits::kFont | bits::kFontSize, .font_name = u"Helvetica", .font_size = 10});
  }
  // The mask that comes back is a result too: it lacks the bit of a property in which the selected
  // words differ.
  Format Selected() {
    Format format;
    EXPECT_TRUE(section.GetTextFormat(format));
    return format;
  }
  // The range ends before end: 6 to 11 in "black sheep" is "sheep". Since typing replaces a
  // selection, callers that type afterwards first set a caret.
  void Apply(int begin, int end, const Format& format) {
    section.GetEdit().SetSelByIndex(begin, end);
    EXPECT_TRUE(section.ApplyTextFormat(format, editors::Undoable::Yes));
  }
  std::u16string Text() { return std::u16string(std::u16string_view(section.GetEdit().GetText())); }

  CJXQPDF_PageSectionEdit section;
};

TEST(SectionEdit, CopiesWhatIsSelected) {
  struct Session : TypedSection {
    // Takes the place of the system clipboard, so the test neither needs one nor changes it. at()
    // throws if no HTML was offered beside the plain text, which fails the test as well.
    bool SetClipboardData(std::u16string_view text,
                          const std::map<std::string, std::string>& formats) override {
      copied = text;
      html = formats.at("HTML Format");
      return true;
    }
    std::u16string copied;
    std::string html;
  } session;
  ASSERT_TRUE(session.section.InsertText(u"for $20 each"));
  session.section.SelectNone();
  EXPECT_FALSE(session.section.CopyToClipboard());
  // Indices count from 0 and the end is left out: "for " fills 0 to 3, so 4 to 7 is "$20".
  session.section.GetEdit().SetSelByIndex(4, 7);
  EXPECT_TRUE(session.section.CopyToClipboard());
  EXPECT_EQ(session.copied, u"$20");
  EXPECT_NE(session.html.find("Helvetica"), std::string::npos);
}

TEST(SectionEdit, DeletesWhatIsSelectedAndNoMore) {
  // With a selection, both delete keys must do just what DeleteSelection does, and not take one
  // more character before or behind it.
  for (bool (CJXQPDF_PageSectionEdit::*const delete_selection)() :
       {&CJXQPDF_PageSectionEdit::OnDeleteKey, &CJXQPDF_PageSectionEdit::OnBackDeleteKey,
        &CJXQPDF_PageSectionEdit::DeleteSelection}) {
    TypedSection typed;
    ASSERT_TRUE(typed.section.InsertText(u"for $20 each"));
    typed.section.GetEdit().SetSelByIndex(4, 7);
    (typed.section.*delete_selection)();
    // The blanks at 3 and 7 both stay, and the caret is left between them, so that the next text
    // lands where the old one was.
    EXPECT_EQ(typed.Text(), u"for  each");
    ASSERT_TRUE(typed.section.InsertText(u"$25"));
    EXPECT_EQ(typed.Text(), u"for $25 each");
  }
}

TEST(SectionEdit, ReportsWhatSelectedWordsHaveInCommon) {
  const struct {
    const char* what;
    // Applied to "sheep" alone, while "black" keeps the format of the fixture; lost is the bit
    // that this must clear from the common mask.
    Format second_half;
    uint32_t lost;
  } cases[] = {
      {"sizes that look the same", {.mask = bits::kFontSize, .font_size = 10.05f}, 0},
      {"two sizes", {.mask = bits::kFontSize, .font_size = 11}, bits::kFontSize},
      {"two colours, both opaque", {.mask = bits::kColor, .color = 0xFF0000}, bits::kColor},
      {"half underlined", {.mask = bits::kUnderline, .underline = true}, bits::kUnderline},
      {"half bold", {.mask = bits::kBold, .bold = true}, bits::kBold},
  };
  // Only these bits are compared. Opacity is among them so that the case with two colours shows
  // that colour can be lost while the opacity stays common.
  constexpr uint32_t kLooked =
      bits::kFontSize | bits::kColor | bits::kOpacity | bits::kUnderline | bits::kBold;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    ASSERT_TRUE(typed.section.InsertText(u"black sheep"));
    typed.Apply(6, 11, c.second_half);
    typed.section.SelectAll();
    const Format format = typed.Selected();
    EXPECT_EQ(format.mask & kLooked, kLooked & ~c.lost);
    // Sizes 10 and 10.05 count as one, and the tolerance accepts either. With 10 and 11 there is
    // no common size, and the field holds 12, which neither half has.
    EXPECT_NEAR(format.font_size, format.mask & bits::kFontSize ? 10 : 12, 0.1);
  }
}

TEST(SectionEdit, ReplacesMatchAfterMatchInARectangle) {
  TypedSection typed;
  ASSERT_TRUE(typed.section.InsertText(u"one ox"));
  // Appending the section's own words without clearing doubles the text, and gives the search a
  // match in words that were not typed.
  const CJXQPDF_PageSectionEdit::Words more = typed.section.GetWords(/*selected_only=*/false);
  typed.section.AppendSectionText(more, {}, {}, /*clear_first=*/false, /*notify=*/true);
  EXPECT_EQ(typed.Text(), u"one oxone ox");
  CJXQPVT_WordPlace start = typed.section.GetEdit().GetVariableText().GetBeginWordPlace();
  // The first rectangle ends below the line of text, so nothing may be found there. The second has
  // both pairs of edges swapped and must still work as the area between them. The failed search
  // must not use up start, or the count below would fall short.
  const CJXQ_FloatRect below{50, 300, 350, 400}, upside_down{300, 50, 500, 350};
  EXPECT_FALSE(typed.section.FindTextInRect(start, below, u"o", u"oo", 0));
  // The replacement "oo" contains the "o" that is looked for, so each search has to go on behind
  // the last replacement. "one oxone ox" has four of them; the limit of 9 ends the loop if a
  // search keeps finding its own result.
  int replaced = 0;
  while (replaced < 9 && typed.section.FindTextInRect(start, upside_down, u"o", u"oo", 0)) ++replaced;
  EXPECT_EQ(replaced, 4);
  EXPECT_EQ(typed.Text(), u"oone ooxoone oox");
}

// Letters of Latin-1 and figures lie on their side there, all others stand.
TEST(SectionEdit, WhatReplacesVerticalTextLiesAsIfItWasTyped) {
  TypedSection typed, replaced;
  for (TypedSection* const text : {&typed, &replaced}) text->section.SetVertical(true);
  // An escape takes exactly four digits, so this is U+0160, the figure 7 and U+017E. They are
  // typed one at a time, so each gets its own direction.
  for (const char16_t letter : std::u16string_view(u"\u01607\u017E")) typed.section.InsertText({&letter, 1});
  replaced.section.InsertText(u"\u0160\u017E");
  CJXQPVT_WordPlace start = replaced.section.GetEdit().GetVariableText().GetBeginWordPlace();
  // One standing letter gives way to a figure that lies and a letter that stands. If the new text
  // merely took over the matrix of the old letter, the 7 would stand too.
  ASSERT_TRUE(replaced.section.FindTextInRect(start, {0, 400, 0, 600}, u"\u017E", u"7\u017E", 0));
  // Rounding the matrix entry leaves 1 for a standing letter and 0 for one that lies, whatever
  // small errors the calculation adds.
  const auto turns = [](TypedSection& text) {
    std::vector<float> found;
    for (const CJXQPVT_Word& word : text.section.GetWords(/*selected_only=*/false))
      found.push_back(std::round(word.props.text_matrix.b));
    return found;
  };
  EXPECT_EQ(turns(typed), (std::vector<float>{1, 0, 1}));
  EXPECT_EQ(turns(replaced), turns(typed));
}

// Nobody has to leave the text to see what a button has done.
TEST(SectionEdit, ShowsBoldWideAndSpacedTextWhileItIsEdited) {
  // Amount adds up the darkness of the whole picture, and right is the last column with clearly
  // dark pixels. Together they tell heavier strokes from text that merely reaches further.
  struct Ink {
    int amount = 0, right = 0;
  };
  const auto ink_of = [](TypedSection& typed) {
    CJXQPDF_Page& page = *typed.section.GetPDFPage();
    CJXQ_DIBitmap picture = test::WhitePicture(page);
    CJXQ_GeDevice device;
    device.Attach(&picture);
    // The caret is left out because it would count as ink, and could be the rightmost of it.
    typed.section.Draw(device, test::PageToPicture(page), {}, 0, /*draw_caret=*/false);
    Ink ink;
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        // Reads the lowest byte of the pixel alone, which is enough for dark text on white paper:
        // white gives 0 and black gives 255.
        const int darkness = 0xFF - static_cast<int>(picture.GetPixel(x, y) & 0xFF);
        ink.amount += darkness;
        // Faint pixels at the smoothed edges of letters add to the amount but don't move the right
        // edge.
        if (darkness > 0x40) ink.right = std::max(ink.right, x);
      }
    }
    return ink;
  };
  const struct {
    const char* what;
    Format format;
    // Both flags are compared for equality, so false demands that there is no such change. Spacing
    // of 4, for instance, puts ten gaps before the last of 11 characters and moves it by 40 units,
    // but adds no ink.
    bool is_darker, is_wider;
  } cases[] = {{"bold", {.mask = bits::kBold, .bold = true}, true, false},
               {"wide", {.mask = bits::kHorzScale, .horz_scale = 150}, true, true},
               {"spaced", {.mask = bits::kCharSpace, .char_space = 4}, false, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    ASSERT_TRUE(typed.section.InsertText(u"black sheep"));
    const Ink plain = ink_of(typed);
    typed.Apply(0, 11, c.format);
    const Ink changed = ink_of(typed);
    EXPECT_EQ(changed.amount > 1.1 * plain.amount, c.is_darker) << plain.amount << " " << changed.amount;
    EXPECT_EQ(changed.right > plain.right + 10, c.is_wider) << plain.right << " " << changed.right;
  }
}

TEST(SectionEdit, TypingComesBackFromAFontThatHadToHelpOut) {
  const struct {
    std::u16string text;
    // Entry i is about character i + 2, since the first is in the font and the second is the one
    // it lacks. A figure directly behind the Chinese letter stays with the helping font, while the
    // Latin letter after it comes back.
    std::vector<bool> comes_back;  // behind the second character
    int first_code = ' ';          // of the font
  } cases[] = {{u"a\u0436 b", {true, true}},
               {u"a\u0436 b", {false, true}, '!'},  // whose blank is a mere gap
               {u"a\u04361-b", {true, true, true}},
               {u"a\u4E2D1b", {false, true}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(CJXQ_WideString(c.text).UTF8Encode());
    TypedSection typed;
    // Writes a font dictionary whose range starts at first_code. With '!' the blank at code 32
    // falls just outside, so the font no longer has it.
    std::string font = "<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding/FirstChar " +
                       std::to_string(c.first_code) + "/LastChar 126/Widths[";
    // One width per code of the range, both ends included: 95 when it starts at the blank, 94 when
    // it starts at '!'.
    for (int code = c.first_code; code <= 126; ++code) font += "600 ";
    const auto dictionary = test::ParseDictionary(font + "]>>");
    const int index = typed.sdk().FormFillGetOrCreateFontMap().GetOrAddFont(
        typed.document().GetDocPageData().GetFont(dictionary.get()));
    typed.section.SetWordFormat({.mask = bits::kFont, .font_index = index});
    for (const char16_t unit : c.text) typed.section.InsertText({&unit, 1});
    // Asks for the order of the text, so that word i belongs to character i of the case.
    const std::vector<CJXQPVT_Word> words =
        typed.section.GetWords(/*selected_only=*/false, /*in_page_order=*/false);
    ASSERT_EQ(words.size(), c.text.size());
    EXPECT_NE(words[1].font_index, words[0].font_index);
    for (size_t i = 0; i < c.comes_back.size(); ++i)
      EXPECT_EQ(words[i + 2].font_index == words[0].font_index, c.comes_back[i]) << i;
    // The caret now stands right behind the character from the other font, and a letter typed
    // there must not take over that font.
    typed.section.GetEdit().SetCaretByIndex(2);
    typed.section.InsertText(u"c");
    EXPECT_EQ(typed.section.GetWords(/*selected_only=*/false)[2].font_index, words[0].font_index);
  }
}

TEST(SectionEdit, TellsWhichLettersOfATextComeInAnotherFont) {
  TypedSection typed;
  typed.section.InsertText(u"a\u4E2D\u6587b\u4E2Dc");
  std::vector<std::u16string> replaced;
  // Neighbouring letters that need another font share one notice, and a later run gets its own
  // even if its letter was named before: the text gives a pair and then a single letter.
  for (const CJXQPDF_SectionFontNotice& notice : typed.section.TakeFontNotices()) {
    // Notices that begin with an ASCII letter are dropped, so the result doesn't depend on whether
    // Latin letters cause any.
    if (notice.text[0] > 0x7F) replaced.push_back(notice.text);
  }
  EXPECT_EQ(replaced, (std::vector<std::u16string>{u"\u4E2D\u6587", u"\u4E2D"}));
}

// A whole word in another face stands out; a letter that is as large as the others hardly does.
TEST(SectionEdit, AnotherFontHelpsOutOnlyWithTheLettersThatAreMissing) {
  const struct {
    const char* what;
    std::u16string typed;
    // One entry per typed character. The font made below has only e, b, u and the blank, so "Z"
    // and the quotation marks are what must come from elsewhere.
    std::vector<bool> has_own_font;
    const char16_t* font = u"Z003";  // with small letters
    bool keeps_columns = false;
  } cases[] = {{"first letter", u"Zebu bu", {false, true, true, true, true, true, true}},
               {"letter within a word", u"bu ebZu", {true, true, true, true, true, false, true}},
               {"quotation marks", u"\"bu\"", {false, true, true, false}},
               {"where columns would widen", u"Zebu", {false, true, true, true}, u"Liberation Mono", true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    CPWL_FontMap& fonts = typed.sdk().FormFillGetOrCreateFontMap();
    pdf::AddedFonts& added = pdf::AddedFonts::Of(typed.document());
    // Encodes the letters before Refresh, so that the font written to the document includes them,
    // and then reads its dictionary as a new font. The name is changed in the dictionary itself
    // and in its descendant, as a composite font is named in both; after that the name no longer
    // tells which typeface it is.
    const auto add_subset = [&](const char16_t* name) {
      const pdf::FontPtr whole = added.Get({.name = name});
      whole->EncodeText(u"ebu ");
      added.Refresh();
      CJXQPDF_Dictionary& subset = *whole->GetFontDict();
      subset.SetNameFor("BaseFont", "ABCDEF+F1");
      subset.GetArrayFor("DescendantFonts")->GetDictAt(0)->SetNameFor("BaseFont", "ABCDEF+F1");
      return fonts.GetOrAddFont(CreatePdfFont(&typed.document(), &subset));
    };
    // Its index is not kept. It is there so that two different faces share a name, and picking a
    // helper by name alone could match the wrong one.
    add_subset(u"DejaVu Serif");  // some programs give all fonts one name
    const int index = add_subset(c.font);
    const CJXQ_Font& own = fonts.GetFontByIndex(index)->GetFace();
    typed.section.SetWordFormat({.mask = bits::kFont, .font_index = index});
    for (const char16_t unit : c.typed) typed.section.InsertText({&unit, 1});
    EXPECT_EQ(typed.Text(), c.typed);
    const CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
    ASSERT_EQ(words.size(), c.has_own_font.size());
    for (size_t i = 0; i < words.size(); ++i) {
      EXPECT_EQ(words[i].font_index == index, c.has_own_font[i]) << i;
      EXPECT_EQ(words[i].font_size, 10) << i;  // programs that select text end a word where that changes
      const CJXQ_Font& face = fonts.GetFontByIndex(words[i].font_index)->GetFace();
      // Height is measured on "u", a flat small letter that the made fonts contain. As the font
      // size has to stay 10, only a face with letters of similar height can pass.
      const int letter = face.GlyphOfCode('u'), own_letter = own.GlyphOfCode('u');
      // In a typewriter font the advance matters more than the height: a helper with wider letters
      // would push the rest of the line out of its columns.
      if (c.keeps_columns) {
        EXPECT_NEAR(face.GetGlyphAdvance(letter), own.GetGlyphAdvance(own_letter), 1);
      } else {
        EXPECT_NEAR(face.GetGlyphBBox(letter).top, own.GetGlyphBBox(own_letter).top, 15);
      }
    }
  }
}

TEST(SectionEdit, BlanksTypedBetweenTightLettersAreAsWideAsThoseOfTheText) {
  // The first value leaves the blanks of the text at full width, the second tightens them as much
  // as the letters. A typed blank has to follow the blanks, not the letters beside it.
  for (const float space_of_blanks : {0.0f, -0.8f}) {
    TypedSection typed;
    typed.section.InsertText(u"tight letters");
    CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
    for (CJXQPVT_Word& word : words) {  // by kerning
      if (word.character == u' ') word.props.char_space = space_of_blanks;
      // Letters carry their tightness in another field than blanks do. Typed letters are expected
      // to get the same -0.8, but as char_space, so the editor must derive it from how the text is
      // set.
      if (word.character != u' ') word.props.extra_advance = -0.8f;
    }
    typed.section.AppendSectionText(words, {}, {}, /*clear_first=*/true, /*notify=*/true);
    typed.section.GetEdit().SetCaretByIndex(static_cast<int>(words.size()));
    for (const char16_t unit : std::u16string_view(u"s in")) typed.section.InsertText({&unit, 1});
    words = typed.section.GetWords(/*selected_only=*/false);
    // "tight letters" has 13 characters, 0 to 12, and "s in" adds four: 13 is "s", 14 the blank
    // and 15 "i".
    ASSERT_EQ(words.size(), 17u);
    EXPECT_NEAR(words[13].props.char_space, -0.8f, 0.01f);
    EXPECT_NEAR(words[14].props.char_space, space_of_blanks, 0.01f);
    EXPECT_NEAR(words[15].props.char_space, -0.8f, 0.01f);
  }
}

TEST(SectionEdit, ABlankThatItsFontLacksIsAsWideAsTheLettersOfATypewriter) {
  for (const auto& [name, is_typewriter] :
       {std::pair(u"Liberation Mono", true), {u"Liberation Sans", false}}) {
    TypedSection typed;
    pdf::AddedFonts& added = pdf::AddedFonts::Of(typed.document());
    const pdf::FontPtr whole = added.Get({.name = name});
    // The word has no blank, so the font made from it lacks one, and the blank of "mill low" needs
    // a width from another source.
    whole->EncodeText(u"millow");
    added.Refresh();
    CPWL_FontMap& fonts = typed.sdk().FormFillGetOrCreateFontMap();
    const int subset = fonts.GetOrAddFont(CreatePdfFont(&typed.document(), whole->GetFontDict()));
    typed.section.SetWordFormat({.mask = bits::kFont, .font_index = subset});
    for (const char16_t unit : std::u16string_view(u"mill low")) typed.section.InsertText({&unit, 1});
    const CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
    ASSERT_EQ(words.size(), 8u);
    // The blank is word 4, so the distance to word 5 is its width. In the typewriter font that
    // equals the advance of "m"; in the other it is a quarter of the font size, 2.5 at size 10.
    EXPECT_NEAR(words[5].x - words[4].x, is_typewriter ? words[1].x - words[0].x : 2.5f, 0.01f);
  }
}

TEST(SectionEdit, CharactersThatNoFontHasAreKept) {
  TypedSection typed;
  // Both codes are unassigned in Unicode, so looking for a helping font can't succeed, and the
  // characters must survive that.
  const std::u16string text = u"a\u0E3B\u0378b";  // of the Thai block, and of the Greek one
  for (const char16_t character : text) typed.section.InsertText({&character, 1});
  EXPECT_EQ(typed.Text(), text);
}

TEST(SectionEdit, TextTypedBesideADropCapBelongsToTheParagraph) {
  // One or two large letters at the start count as a drop cap, and text typed before, within or
  // behind them gets size 10. Six large letters are the whole word "Marked", so text within it or
  // right behind it gets size 30.
  const struct {
    int cap_length, caret;
    float size;
  } cases[] = {{1, 0, 10}, {1, 1, 10}, {1, 3, 10}, {2, 1, 10}, {2, 2, 10}, {6, 3, 30}, {6, 6, 30}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.cap_length << " " << c.caret);
    TypedSection typed;
    typed.section.InsertText(u"Marked words");
    typed.Apply(0, c.cap_length, {.mask = bits::kFontSize, .font_size = 30});
    typed.section.GetEdit().SetCaretByIndex(c.caret);
    typed.section.InsertText(u"x");
    EXPECT_NEAR(typed.section.GetWords(/*selected_only=*/false)[c.caret].font_size, c.size, 0.1);
  }
}

TEST(SectionEdit, WordsTypedBehindTheNumberOfANoteAreOfTheText) {
  TypedSection typed;
  typed.section.InsertText(u"note1 goes on");
  // Covers "1" and the blank after it, so the word just before the caret at 6 is in the small
  // size. The typed letter must look past that blank and take the size of the text.
  typed.Apply(4, 6, {.mask = bits::kScript, .script_kind = 1});  // with its blank
  typed.section.GetEdit().SetCaretByIndex(6);
  typed.section.InsertText(u"x");
  const CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
  EXPECT_EQ(words[6].character, u'x');
  EXPECT_LT(words[5].font_size, 10);
  EXPECT_EQ(words[6].font_size, 10);
}

TEST(SectionEdit, TextTypedForDeletedWordsLooksLikeThem) {
  using Section = CJXQPDF_PageSectionEdit;
  // Only "$20" has size 20. Once it is deleted no word of that size is left, so the editor has to
  // remember the look of what was removed. Deleting the blank at 3 removes a word of size 10, and
  // that size wins over the "$" behind the caret.
  const struct {
    const char* what;
    int caret;
    bool (Section::*key)();
    int times;
    float size;
    bool comes_back = false;
  } cases[] = {{"forwards", 4, &Section::OnDeleteKey, 3, 20},
               {"backwards", 7, &Section::OnBackDeleteKey, 3, 20},
               {"with the blank behind it", 4, &Section::OnDeleteKey, 4, 20},
               {"only the blank before it", 3, &Section::OnDeleteKey, 1, 10},
               {"undone", 4, &Section::OnDeleteKey, 1, 10, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    typed.section.InsertText(u"for $20 each");
    typed.Apply(4, 7, {.mask = bits::kFontSize, .font_size = 20});
    typed.section.GetEdit().SetCaretByIndex(c.caret);
    for (int i = 0; i < c.times; ++i) (typed.section.*c.key)();
    // Undo brings the "$" back, so its look must no longer be held for new text, which then
    // follows the blank before it at size 10.
    if (c.comes_back) typed.section.GetEdit().Undo();
    // Read before typing, as the delete keys differ in where they leave the caret: three times
    // backwards from 7 ends at 4, where forwards began.
    const int place = typed.section.GetEdit().GetCaretIndex();
    for (const char16_t unit : std::u16string_view(u"$9")) typed.section.InsertText({&unit, 1});
    const Section::Words words = typed.section.GetWords(/*selected_only=*/false);
    EXPECT_EQ(words[place].font_size, c.size);
    EXPECT_EQ(words[place + 1].font_size, c.size);
  }
}

TEST(SectionEdit, TypedTextLooksLikeTheLineInWhichItIsTyped) {
  const struct {
    const char* what;
    void (*go)(TypedSection& typed);
  } cases[] = {
      {"at the head of the text", [](TypedSection& typed) { typed.section.OnHomeKey(pdf::kCtrlKey); }},
      {"behind letters that were corrected before they got their size",
       [](TypedSection& typed) {
         // Deleting the "y" at size 12 leaves that size remembered for the next text. The line
         // then changes to 20, and the remembered 12 must not win when typing goes on at its end.
         typed.Apply(0, 7, {.mask = bits::kFontSize, .font_size = 12});
         typed.section.GetEdit().SetCaretByIndex(7);
         typed.section.OnBackDeleteKey();
         typed.Apply(0, 6, {.mask = bits::kFontSize, .font_size = 20});
         typed.section.OnEndKey(0);
       }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    typed.section.InsertText(u"Jam day");
    typed.section.OnChar('\r', {});
    typed.section.InsertText(u"Bring a spoon");
    typed.Apply(0, 7, {.mask = bits::kFontSize, .font_size = 20});
    // Puts the caret into the second line, which has size 10, so that a jump to the head of the
    // text has to drop that size for the 20 found there.
    typed.section.GetEdit().SetCaretByIndex(12);
    c.go(typed);
    const int place = typed.section.GetEdit().GetCaretIndex();
    typed.section.InsertText(u"x");
    EXPECT_EQ(typed.section.GetWords(/*selected_only=*/false)[place].font_size, 20);
  }
}

TEST(SectionEdit, AListIsBegunWithTheCaretAndGoesOnWithEnter) {
  // As the labels below show, 9 gives bullets and 13 gives numbers.
  for (const int kind : {9, 13}) {
    SCOPED_TRACE(kind);
    TypedSection typed;
    typed.section.InsertText(u"To bring along");
    typed.section.OnChar('\r', {});
    typed.section.InsertText(u"Tea");
    // Nothing is selected, so the format goes to the paragraph with the caret: "Tea" gets a label
    // and the line above it none.
    EXPECT_TRUE(
        typed.section.ApplyTextFormat({.mask = bits::kListKind, .list_kind = kind}, editors::Undoable::Yes));
    typed.section.OnChar('\r', {});
    // Long enough to break into a second line, which the check of the indent needs.
    typed.section.InsertText(u"a rope that is as long as the raft, and two old paddles for the way back");
    const std::u16string labels[] = {kind == 9 ? u"\u2022" : u"1.", kind == 9 ? u"\u2022" : u"2."};
    EXPECT_EQ(typed.Text(), u"To bring along\r\n" + labels[0] + u"Tea\r\n" + labels[1] +
                                u"a rope that is as long as the raft, and two old paddles for the way back");
    CJXQ_Edit& edit = typed.section.GetEdit();
    const int text = static_cast<int>(labels[1].size());
    // Paragraph 2 is the third. Its label takes the first one or two positions, so the index equal
    // to the label's length is the first letter behind it.
    const std::optional<CJXQPVT_Word> first = edit.GetWordAt({2, 0, text});
    EXPECT_EQ(first->props.extra_advance, 0) << "letters are not spaced";
    const CJXQPVT_WordPlace end = edit.GetSectionEndPlace({2, 0, -1});
    ASSERT_EQ(end.line, 1);
    // The second line has no label, yet must start at the x of the first letter behind the label,
    // not at the label itself.
    EXPECT_NEAR(edit.GetWordRect({2, 1, -1}).left, first->x, 0.01) << "lines begin below the text";
  }
}

TEST(SectionEdit, WordsTypedBeforeAnAccentedLetterLeaveItsAccentThere) {
  const struct {
    // The accent and its "u" are two characters of the text but one letter to the reader. The long
    // vowel is placed the same way and must not be treated so.
    std::u16string text, changed, without_u;
  } cases[] = {{u"a \u00B4uv", u"a b \u00B4uv", u"a b v"},         // acute accent
               {u"a \u30FCuv", u"a \u30FCb uv", u"a \u30FCb v"}};  // a long vowel is a letter of its own
  for (const auto& c : cases) {
    TypedSection typed;
    typed.section.InsertText(c.text);
    CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
    // The next letter stands below it, and is a little narrower.
    words[2].props.extra_advance = 0.02f * words[2].font_size - words[2].width;
    typed.section.SelectAll();
    typed.section.InsertWords(words);
    // Index 3 lies between the accent and the "u". The new text has to go before the accent, but
    // behind the long vowel.
    typed.section.GetEdit().SetCaretByIndex(3);
    typed.section.InsertText(u"b ");
    EXPECT_EQ(typed.Text(), c.changed);
    // In both changed texts 6 is right behind the "u". One press takes the accent along in the
    // first and leaves the long vowel in the second.
    typed.section.GetEdit().SetCaretByIndex(6);
    typed.section.OnBackDeleteKey();
    EXPECT_EQ(typed.Text(), c.without_u);
  }
}

// Returns a font as other programs embed it, with no more than the letters of a text.
int AddSubset(TypedSection& typed, const char16_t* name, std::u16string_view text) {
  CPWL_FontMap& fonts = typed.sdk().FormFillGetOrCreateFontMap();
  pdf::AddedFonts& added = pdf::AddedFonts::Of(typed.document());
  const pdf::FontPtr whole = added.Get({.name = name});
  // Types the text in the whole font, so that the shaped forms and ligatures it needs are used as
  // well, not just the plain letters. The typed text is deleted again, but the word format still
  // names the whole font, so callers must set the returned index themselves.
  typed.section.SetWordFormat({.mask = bits::kFont, .font_index = fonts.GetOrAddFont(whole)});
  typed.section.InsertText(text);
  added.Refresh();
  CJXQPDF_Dictionary& subset = *whole->GetFontDict();
  subset.SetNameFor("BaseFont", "ABCDEF+F1");
  subset.GetArrayFor("DescendantFonts")->GetDictAt(0)->SetNameFor("BaseFont", "ABCDEF+F1");
  typed.section.SelectAll();
  typed.section.DeleteSelection();
  return fonts.GetOrAddFont(CreatePdfFont(&typed.document(), &subset));
}

TEST(SectionEdit, TypedArabicLettersAreThoseOfTheEmbeddedFont) {
  const struct {
    const char* what;
    std::u16string_view typed;
    // Holds for the whole word: a single missing form, such as the last letter of the fourth case,
    // sends its neighbours to the other font too, since letters of two fonts would not join.
    bool has_own_font;
  } cases[] = {{"a word of the text", u"\u0628\u064A\u062A", true},
               {"another of its letters", u"\u0628\u064A\u064A\u062A", true},
               {"a ligature", u"\u0628\u0644\u0627", true},
               {"no such letter at the end", u"\u0628\u064A", false},
               {"no such letter", u"\u0628\u064A\u0633", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    const int subset = AddSubset(typed, u"DejaVu Sans", u"\u0628\u064A\u062A \u0628\u0644\u0627");
    typed.section.SetWordFormat({.mask = bits::kFont, .font_index = subset});
    for (const char16_t unit : c.typed) typed.section.InsertText({&unit, 1});
    EXPECT_EQ(typed.Text(), c.typed);
    // Arabic runs from right to left on the page, so the order of the text is needed to match
    // words with typed characters.
    const std::vector<CJXQPVT_Word> words =
        typed.section.GetWords(/*selected_only=*/false, /*in_page_order=*/false);
    ASSERT_EQ(words.size(), c.typed.size());
    CJXQ_Font whole;
    whole.LoadSubstitute({.name = u"DejaVu Sans"});
    size_t position = 0;
    // The whole font tells which glyph each place calls for. A ligature is one cluster of two
    // characters, so the position moves on by the cluster's length and only its first word is
    // checked.
    for (const CJXQ_ShapedCluster& cluster : CJXQ_FontShaper(whole).ShapeText(c.typed)) {
      EXPECT_EQ(words[position].font_index == subset, c.has_own_font) << position;
      EXPECT_EQ(words[position].props.char_code, cluster.glyph) << position;
      position += cluster.characters.size();
    }
  }
}

TEST(SectionEdit, TypedThaiMarksAreThoseOfTheEmbeddedFontForTheirPlace) {
  // Above a letter, above a vowel, and beside the stroke of a tall letter.
  const std::u16string text = u"\u0E19\u0E49 \u0E19\u0E35\u0E49 \u0E1B\u0E49 \u0E1B\u0E35\u0E49";
  TypedSection typed;
  const int subset = AddSubset(typed, u"Loma", text);
  typed.section.SetWordFormat({.mask = bits::kFont, .font_index = subset});
  CJXQ_Font whole;
  whole.LoadSubstitute({.name = u"Loma"});
  const std::vector<CJXQ_ShapedCluster> shaped = CJXQ_FontShaper(whole).ShapeThaiClusters(text);
  for (const char16_t unit : text) typed.section.InsertText({&unit, 1});
  // The second pass sets a colour and checks again, because a change of format must not put the
  // marks back to their ordinary glyphs.
  for (const bool is_blue : {false, true}) {
    SCOPED_TRACE(is_blue);
    if (is_blue) typed.Apply(0, static_cast<int>(text.size()), {.mask = bits::kColor, .color = 0xFF});
    const CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
    ASSERT_EQ(words.size(), text.size());
    for (size_t i = 0; i < text.size(); ++i) {
      EXPECT_EQ(words[i].font_index, subset) << i;
      if (!IsThaiCombiningChar(text[i])) continue;  // letters have one glyph
      EXPECT_EQ(words[i].props.char_code, shaped[i].glyph) << i;
    }
  }
}

TEST(SectionEdit, KeysWithControlTypeNothing) {
  TypedSection typed;
  const int subset = AddSubset(typed, u"DejaVu Serif", u"abcd");
  CPWL_FontMap& fonts = typed.sdk().FormFillGetOrCreateFontMap();
  const pdf::FontPtr font = fonts.GetFontByIndex(subset);
  // The code of "d" now claims to be U+0016, so asking whether the font has the character can't
  // keep it out of the text.
  font->SetToUnicodeText(font->CharCodeFromUnicode(u'd'), u"\x16");  // some fonts claim every code
  ASSERT_TRUE(fonts.CoversChar(subset, 0x16));
  typed.section.SetWordFormat({.mask = bits::kFont, .font_index = subset});
  typed.section.InsertText(u"ab");
  // These are the codes of Ctrl+V, Ctrl+Z and Delete. OnChar reports them as handled though
  // nothing is typed, while the carriage return, also a control code, still begins a paragraph.
  for (const char32_t character : {0x16, 0x1A, 0x7F}) EXPECT_TRUE(typed.section.OnChar(character, {}));
  typed.section.OnChar('c', {});
  typed.section.OnChar('\r', {});
  EXPECT_EQ(typed.Text(), u"abc\r\n");
}

TEST(SectionEdit, AccentedLettersAreMadeOfTheLettersAndAccentsThatTheFontHas) {
  const struct {
    const char* what;
    std::u16string typed, shown;
  } cases[] = {{"both are there", u"\u00FC", u"u\u00A8"},
               {"no such letter", u"\u00F6", u"\u00F6"},
               {"no such accent", u"\u00FA", u"\u00FA"},
               {"a capital that reaches into the accent", u"\u00DC", u"\u00DC"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TypedSection typed;
    // Lacks "o" and the acute accent, so those cases fall back to a ready-made letter from another
    // font. "U" and the diaeresis are both there, but would overlap.
    const int subset = AddSubset(typed, u"Nimbus Roman", u"uUa\u00A8");
    typed.section.SetWordFormat({.mask = bits::kFont, .font_index = subset});
    typed.section.InsertText(u"a");
    typed.section.InsertText(c.typed);
    typed.section.InsertText(u"a");
    EXPECT_EQ(typed.Text(), u"a" + c.shown + u"a");
    const CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
    const bool is_made = c.shown.size() == 2;
    EXPECT_EQ(words[1].font_index == subset, is_made);
    if (is_made) {
      constexpr float kLetter = 0.5f, kAccent = 0.333f;  // widths, in font sizes
      const float size = words[1].font_size;
      EXPECT_EQ(words[2].font_index, subset);
      // The middles must meet: at size 10 that of the letter is 2.5 from its start and that of the
      // accent 1.665, so the accent begins 0.835 further right.
      EXPECT_NEAR(words[2].x + kAccent / 2 * size, words[1].x + kLetter / 2 * size, 0.01f * size);
      // The next letter follows the width of the letter alone, as if the accent took no room.
      EXPECT_NEAR(words[3].x, words[1].x + kLetter * size, 0.01f * size);
    }
    typed.section.GetEdit().SetCaretByIndex(1 + static_cast<int>(c.shown.size()));
    // One press removes the letter together with the accent it was made with.
    typed.section.OnBackDeleteKey();
    EXPECT_EQ(typed.Text(), u"aa");
  }
}

TEST(SectionEdit, LettersOfAnotherScriptAreLikeThoseBesideThem) {
  TypedSection typed;
  // Read first, because AddSubset changes the current format.
  const int latin = typed.section.GetWordProps().font_index;
  const int subset = AddSubset(typed, u"DejaVu Serif", u"\u10D0\u10D1");  // Georgian
  typed.section.SetWordFormat({.mask = bits::kFont, .font_index = subset});
  typed.section.InsertText(u"\u10D0");
  typed.section.SetWordFormat({.mask = bits::kFont, .font_index = latin});
  typed.section.InsertText(u"1");
  // The current format and the figure before the caret are both in the Latin font. The Georgian
  // letter must still find the font of the other Georgian letter, one character further back.
  typed.section.InsertText(u"\u10D1");
  const CJXQPDF_PageSectionEdit::Words words = typed.section.GetWords(/*selected_only=*/false);
  ASSERT_EQ(words.size(), 3u);
  EXPECT_NE(words[1].font_index, subset);
  EXPECT_EQ(words[2].font_index, subset);
}

TEST(SectionEdit, CompositionLeavesNoTrace) {
  TypedSection typed;
  typed.section.InsertText(u"ab");
  // Typing "ab" has marked the section as modified; the flag is cleared so that it shows what
  // composition alone does.
  typed.section.ClearModified();
  ASSERT_TRUE(typed.section.SetCompositionText(u"zh", 2));
  EXPECT_EQ(typed.Text(), u"abzh");
  // Each call replaces the text of the one before, so "zh" becomes "zho" and not "zhzho".
  ASSERT_TRUE(typed.section.SetCompositionText(u"zho", 3));
  EXPECT_EQ(typed.Text(), u"abzho");
  // An empty composition gives it up: the provisional letters go, and the section counts as
  // unmodified again.
  typed.section.SetCompositionText(u"", 0);
  EXPECT_EQ(typed.Text(), u"ab");
  EXPECT_FALSE(typed.section.IsModified());
  typed.section.SetCompositionText(u"zh", 2);
  // Text that is inserted while a composition is open takes its place, and only then is the
  // section modified.
  typed.section.InsertText(u"c");
  EXPECT_EQ(typed.Text(), u"abc");
  EXPECT_TRUE(typed.section.IsModified());
}

TEST(SectionEdit, OnlyTextThatReplacesASelectionGoesIntoASelectedBox) {
  TypedSection typed;
  typed.section.InsertText(u"first\r\nsecond");
  EXPECT_EQ(typed.section.GetSectionCount(), 2);
  typed.section.SetFlag(editors::section_flag::kBoxSelected, true);
  // The key is reported as handled but types nothing, while InsertText tells by its result that it
  // refused the text.
  EXPECT_TRUE(typed.section.OnChar('x', {}));
  EXPECT_FALSE(typed.section.InsertText(u"x"));
  EXPECT_EQ(typed.Text(), u"first\r\nsecond");
  // With the words themselves selected, new text has something to replace and is let in.
  typed.section.SelectAll();
  EXPECT_TRUE(typed.section.InsertText(u"x"));
  EXPECT_EQ(typed.Text(), u"x");
  EXPECT_FALSE(typed.section.OnArrowKey(pdf::key::kHome, 0));
  typed.section.OnBackDeleteKey();
  EXPECT_TRUE(typed.section.HasFlag(editors::section_flag::kEmpty));
}

}  // namespace
