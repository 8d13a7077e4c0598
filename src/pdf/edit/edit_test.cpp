#include "pdf/edit/edit.h"

#include <gtest/gtest.h>

namespace {

// Characters are half an em wide, lines an em high.
struct PlainFonts : IJXQPDF_VariableText_Provider {
  int GetCharWidth(int, char32_t, uint32_t) override { return 500; }
  pdf::GlyphBox GetCharBBox(int, char32_t, uint32_t) override { return {}; }
  int GetFontAscent(int) override { return 800; }
  int GetFontDescent(int) override { return -200; }
  int GetFaceAscender(int) override { return 800; }
  int GetFaceDescender(int) override { return -200; }
  int GetWordFontIndex(char32_t, pdf::FontCharset, int) override { return 0; }
  int GetDefaultFontIndex() override { return 0; }
  bool IsLatinWord(char32_t) override { return true; }
  bool HasNoUnicodeMap(int) override { return false; }
  bool IsCharSupported(int, char32_t, uint32_t) override { return true; }
};

// Ten units high, so that a letter takes five.
struct TestEdit : CJXQ_Edit {
  explicit TestEdit(float width, std::u16string_view text = {}, bool rich = false) {
    SetProvider(&fonts);
    SetPlateRect({0, width, 0, 100});
    SetFontSize(10);
    SetMultiLine(true);
    SetAutoReturn(true);
    EnableScroll(true);
    SetRichText(rich);
    Initialize();
    SetText(text);
  }
  std::u16string Text() const { return std::u16string(std::u16string_view(GetText())); }

  PlainFonts fonts;
};

TEST(Edit, KeysMoveThroughWrappedLines) {
  TestEdit edit(20, u"ab cd ef");  // a line for each word
  edit.MoveRight();
  edit.MoveRight();
  edit.MoveRight();  // behind the blank, which is the head of the next line
  EXPECT_EQ(edit.GetCaretIndex(), 3);
  edit.MoveDown();
  EXPECT_EQ(edit.GetCaretIndex(), 6);
  edit.MoveLeft(/*shift=*/true);
  edit.MoveLeft(/*shift=*/true);
  EXPECT_EQ(edit.GetSelText(), u"d ");
  edit.MoveHome();
  EXPECT_EQ(edit.GetCaretIndex(), 4);
}

}  // namespace
