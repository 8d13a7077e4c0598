#include <gtest/gtest.h>

#include <functional>

#include "editors/manager/edit_manager.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "host/session/table_edits.h"
#include "pdf/form/controls/keys.h"
#include "pdf/sdk/page_view.h"
#include "pdf/writing/content_generator.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/picture_files.h"
#include "testing/test_document.h"

namespace {

// Two lines of text, two shapes, an image, a shading and a table.
std::string PageOfAllKinds() {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  const std::string image =
      pdf.AddStream("/Type/XObject/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB",
                    "\x10\x20\xF0\xF0\x20\x10");
  const std::string shading = pdf.Add(
      "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[300 0 380 0]/Function<</FunctionType 2/Domain[0 1]"
      "/C0[1 0 0]/C1[0 1 0]/N 1>>>>");
  pdf.AddPage(
      "BT /F 12 Tf 50 550 Td (Over the hills and far away the) Tj 0 -14 Td (zebus graze all day.) Tj ET\n"
      "q 1 0 0 rg 2 w 50 400 80 60 re B Q\nq 0 0 1 RG 3 w 160 400 m 240 460 l S Q\n"
      "q 80 0 0 40 50 300 cm /Im Do Q\nq 300 300 80 60 re W n /Sh sh Q\n"
      "1 w 50 200 m 250 200 l S 50 220 m 250 220 l S 50 240 m 250 240 l S 50 200 m 50 240 l S 150 200 m "
      "150 240 l S 250 200 m 250 240 l S\n"
      "BT /F 10 Tf 55 226 Td (North) Tj 100 0 Td (12) Tj ET BT /F 10 Tf 55 206 Td (South) Tj 100 0 Td (34) "
      "Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>/XObject<</Im " + image +
          ">>/Shading<</Sh " + shading + ">>>>");
  return pdf.Build();
}

// What the page would be saved as, with nothing selected.
std::string ContentAtRest(host::ScriptedHost& host) {
  CPDFSDK_ViewPage& view = host.OpenPage(0);
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  manager.OpenPage(view);
  manager.DropFocus(&view, /*keep_hover=*/false);
  return CJXQPDF_ContentGenerator(view.PageViewGetPDFPage()).GetContentText();
}

void ExpectSamePicture(const CJXQ_DIBitmap& a, const CJXQ_DIBitmap& b) {
  const std::vector<pdf::Argb> pixels_a = test::PixelsOf(a), pixels_b = test::PixelsOf(b);
  ASSERT_EQ(pixels_a.size(), pixels_b.size());
  size_t differing = 0;
  for (size_t i = 0; i < pixels_a.size(); ++i) differing += pixels_a[i] != pixels_b[i];
  EXPECT_EQ(differing, 0u);
}

// Each is undone, done again and saved.
TEST(ContentEdits, EveryChangeCanBeTakenBackAndSaved) {
  using Host = host::ScriptedHost;
  using Edit = host::ObjectEdit;
  const test::ScratchFolder folder;
  const std::string picture = folder.Path("seal.png");
  test::WriteFile(picture, test::TinyPng{.colour_type = 2, .row = "00FF00FF00FF"}.Build());
  const auto change = [](std::string_view what, Edit edit) {
    return [=](Host& host) { EXPECT_GT(host::EditObjects(host, 0, what, edit), 0); };
  };
  constexpr CJXQ_PointF kText = {120, 553}, kShape = {90, 430}, kLine = {200, 430}, kImage = {90, 320};
  // Both shapes and the image.
  const auto select_three = [=](Host& host) {
    host.Click(0, kShape);
    host.Click(0, kLine, pdf::kShiftKey);
    host.Click(0, kImage, pdf::kShiftKey);
  };
  const auto format_text = [=](CJXQPDF_SectionTextFormat format) {
    return [=](Host& host) {
      host.Click(0, kText);
      host.Press('A', pdf::kCtrlKey);
      EXPECT_TRUE(host.SetTextFormat(format));
    };
  };
  const std::pair<const char*, std::function<void(Host&)>> cases[] = {
      {"an image moved", change("image", {.move_by = CJXQ_PointF{20, -10}})},
      {"an image resized", change("image", {.resize_to = CJXQ_FloatRect{60, 120, 310, 350}})},
      {"an image turned", change("image", {.turn_by = 30})},
      {"an image mirrored", change("image", {.mirror_horizontally = true})},
      {"an image aligned", change("image", {.align = editors::PageAlignment::Right})},
      {"a faint image", change("image", {.opacity = 0.5f})},
      {"an image cut to a part", change("image", {.clip_to = CJXQ_FloatRect{60, 90, 305, 330}})},
      {"an image replaced", change("image", {.picture = picture})},
      {"an image deleted", change("image", {.remove = true})},
      {"an image added",
       [&](Host& host) { EXPECT_TRUE(host::AddPicture(host, 0, picture, {300, 350, 450, 500})); }},
      {"paths filled", change("path 1", {.fill = 0x00FF00})},
      {"paths drawn otherwise",
       change("path 2", {.stroke = 0xFF00FF,
                         .line_width = 5.0f,
                         .dashes = std::vector<float>{6, 3},
                         .line_cap = pdf::LineCap::Round,
                         .line_join = pdf::LineJoin::Bevel})},
      {"a path in front", change("path 1", {.order = "front"})},
      {"a shading moved", change("shading", {.move_by = CJXQ_PointF{-30, 50}})},
      {"a shading without its clip", change("shading", {.remove_clip = true})},
      {"all deleted", change("object", {.remove = true})},
      {"a shape dragged", [=](Host& host) { host.Drag(0, kShape, kShape + CJXQ_PointF{40, 30}); }},
      {"several aligned",
       [=](Host& host) {
         select_three(host);
         EXPECT_TRUE(host::AlignSelection(host, editors::PageAlignment::Left, /*on_page=*/false));
       }},
      {"several spaced",
       [=](Host& host) {
         select_three(host);
         EXPECT_TRUE(host::SpaceSelection(host, /*across=*/true, /*on_page=*/true));
       }},
      {"several deleted",
       [=](Host& host) {
         select_three(host);
         host.Press(pdf::key::kDelete);
       }},
      {"a copy pasted",
       [=](Host& host) {
         host.Click(0, kImage);
         host.Press('C', pdf::kCtrlKey);
         host.Click(0, {300, 520});
         host.Press('V', pdf::kCtrlKey);
       }},
      {"words typed",
       [=](Host& host) {
         host.Click(0, kText);
         host.Type(u"Zebu ");
       }},
      {"text in another style",
       format_text({.mask = pdf::text_format::kFontSize | pdf::text_format::kBold | pdf::text_format::kColour,
                    .font_size = 15,
                    .color = 0x0000FF,
                    .bold = true})},
      {"text aligned", format_text({.mask = pdf::text_format::kAlignment, .alignment = 2})},
      {"text underlined", format_text({.mask = pdf::text_format::kUnderline, .underline = true})},
      {"a new text",
       [](Host& host) {
         host::ChooseContentTool(host, host::ContentTool::NewText);
         host.Click(0, {200, 100});
         host.Type(u"Zebu");
       }},
      {"a table's cells merged",
       [](Host& host) {
         EXPECT_EQ(host::EditTable(host, 0, 0, std::array{1, 1, 1, 2},
                                   TableCommandRecord(editors::table_command::kMergeCells)),
                   true);
       }},
  };
  for (const auto& [what, edit] : cases) {
    SCOPED_TRACE(what);
    const test::TestDocument document(PageOfAllKinds());
    Host host(*document);
    host::SetContentEditing(host, true);
    const std::string first = ContentAtRest(host);
    edit(host);
    const std::string changed = ContentAtRest(host);
    EXPECT_NE(changed, first);
    while (host.Undo()) continue;
    EXPECT_EQ(ContentAtRest(host), first);
    while (host.Redo()) continue;
    EXPECT_EQ(ContentAtRest(host), changed);

    const std::string saved = folder.Path("saved.pdf");
    ASSERT_TRUE(host.Save(saved));
    const test::TestDocument reopened(test::ReadFile(saved));
    Host viewer(*reopened);
    ExpectSamePicture(viewer.Draw(0, 1), host.Draw(0, 1));
  }
}

}  // namespace
