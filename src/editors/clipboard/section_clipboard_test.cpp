#include "editors/clipboard/section_clipboard.h"

#include <gtest/gtest.h>

#include "base/utf8.h"
#include "editors/clipboard/clipboard_data.h"
#include "editors/html_paste/html_reader.h"
#include "editors/section/controller/controller_holder.h"
#include "host/session/undo_stack.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/text_box_merge.h"
#include "testing/clipboard_session.h"
#include "testing/pdf_builder.h"

namespace {

using Section = CJXQPDF_PageSectionEdit;

// Two pages with the same two texts; the second one is shown turned.
struct SectionSession : test::ClipboardSession {
  explicit SectionSession(int rotate = 0)
      : test::ClipboardSession(Build(rotate)),
        first(Open(0)),
        second(Open(1)),
        holder(*environment),
        controller(holder.GetOrCreateCtrl()) {
    sdk().SetEditMode(pdf::EditMode::Sections);
    CJXQPDF_Page& page = *first.PageViewGetPDFPage();
    page.ParseContent();
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&page, pdf::merge_mode::kBlocks);
    controller.SetPageTextBoxes(&first, merge.GetBlocks());
    controller.ConvertPageTextBoxes(&first);
  }
  static std::string Build(int rotate) {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    const std::string entries = "/MediaBox[0 0 400 400]/Resources<</Font<</F " + font + ">>>>";
    pdf.AddPage("BT /F 12 Tf 100 300 Td (Upper text) Tj ET BT 1 0 0 rg /F 18 Tf 160 240 Td (Lower) Tj ET",
                entries);
    pdf.AddPage("", entries + "/Rotate " + std::to_string(rotate));
    return pdf.Build();
  }

  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  SectionClipboard& clipboard() { return controller.GetClipboard(); }
  // Replaces the first text, and returns its section.
  Section& Retype(std::u16string_view text) {
    Section& section = *controller.GetSections(&first)[0];
    section.SetFlag(editors::section_flag::kBoxSelected, false);
    section.SelectAll();
    section.InsertText(text);
    return section;
  }
  static std::u16string TextOf(Section& section) {
    section.SelectAll();
    return std::u16string(section.GetSelectedText());
  }
  static std::vector<Section*> Shown(const std::vector<Section*>& sections) {
    std::vector<Section*> shown;
    for (Section* section : sections) {
      if (!section->IsDeleted()) shown.push_back(section);
    }
    return shown;
  }

  host::UndoStack undo;
  CPDFSDK_ViewPage &first, &second;
  SectionEditCtrlHolder holder;
  CJXQPDF_PageSectionEditCtrl& controller;
};

std::string ReadHtml(const std::u16string& html) {
  std::string text;
  for (const HtmlRun& run : CJXQPDF_HtmlPasteReader(html).ReadRuns()) text += Utf16ToUtf8String(run.text);
  return text;
}

TEST(SectionClipboard, SectionsKeepTheirPlacesToEachOtherOnTurnedPages) {
  for (const int rotate : {0, 90, 180, 270}) {
    SCOPED_TRACE(rotate);
    SectionSession session(rotate);
    session.controller.MarkAllOnPage(&session.first, true);
    ASSERT_TRUE(session.clipboard().CopySections(session.first));
    EXPECT_TRUE(session.clipboard().ClipboardMatchesText(session.text));
    EXPECT_FALSE(session.clipboard().ClipboardMatchesText(session.text + u"x"));
    EXPECT_EQ(session.formats.count(editors::kSectionFormat), 0u);  // that is for notes

    const CJXQ_PointF at{200, 200};
    ASSERT_TRUE(session.clipboard().PasteSectionsAt(session.second, at));
    const std::vector<Section*> from = session.controller.GetSections(&session.first),
                                pasted = session.controller.GetSections(&session.second);
    ASSERT_EQ(pasted.size(), 2u);
    EXPECT_EQ(SectionSession::TextOf(*pasted[0]), u"Upper text");
    EXPECT_EQ(SectionSession::TextOf(*pasted[1]), u"Lower");
    // As the page is shown, which turns clockwise.
    const auto corner = [](const Section& section) {
      const CJXQ_PointF upper_left{section.GetRect().left, section.GetRect().top};
      return section.GetTurnedBox().ToPage().Transform(upper_left);
    };
    CJXQ_Matrix shown;
    shown.Rotate(base::DegreesToRadians(static_cast<float>(-rotate)));
    const CJXQ_PointF first = corner(*pasted[0]), second = corner(*pasted[1]);
    const CJXQ_PointF distance = shown.Transform(CJXQ_PointF{second.x - first.x, second.y - first.y});
    EXPECT_NEAR(first.x, at.x, 0.01);
    EXPECT_NEAR(first.y, at.y, 0.01);
    EXPECT_NEAR(distance.x, corner(*from[1]).x - corner(*from[0]).x, 0.01);
    EXPECT_NEAR(distance.y, corner(*from[1]).y - corner(*from[0]).y, 0.01);
    EXPECT_NEAR(pasted[0]->GetAngle(), rotate, 0.01);

    ASSERT_TRUE(session.undo.Undo());
    EXPECT_TRUE(SectionSession::Shown(pasted).empty());
  }
}

TEST(SectionClipboard, NothingIsCutThatTheClipboardHasNotTaken) {
  SectionSession session;
  const std::vector<Section*> sections = session.controller.GetSections(&session.first);
  session.controller.MarkAllOnPage(&session.first, true);
  session.takes_clipboard = false;
  EXPECT_FALSE(session.clipboard().CutSections(session.first));
  EXPECT_EQ(SectionSession::Shown(sections).size(), 2u);
  session.takes_clipboard = true;
  EXPECT_TRUE(session.clipboard().CutSections(session.first));
  EXPECT_TRUE(SectionSession::Shown(sections).empty());
  EXPECT_EQ(session.text, u"Upper text\r\nLower");
  EXPECT_EQ(ReadHtml(CJXQ_WideString::FromUTF8(session.formats["HTML Format"])), "Upper text\nLower");
  session.undo.Undo();
  EXPECT_EQ(SectionSession::Shown(sections).size(), 2u);
}

TEST(SectionClipboard, TextGoesThroughTheClipboardWithItsLooks) {
  SectionSession session;
  const std::vector<Section*> sections = session.controller.GetSections(&session.first);
  Section &upper = *sections[0], &lower = *sections[1];
  session.controller.SetFocusEdit(&session.first, &lower);
  lower.SetFlag(editors::section_flag::kBoxSelected, false);
  lower.SelectAll();
  session.controller.OnKeyDown(&session.first, 'C', pdf::kCtrlKey, {});
  EXPECT_EQ(session.text, u"Lower");
  EXPECT_TRUE(session.controller.GetFocusHtml(&session.first)->ends_with(u"</html>"));

  // By the section's own copy, and as any other program gets it.
  for (const bool is_own : {true, false}) {
    if (!is_own) session.clipboard().Clear();
    session.controller.SetFocusEdit(&session.first, &upper);
    upper.SetFlag(editors::section_flag::kBoxSelected, false);
    upper.SelectNone();
    upper.OnEndKey(0);
    ASSERT_TRUE(session.controller.OnKeyDown(&session.first, 'V', pdf::kCtrlKey, {}));
    const Section::Words words = upper.GetWords(/*selected_only=*/false);
    EXPECT_EQ(words.back().character, u'r');
    EXPECT_EQ(words.back().props.fill_color, 0xFFFF0000);
    EXPECT_NEAR(words.back().props.font_size, 18, 0.1);
  }
  EXPECT_EQ(SectionSession::TextOf(upper), u"Upper textLowerLower");
}

TEST(SectionClipboard, TextKeepsItsOrderWhereItIsPastedIntoOther) {
  SectionSession session;
  const std::vector<Section*> sections = session.controller.GetSections(&session.first);
  const std::u16string text = u"a \u05D0\u05D1 (\u05D2) 12\r\n\u05D3\u05D4 b";
  for (Section* const section : {sections[1], sections[0]}) {
    session.controller.SetFocusEdit(&session.first, section);
    section->SetFlag(editors::section_flag::kBoxSelected, false);
    section->SelectAll();
    if (section == sections[1]) section->InsertText(text);
    if (section == sections[1]) section->SelectAll();
    session.controller.OnKeyDown(&session.first, section == sections[1] ? 'C' : 'V', pdf::kCtrlKey, {});
  }
  EXPECT_EQ(SectionSession::TextOf(*sections[0]), text);
}

TEST(SectionClipboard, EmptyLinesStayInHtml) {
  SectionSession session;
  Section& section = session.Retype(u"a\r\n\r\nb c");
  session.controller.SetFocusEdit(&session.first, &section);
  EXPECT_EQ(ReadHtml(*session.controller.GetFocusHtml(&session.first)), "a\n\nb c");
}

TEST(SectionClipboard, EmptyParagraphsStayInCopies) {
  for (const std::u16string text : {u"a\r\n\r\nb\r\nc\r\nd", u"\r\na\r\n\r\n\r\nb"}) {
    SectionSession session;
    session.Retype(text);
    session.controller.MarkAllOnPage(&session.first, true);
    ASSERT_TRUE(session.clipboard().CopySections(session.first));
    ASSERT_TRUE(session.clipboard().PasteSectionsAt(session.second, {100, 300}));
    EXPECT_EQ(SectionSession::TextOf(*session.controller.GetSections(&session.second)[0]), text);
  }
}

// TeX draws accents apart, before their letters or behind them.
TEST(SectionClipboard, CopiedLettersHaveTheirAccents) {
  SectionSession session;
  Section& section = session.Retype(u"f\u00A8ur u\u00A8ber i^2");
  Section::Words words = section.GetWords(/*selected_only=*/false);
  words[1].props.extra_advance = -1.3f * words[1].width;
  words[5].props.extra_advance = -0.8f * words[5].width;
  section.SelectAll();
  section.InsertWords(words);
  section.SelectAll();
  session.controller.SetFocusEdit(&session.first, &section);
  ASSERT_TRUE(session.clipboard().CopySections(session.first));
  EXPECT_EQ(session.text, u"f\u00FCr \u00FCber i^2");
}

TEST(SectionClipboard, PlainTextBecomesASection) {
  SectionSession session;
  ASSERT_TRUE(session.clipboard().PasteTextAsSection(session.second, {100, 300}, u"new"));
  Section* const section = session.controller.GetFocusEdit();
  ASSERT_TRUE(section);
  EXPECT_EQ(SectionSession::TextOf(*section), u"new");
  EXPECT_NEAR(section->GetRect().left, 100, 0.01);
  EXPECT_NEAR(section->GetRect().top, 300, 0.01);
  EXPECT_TRUE(session.undo.Undo());
  EXPECT_TRUE(SectionSession::Shown(session.controller.GetSections(&session.second)).empty());
  EXPECT_FALSE(session.undo.Undo());  // that was one step
  EXPECT_TRUE(session.undo.Redo());
  EXPECT_EQ(SectionSession::TextOf(*section), u"new");
}

}  // namespace
