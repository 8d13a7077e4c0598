/*
 * Checks that changes to the content of a page can be undone, done again and saved without a
 * difference between screen and file. Named changes are made through a scripted host on a page
 * with many kinds of objects: one by one, in random order, with both text tools and inside forms.
 * Pages are compared as generated content or as pictures, and both ways end what is being edited
 * first. A random run that fails is cut down to the changes its fault needs. Other tests build
 * small documents of their own for tables, marks, fonts and deleted pictures.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <random>
#include <vector>

#include "base/utf8.h"
#include "editors/manager/edit_manager.h"
#include "editors/page_objects/shape_object.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "host/session/stamps.h"
#include "host/session/table_edits.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/page_view.h"
#include "pdf/writing/content_generator.h"
#include "testing/files.h"
#include "testing/growing_text.h"
#include "testing/pdf_builder.h"
#include "testing/picture_files.h"
#include "testing/random_seeds.h"
#include "testing/test_document.h"

namespace {

// Where that content stands.
enum class Holder { Page, Form, FormInForm, FormDrawnTwice, FormOfTwoPages };

// Two lines of text, two shapes, an image, a shading and a table.
std::string PageOfAllKinds(Holder holder = Holder::Page) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  const std::string image =
      pdf.AddStream("/Type/XObject/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB",
                    "\x10\x20\xF0\xF0\x20\x10");
  const std::string shading = pdf.Add(
      "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[300 0 380 0]/Function<</FunctionType 2/Domain[0 1]"
      "/C0[1 0 0]/C1[0 1 0]/N 1>>>>");
  // The click points of the changes depend on these places: 120, 553 is in the first line of the
  // text, 90, 430 is the middle of the red shape, 200, 430 the middle of the slanting line and 90,
  // 320 the middle of the image. The table has two rows of 20 and two columns of 100.
  const std::string content =
      "BT /F 12 Tf 50 550 Td (Over the hills and far away the) Tj 0 -14 Td (zebus graze all day.) Tj ET\n"
      "q 1 0 0 rg 2 w 50 400 80 60 re B Q\nq 0 0 1 RG 3 w 160 400 m 240 460 l S Q\n"
      "q 80 0 0 40 50 300 cm /Im Do Q\nq 300 300 80 60 re W n /Sh sh Q\n"
      "1 w 50 200 m 250 200 l S 50 220 m 250 220 l S 50 240 m 250 240 l S 50 200 m 50 240 l S 150 200 m "
      "150 240 l S 250 200 m 250 240 l S\n"
      "BT /F 10 Tf 55 226 Td (North) Tj 100 0 Td (12) Tj ET BT /F 10 Tf 55 206 Td (South) Tj 100 0 Td (34) "
      "Tj ET";
  const std::string resources =
      "/Resources<</Font<</F " + font + ">>/XObject<</Im " + image + ">>/Shading<</Sh " + shading + ">>>>";
  constexpr std::string_view kPageBox = "/MediaBox[0 0 400 600]";
  if (holder == Holder::Page) {
    pdf.AddPage(content, std::string(kPageBox) + resources);
    return pdf.Build();
  }
  constexpr std::string_view kForm = "/Type/XObject/Subtype/Form/BBox[0 0 400 600]";
  // The form has resources of its own, so its content finds the font, the image and the shading
  // wherever it is drawn.
  std::string form = pdf.AddStream(std::string(kForm) + resources, content);
  if (holder == Holder::FormInForm) {
    form = pdf.AddStream(
        std::string(kForm) + "/Resources<</Font<</F " + font + ">>/XObject<</X " + form + ">>>>",
        "/X Do BT /F 12 Tf 50 500 Td (They say good night to each other.) Tj ET");
  }
  const std::string entries = std::string(kPageBox) + "/Resources<</XObject<</X " + form + ">>>>";
  // The second drawing is .3 of the size and stands at the right. It begins with a green fill,
  // which a form takes over from the page, so the text, which sets no colour, looks different
  // there although the objects are the same.
  pdf.AddPage(holder == Holder::FormDrawnTwice ? "/X Do 0 .5 0 rg .3 0 0 .3 270 0 cm /X Do" : "/X Do",
              entries);
  // Both pages refer to one stream, so writing into it for one page would show on the other.
  if (holder == Holder::FormOfTwoPages) pdf.AddPage("/X Do", entries);
  return pdf.Build();
}

// What the page would be saved as, with nothing selected.
std::string ContentAtRest(host::ScriptedHost& host) {
  CPDFSDK_ViewPage& view = host.OpenPage(0);
  CJXQPDF_EditManager& manager = FormFillEnvGetEditManager(host.GetEnvironment());
  manager.OpenPage(view);
  // The focus goes first, as a text that is being edited could otherwise differ from what the page
  // holds at rest.
  manager.DropFocus(&view, /*keep_hover=*/false);
  return CJXQPDF_ContentGenerator(view.PageViewGetPDFPage()).GetContentText();
}

// The screen, as somebody sees it who has put the tools aside.
std::vector<pdf::Argb> PictureAtRest(host::ScriptedHost& host, int page = 0) {
  // Turning the tools off ends whatever was being edited. Editing is on afterwards even if it was
  // off before, so callers continue in that mode.
  host::SetContentEditing(host, false);
  std::vector<pdf::Argb> picture = test::PixelsOf(host.Draw(page, 1));
  host::SetContentEditing(host, true);
  return picture;
}

// But for some pixels at edges, since files round their numbers.
bool IsSamePicture(const std::vector<pdf::Argb>& a, const std::vector<pdf::Argb>& b) {
  // A pixel counts as different when red, green or blue is more than 64 away: 16 against 80 still
  // passes, 16 against 81 does not. Alpha, in the upper eight bits, is left out. Up to 10 such
  // pixels are allowed in the whole picture, whatever its size.
  constexpr int kVisible = 64, kMaxPixels = 10;
  const auto differ = [](pdf::Argb x, pdf::Argb y) {
    return std::ranges::any_of(std::array{0, 8, 16}, [&](int shift) {
      return std::abs(static_cast<int>(x >> shift & 0xFF) - static_cast<int>(y >> shift & 0xFF)) > kVisible;
    });
  };
  int count = 0;
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) count += differ(a[i], b[i]);
  return a.size() == b.size() && count <= kMaxPixels;
}

using Host = host::ScriptedHost;

// One thing a user can do. The name is shown in failures and also serves to pick changes from the
// list. `make` may be empty, which one test uses for a step that checks the saved file.
struct Change {
  const char* what;
  std::function<void(Host&)> make;
};

// What a user can do to that page. `picture` is a file.
std::vector<Change> AllChanges(const std::string& picture) {
  using Edit = host::ObjectEdit;
  const auto change = [](std::string_view what, Edit edit) {
    // The closure copies the view and the edit. The view stays valid because the names passed
    // below are literals.
    return [=](Host& host) { host::EditObjects(host, 0, what, edit); };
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
      host.SetTextFormat(format);
    };
  };
  // The changes check nothing themselves, since in a random order an image may be gone before it
  // is to be moved. A new entry alters what the seeds choose, because the index is taken modulo
  // the size of the list.
  return {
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
       [=](Host& host) {
         host::AddPicture(host, 0, picture, {300, 350, 450, 500});
       }},
      {"paths filled", change("path 1", {.fill = 0x00FF00})},
      {"paths drawn otherwise", change("path 2", {.stroke = 0xFF00FF,
                                                  .line_width = 5.0f,
                                                  .dashes = std::vector<float>{6, 3},
                                                  .line_cap = pdf::LineCap::Round,
                                                  .line_join = pdf::LineJoin::Bevel})},
      {"a path in front", change("path 1", {.order = "front"})},
      {"a shading moved", change("shading", {.move_by = CJXQ_PointF{-30, 50}})},
      {"a shading without its clip", change("shading", {.remove_clip = true})},
      {"all deleted", change("object", {.remove = true})},
      {"a shape dragged",
       [=](Host& host) {
         host.Drag(0, kShape, kShape + CJXQ_PointF{40, 30});
       }},
      {"several aligned",
       [=](Host& host) {
         select_three(host);
         host::AlignSelection(host, editors::PageAlignment::Left, /*on_page=*/false);
       }},
      {"several spaced",
       [=](Host& host) {
         select_three(host);
         host::SpaceSelection(host, /*across=*/true, /*on_page=*/true);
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
       format_text({.mask = pdf::text_format::kFontSize | pdf::text_format::kBold | pdf::text_format::kColor,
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
         host::EditTable(host, 0, 0, std::array{1, 1, 1, 2},
                         TableCommandRecord(editors::table_command::kMergeCells));
       }},
  };
}

// The same with the other tool for text, while this one has what it was used for.
std::vector<Change> AllChangesWithTextTool() {
  // Chooses the text tool for one change and then returns to content editing, because the other
  // changes in a mixed list expect that tool.
  const auto with_tool = [](std::function<void(Host&)> change) {
    return [=](Host& host) {
      host.ChooseTextTool();
      change(host);
      host::SetContentEditing(host, true);
    };
  };
  return {
      {"words typed with the text tool", with_tool([](Host& host) {
         host.Click(0, {120, 539});
         host.Type(u"gnus, ");
       })},
      {"a word deleted with the text tool", with_tool([](Host& host) {
         host.Click(0, {100, 553}, 0, 2);
         host.Press(pdf::key::kDelete);
       })},
      {"a cell filled with the text tool", with_tool([](Host& host) {
         // Two clicks select "North", so "West" replaces the word instead of being added to it.
         host.Click(0, {60, 229}, 0, 2);
         host.Type(u"West");
       })},
      {"words replaced", [](Host& host) { host.FindText(0, {.text = u"a", .replacement = u"o"}); }},
      {"a text only clicked", with_tool([](Host& host) {
         // The click alters no word, so opening and leaving the text must not change the picture
         // or the saved file.
         host.Click(0, {120, 553});
       })},
  };
}

class ContentEdits : public testing::Test {
 protected:
  ContentEdits() {
    const std::string picture = folder_.Path("seal.jpg");  // the name says nothing
    test::WriteFile(picture, test::TinyPng{.color_type = 2, .row = "00FF00FF00FF"}.Build());
    changes_ = AllChanges(picture);
  }

  // Draws the saved file in a host of its own and compares its pages with the screen. A failed
  // save gives false, too. As PictureAtRest puts the tools aside, this check also ends an edit
  // that is open, so in a random run it matters where it stands.
  bool IsSavedAsShown(Host& host) const {
    const std::string saved = folder_.Path("saved.pdf");
    if (!host.Save(saved)) return false;
    const test::TestDocument reopened(test::ReadFile(saved));
    Host viewer(*reopened);
    for (int page = 0; page < host.CountPages(); ++page) {
      if (!IsSamePicture(test::PixelsOf(viewer.Draw(page, 1)), PictureAtRest(host, page))) return false;
    }
    return true;
  }

  std::string FaultOf(const std::vector<Change>& changes) const;
  void ExpectNoFaultOfRandomChanges(const char* seeds) const;

  const test::ScratchFolder folder_;
  std::vector<Change> changes_;
};

TEST_F(ContentEdits, EveryChangeCanBeTakenBackAndSaved) {
  std::vector<Change> changes = changes_;
  changes.push_back({"an ellipse added", [](Host& host) {
                       host::AddShape(host, 0, editors::Shape::Ellipse, {300, 350, 450, 500});
                     }});
  constexpr char kGif[] = "GIF89a\1\0\1\0\x80\0\0\xFF\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0;";
  const std::string gif = folder_.Path("dot.png");
  // The bytes contain zeros, so the length comes from sizeof, less the zero that ends the literal.
  // The file is named as a PNG although it holds a GIF, so the kind has to be told from the bytes.
  test::WriteFile(gif, std::string(kGif, sizeof kGif - 1));
  changes.push_back({"a GIF added", [&](Host& host) {
                       host::AddPicture(host, 0, gif, {300, 350, 450, 500});
                     }});
  for (const Change& change : changes) {
    SCOPED_TRACE(change.what);
    const test::TestDocument document(PageOfAllKinds());
    Host host(*document);
    host::SetContentEditing(host, true);
    const std::string first = ContentAtRest(host);
    const CPDFSDK_FormFillDoc& editing = host.GetEnvironment().EnvGetSDKDocument();
    // Opening the page and generating its content must not count as a change.
    EXPECT_FALSE(editing.IsDocumentChanged());
    change.make(host);
    EXPECT_TRUE(editing.IsDocumentChanged());
    const std::string changed = ContentAtRest(host);
    EXPECT_NE(changed, first);
    // Clears the flag, so that the check after the undo proves that undo sets it again: the page
    // then differs from what was saved.
    host.GetEnvironment().SetChanged(false);  // as after saving
    while (host.Undo()) continue;
    EXPECT_TRUE(editing.IsDocumentChanged());
    // One change may take several steps, so undo and redo run until they return false before the
    // contents are compared.
    EXPECT_EQ(ContentAtRest(host), first);
    while (host.Redo()) continue;
    EXPECT_EQ(ContentAtRest(host), changed);
    EXPECT_TRUE(IsSavedAsShown(host));
  }
}

// Neither what was deleted nor a form that another page needs.
TEST_F(ContentEdits, DeletedPicturesAreNotSaved) {
  // The four samples of one byte are also letters, so a search for ZEBU in the bytes of the file
  // tells whether the image is in it.
  const auto picture = [](test::PdfBuilder& pdf, const char* samples) {
    return pdf.AddStream(
        "/Type/XObject/Subtype/Image/Width 4/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray", samples);
  };
  struct Case {
    const char* what;
    std::function<void(test::PdfBuilder&, const std::string& picture)> add_pages;
    bool is_kept = false;
  };
  const Case cases[] = {
      {"on the page",
       [](auto& pdf, auto& image) {
         pdf.AddPage("q 80 0 0 80 50 50 cm /Im Do Q", "/Resources<</XObject<</Im " + image + ">>>>");
       }},
      {"in a form",
       [](auto& pdf, auto& image) {
         const std::string form = pdf.AddStream(
             "/Type/XObject/Subtype/Form/BBox[0 0 200 200]/Resources<</XObject<</Im " + image + ">>>>",
             "q 80 0 0 80 50 50 cm /Im Do Q");
         pdf.AddPage("/Fm Do", "/Resources<</XObject<</Fm " + form + ">>>>");
       }},
      {"in resources that another page shares",
       [](auto& pdf, auto& image) {
         // The second page shares the resources but does not draw the image, so the image must go
         // and its name must leave the shared dictionary.
         const std::string resources = pdf.Add("<</XObject<</Im " + image + ">>>>");
         pdf.AddPage("q 80 0 0 80 50 50 cm /Im Do Q", "/Resources " + resources);
         pdf.AddPage("0 0 9 9 re f", "/Resources " + resources);
       }},
      {"on another page too",
       [](auto& pdf, auto& image) {
         const std::string resources = pdf.Add("<</XObject<</Im " + image + ">>>>");
         for (int i = 0; i < 2; ++i) pdf.AddPage("q 80 0 0 80 50 50 cm /Im Do Q", "/Resources " + resources);
       },
       true},
      {"in a form that another page shows",
       [](auto& pdf, auto& image) {
         // The first page loses the image while the second still draws the form as it was, so the
         // image and its name have to stay in the file.
         const std::string form = pdf.AddStream(
             "/Type/XObject/Subtype/Form/BBox[0 0 200 200]/Resources<</XObject<</Im " + image + ">>>>",
             "q 80 0 0 80 50 50 cm /Im Do Q");
         for (int i = 0; i < 2; ++i) pdf.AddPage("/Fm Do", "/Resources<</XObject<</Fm " + form + ">>>>");
       },
       true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    test::PdfBuilder pdf;
    c.add_pages(pdf, picture(pdf, "ZEBU"));
    const test::TestDocument document(pdf.Build());
    Host host(*document);
    host::SetContentEditing(host, true);
    host::EditObjects(host, 0, "image", {.remove = true});
    const std::string saved = folder_.Path("saved.pdf");
    ASSERT_TRUE(host.Save(saved));
    const std::string without = test::ReadFile(saved);
    EXPECT_EQ(without.find("ZEBU") != std::string::npos, c.is_kept);
    // The image is the first object added, and its number 3 has to survive the saving for this
    // search to find it.
    EXPECT_EQ(without.find("/Im 3 0 R") != std::string::npos, c.is_kept) << "its name in the resources";
    // Undo comes after a save that left the image out, so its data must still be at hand although
    // the file no longer has it.
    ASSERT_TRUE(host.Undo());
    ASSERT_TRUE(host.Save(saved));
    EXPECT_NE(test::ReadFile(saved).find("ZEBU"), std::string::npos);
  }
}

// A mask, a property, the structure tree and the thumbnail tell of pictures too. Some programs shift the
// numbers of the marks in the parent tree.
TEST_F(ContentEdits, NothingElseTellsOfDeletedPictures) {
  // With "null " the entries for the marks 0 and 1 stand at the places 1 and 2 of the list, so
  // taking the number of a mark as its place would find the wrong element.
  for (const std::string shift : {"", "null "}) {
    SCOPED_TRACE(shift);
    constexpr char kPicture[] = "/Subtype/Image/Width 4/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray";
    test::PdfBuilder pdf;
    // What has to go contains ZEBU in capitals, and what has to stay contains GNU without it. The
    // word "Zebus" on the page is not found by the search, which minds capitals.
    const std::string picture = pdf.AddStream(kPicture, "ZEBU"), other = pdf.AddStream(kPicture, "GNU1");
    const std::string thumbnail = pdf.AddStream("/Width 4/Height 1/BitsPerComponent 8", "ZEBU thumbnail");
    const std::string mask = pdf.AddStream("/Subtype/Form/BBox[0 0 200 200]", "0 0 200 200 re f % ZEBU mask");
    const std::string page = pdf.AddPage(
        "/Figure<</MCID 0>>BDC /Words/P BDC q /G gs 80 0 0 80 50 50 cm /Im Do Q EMC EMC\n"
        "/Figure<</MCID 1>>BDC q 20 0 0 20 150 150 cm /Other Do Q BT /F1 12 Tf 20 20 Td (Zebus) Tj ET EMC",
        "/StructParents 0/Thumb " + thumbnail + "/Resources<</XObject<</Im " + picture + "/Other " + other +
            ">>/ExtGState<</G<</SMask<</S/Alpha/G " + mask +
            ">>>>>>/Properties<</P<</ActualText(ZEBU "
            "property)>>>>/Font<</F1<</Subtype/Type1/BaseFont/Helvetica>>>>>>");
    // The table and its figures refer to one another, so their references are taken before the
    // objects exist. The next three Add calls have to come in this order, with no other between
    // them.
    const std::string table = pdf.NextReference(), first = pdf.NextReference(1),
                      second = pdf.NextReference(2);
    // The ActualText speaks of both pictures, so it has to go as a whole, while the Alt text
    // stays.
    pdf.Add("<</S/Table/Alt(GNU table)/ActualText(ZEBU, GNU)/K[" + first + " " + second + "]>>");
    pdf.Add("<</S/Figure/Alt(ZEBU figure)/P " + table + "/K[0<</Type/OBJR/Pg " + page + "/Obj " + picture +
            ">>]>>");
    pdf.Add("<</S/Figure/Alt(GNU figure)/P " + table + "/K 1>>");
    pdf.AddToCatalog("/StructTreeRoot<</K " + table + "/ParentTree<</Nums[0[" + shift + first + " " + second +
                     "]]>>>>");

    const test::TestDocument document(pdf.Build());
    Host host(*document);
    const auto saved = [&] {
      const std::string path = folder_.Path("saved.pdf");
      EXPECT_TRUE(host.Save(path));
      return test::ReadFile(path);
    };
    host::SetContentEditing(host, true);
    for (const char* const gone : {"text 1", "image 1"}) host::EditObjects(host, 0, gone, {.remove = true});
    const std::string without = saved();
    // The message is made only when ZEBU was found, so substr is given a place that exists.
    EXPECT_EQ(without.find("ZEBU"), without.npos) << without.substr(without.find("ZEBU"), 20);
    for (const char* const kept : {"GNU1", "GNU table", "GNU figure"})
      EXPECT_NE(without.find(kept), without.npos) << kept;
    while (host.Undo()) continue;
    const std::string undone = saved();
    for (const char* const back : {"ZEBU mask", "ZEBU figure", "ZEBU, GNU"})
      EXPECT_NE(undone.find(back), undone.npos) << back;
  }
}

TEST_F(ContentEdits, TextIsComposedAndSelectedByThreeClicks) {
  const test::TestDocument document(PageOfAllKinds());
  Host host(*document);
  host::SetContentEditing(host, true);
  const auto count_letters = [&] {
    // Called for its effect: it takes the focus away, so what was typed is in the objects before
    // they are counted.
    ContentAtRest(host);
    int letters = 0;
    for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects())
      letters += object->IsText() ? object->AsText()->CountChars() : 0;
    return letters;
  };
  host.Click(0, {120, 553});
  host.Type(u"a");
  const int before = count_letters();
  host.Click(0, {120, 553});
  // "zh" is what an input method shows before the text is final. "Zebu" takes its place, so four
  // letters are added and not six.
  host.Compose(u"zh", 2);
  host.Type(u"Zebu");
  EXPECT_EQ(count_letters(), before + 4);
  host.Click(0, {120, 553}, 0, 3);
  // The page has before + 4 letters by now, so more than 14 must go, which is more than a single
  // word of the text has.
  host.Press(pdf::key::kDelete);
  EXPECT_LT(count_letters(), before - 10);
}

// Such as one that was added before the file was saved.
TEST_F(ContentEdits, AnEmptyRowWithoutRulesCanBeFilled) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  // The rules stand at 515, 495 and 394, with none between the rows of goods. The empty row can
  // therefore be told only from the steps of the texts: 480, 460, then 420 and 400.
  std::string content = "50 515 m 350 515 l 50 495 m 350 495 l 50 394 m 350 394 l S\n";
  const auto add_row = [&](int y, const char* goods, const char* number, const char* price) {
    const std::string at = " " + std::to_string(y) + " Tm (";
    content += std::string("BT /F 10 Tf 1 0 0 1 55") + at + goods + ") Tj 1 0 0 1 200" + at + number +
               ") Tj 1 0 0 1 300" + at + price + ") Tj ET\n";
  };
  add_row(501, "Goods", "Number", "Price");
  add_row(480, "Paper", "12", "3.60");
  add_row(460, "Pens", "5", "7.50");
  add_row(420, "Stamps", "20", "17.00");
  add_row(400, "Glue", "2", "4.20");
  pdf.AddPage(content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  const test::TestDocument document(pdf.Build());
  Host host(*document);
  host::SetContentEditing(host, true);
  host.Click(0, {70, 443});
  host.Type(u"Clips");
  host::SetContentEditing(host, false);
  std::vector<float> baselines;
  float left = 400;
  for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects()) {
    // Keeps the first column, as the other two begin at 200 and 300.
    if (!object->IsText() || object->GetPaintedBox().left > 100) continue;
    baselines.push_back(object->AsText()->GetTextMatrix().f);
    left = std::min(left, object->AsText()->GetTextMatrix().e);
  }
  std::ranges::sort(baselines, std::greater());
  ASSERT_EQ(baselines.size(), 6u);
  // Counted from the top, the new word is the fourth of six, after 501, 480 and 460. The even
  // steps of 20 put it at 440.
  EXPECT_NEAR(baselines[3], 440, 3);
  EXPECT_NEAR(left, 55, 1) << "of all";
}

TEST_F(ContentEdits, ClicksOnTablesChangeNothing) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  pdf.AddPage(
      "50 540 m 350 540 l 50 520 m 350 520 l 50 500 m 350 500 l 50 540 m 50 500 l 250 540 m 250 500 l "
      "350 540 m 350 500 l S\n"
      "50 492 m 350 492 l 50 470 m 350 470 l 50 461 m 350 461 l 50 440 m 350 440 l 50 492 m 50 440 l "
      "250 492 m 250 440 l 350 492 m 350 440 l S\n"
      "BT /F 10 Tf 55 526 Td (North) Tj 200 0 Td (12) Tj -200 -20 Td (South) Tj 200 0 Td (34) Tj\n"
      "-200 -29 Td (East) Tj 200 0 Td (56) Tj 0 -15 Td (78) Tj -200 -17 Td (West) Tj 200 0 Td (9) Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  const std::string bytes = pdf.Build();
  struct Case {
    const char* what;
    CJXQ_PointF at;
  };
  // The border is the upright rule at 250. The second cell begins at 492, just 8 below the table
  // above. The third spans 461 to 470, so it is 9 high and too low for a line of 10 points.
  const Case cases[] = {{"a border", {250, 480}},
                        {"a cell below the tab of the table above", {200, 487}},
                        {"an empty cell that is lower than a line", {150, 465}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(bytes);
    Host host(*document);
    host::SetContentEditing(host, true);
    const std::string first = ContentAtRest(host);
    host.Click(0, c.at);
    // Compares the generated content and not the picture, so a change that nobody can see counts
    // as well.
    EXPECT_EQ(ContentAtRest(host), first);
  }
}

// Only rules between the rows: what the third row lacks is no part of its text.
TEST_F(ContentEdits, TextForAnEmptyFieldLooksLikeItsColumn) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  const std::string bold =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold/Encoding/WinAnsiEncoding>>");
  std::string content;
  for (int y = 400; y <= 520; y += 20)
    content += "50 " + std::to_string(y) + " m 350 " + std::to_string(y) + " l S ";
  // The third row has nothing in its outer columns, so its own texts do not show which font and
  // place belong there. These have to come from the other rows, where the first column is bold and
  // begins at 55.
  const char* const rows[][3] = {{"8:00", "Registration", "Hall"},
                                 {"9:00", "Welcome", "Room 1"},
                                 {"", "Break", ""},
                                 {"10:00", "Numbers and shapes", "Room 1"},
                                 {"11:00", "Discussion", "Room 2"},
                                 {"12:00", "Closing words", "Hall"}};
  int y = 506;
  for (const auto& row : rows) {
    for (int i = 0; i < 3; ++i) {
      constexpr int kLeft[] = {55, 140, 290};
      content += "BT /" + std::string(i == 0 ? "B" : "F") + " 10 Tf " + std::to_string(kLeft[i]) + " " +
                 std::to_string(y) + " Td (" + row[i] + ") Tj ET ";
    }
    y -= 20;
  }
  pdf.AddPage(content, "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + "/B " + bold + ">>>>");
  const test::TestDocument document(pdf.Build());
  {
    // The host has a scope of its own, so that it is gone before the document is read again below.
    // Commit puts the typed text into the document first.
    Host host(*document);
    host::ChooseContentTool(host, host::ContentTool::NewText);
    host.Click(0, {70, 470});
    host.Type(u"9:45");
    host.Commit();
  }
  const std::vector<std::string> expected = {"Helvetica-Bold 9:45 at 55, 466", "Helvetica Break at 140, 466"};
  std::vector<std::string> row;
  const test::ReopenedPage page(*document);
  for (const auto& object : page.page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    // Keeps the third row: its baseline is 506 - 2 * 20 = 466, and the neighbours are 20 away.
    if (!text || std::abs(text->GetTextMatrix().f - 466) > 5) continue;
    row.push_back(std::string(text->GetFont()->GetBaseFont()) + " " +
                  Utf16ToUtf8String(text->GetUnicodeText()) + " at " +
                  std::to_string(std::lround(text->GetTextMatrix().e)) + ", " +
                  std::to_string(std::lround(text->GetTextMatrix().f)));
  }
  // Sorted downwards, the bold text comes first, because "-" is greater than the space that
  // follows "Helvetica" in the other. The result thus doesn't depend on the order of the objects
  // on the page.
  std::ranges::sort(row, std::greater());
  EXPECT_EQ(row, expected);
}

TEST_F(ContentEdits, EditModeEndsTheDrawingTool) {
  const test::TestDocument document(PageOfAllKinds());
  Host host(*document);
  const CJXQPDF_Page& page = *host.OpenPage(0).PageViewGetPDFPage();
  host.ChooseDrawingTool(static_cast<int>(pdf::ShapeTool::Ellipse));
  host::SetContentEditing(host, true);
  host.Click(0, {90, 320});
  const size_t count = page.CountObjects();
  host.Drag(0, {90, 320}, {200, 280});
  // If the ellipse tool were still chosen, the drag would add an object. Moving the image leaves
  // the count as it is.
  EXPECT_EQ(page.CountObjects(), count);
}

// Makes the changes, takes them back one by one and makes them again. Returns what went wrong, if anything
// did.
std::string ContentEdits::FaultOf(const std::vector<Change>& changes) const {
  const test::TestDocument document(PageOfAllKinds());
  Host host(*document);
  host::SetContentEditing(host, true);
  std::vector<std::vector<pdf::Argb>> pictures = {PictureAtRest(host)};
  for (const Change& change : changes) {
    change.make(host);
    std::vector<pdf::Argb> picture = PictureAtRest(host);
    // A change that leaves the picture exactly as it was adds nothing, so the list holds only
    // steps that can be seen. The pictures are compared here without the tolerance of
    // IsSamePicture.
    if (picture != pictures.back()) pictures.push_back(std::move(picture));
  }
  if (!IsSavedAsShown(host)) return "another picture when saved";
  size_t at = pictures.size() - 1;
  while (host.Undo()) {
    // One change may take several undos, with states between them that aren't in the list, so `at`
    // waits until the picture before it appears. With pictures A, B and C it goes from 2 to 1 at B
    // and to 0 at A. A jump from C to A leaves it at 2, which is reported as picture 1.
    if (at > 0 && IsSamePicture(PictureAtRest(host), pictures[at - 1])) --at;
  }
  if (at > 0) return "undo leads not through picture " + std::to_string(at - 1);
  if (!IsSavedAsShown(host)) return "another picture when saved after all was undone";
  while (host.Redo()) continue;
  return IsSamePicture(PictureAtRest(host), pictures.back()) ? "" : "another picture when done again";
}

// Leaves out what a fault doesn't need.
std::vector<Change> OnlyNeeded(std::vector<Change> changes,
                               const std::function<bool(const std::vector<Change>&)>& is_right) {
  // Goes from the last to the first, so that erasing one doesn't shift those still to be tried. If
  // a fault needs A and C of A, B and C, leaving out either makes all right, so both are kept, and
  // B goes. The list passed in has to show the fault already.
  for (size_t i = changes.size(); i-- > 0;) {
    std::vector<Change> fewer = changes;
    fewer.erase(fewer.begin() + static_cast<ptrdiff_t>(i));
    if (!is_right(fewer)) changes = std::move(fewer);
  }
  return changes;
}

void ContentEdits::ExpectNoFaultOfRandomChanges(const char* seeds) const {
  for (const unsigned seed : test::RandomSeeds(seeds, 20)) {
    // A seed gives the same choices on other platforms, too: the standard fixes the numbers of
    // mt19937, and the remainder is used instead of a distribution, whose results it leaves open.
    std::mt19937 random(seed);
    std::vector<Change> changes;
    for (int i = 0; i < 12; ++i) changes.push_back(changes_[random() % changes_.size()]);
    const auto is_right = [this](const std::vector<Change>& some) { return FaultOf(some).empty(); };
    if (is_right(changes)) continue;
    changes = OnlyNeeded(std::move(changes), is_right);
    std::string list;
    for (const Change& change : changes) list += std::string(change.what) + ", ";
    // The fault is looked up anew for the short list, since it may differ from that of the long
    // one.
    ADD_FAILURE() << "seed " << seed << ": " << list << FaultOf(changes);
  }
}

// Going back leads through all that the page has looked like, in whatever order it was changed.
TEST_F(ContentEdits, ManyChangesCanBeTakenBackOneByOne) {
  ExpectNoFaultOfRandomChanges("RANDOM_CONTENT_EDITS");
}

// Whichever tool made them.
TEST_F(ContentEdits, ToolsTakeTurns) {
  const std::vector<Change> with_text_tool = AllChangesWithTextTool();
  changes_.insert(changes_.end(), with_text_tool.begin(), with_text_tool.end());
  ExpectNoFaultOfRandomChanges("RANDOM_TURNS");
}

// Forms are written when their objects have changed, and again once undo has brought the old ones back.
TEST_F(ContentEdits, TheFileIsWhatTheScreenShowsAfterAnyUndo) {
  const std::vector<Change> with_text_tool = AllChangesWithTextTool();
  changes_.insert(changes_.end(), with_text_tool.begin(), with_text_tool.end());
  const Change draw = {"a shape drawn", [](Host& host) {
                         host.ChooseDrawingTool(static_cast<int>(pdf::ShapeTool::Rectangle));
                         host.Drag(0, {300, 500}, {340, 470});
                       }};
  // Eight copies make the drawn shape come up more often than the changes that are in the list
  // once.
  changes_.insert(changes_.end(), 8, draw);
  // On a document of two pages this is the second one, which draws the same form as the first.
  changes_.push_back({"words typed on the last page", [](Host& host) {
                        host.ChooseTextTool();
                        host.Click(host.CountPages() - 1, {120, 539});
                        host.Type(u"gnus, ");
                      }});
  const Change undo = {"undo", [](Host&host) { host.Undo(); }},
               redo = {"redo", [](Host&host) { host.Redo(); }};
  // A step without a function stands for a check of the saved file.
  const Change save = {"saved", nullptr};
  constexpr std::pair<Holder, const char*> kHolders[] = {
      {Holder::Form, "a form"},
      {Holder::FormInForm, "a form in a form"},
      {Holder::FormDrawnTwice, "a form that is drawn twice"},
      {Holder::FormOfTwoPages, "a form of two pages"}};
  for (const auto& [holder, name] : kHolders) {
    const std::string bytes = PageOfAllKinds(holder);
    const auto is_always_saved = [&](const std::vector<Change>& steps) {
      const test::TestDocument document(bytes);
      Host host(*document);
      for (const Change& step : steps) {
        if (step.make) {
          step.make(host);
        } else if (!IsSavedAsShown(host)) {
          return false;
        }
      }
      return true;
    };
    for (const unsigned seed : test::RandomSeeds("RANDOM_UNDO", 5)) {
      std::mt19937 random(seed);
      std::vector<Change> steps;
      for (int i = 0; i < 8; ++i) {
        // The first step is a change, so that there is something to undo. After it, about a
        // quarter of the steps are undos and a quarter redos, one to four in a row, and half are
        // changes.
        const unsigned kind = i == 0 ? 3 : random() % 4;
        const Change& step = kind == 0 ? undo : kind == 1 ? redo : changes_[random() % changes_.size()];
        steps.insert(steps.end(), kind < 2 ? 1 + random() % 4 : 1, step);
        if (random() % 2 == 0) steps.push_back(save);
      }
      // These undos need not reach the beginning, since one change may take several. The last
      // check is about whatever state they lead to.
      steps.insert(steps.end(), 10, undo);
      steps.push_back(save);
      if (is_always_saved(steps)) continue;
      std::string list;
      for (const Change& step : OnlyNeeded(steps, is_always_saved)) list += std::string(", ") + step.what;
      ADD_FAILURE() << name << ", seed " << seed << list;
    }
  }
}

TEST_F(ContentEdits, ClosedPageHasWhatBothToolsHadOpen) {
  const test::TestDocument document(PageOfAllKinds());
  Host host(*document);
  host.FindText(0, {.text = u"hills", .replacement = u"mountains"});
  const std::vector<pdf::Argb> picture = PictureAtRest(host);
  host.Click(0, {120, 539});
  // The page is closed while a text is still open. The next picture opens it again, so the
  // replaced word has to have reached the document by then.
  host.ClosePage(0);
  EXPECT_TRUE(IsSamePicture(PictureAtRest(host), picture));
}

// The contents that it was made for have been written anew twice.
TEST_F(ContentEdits, AFooterThatIsDoneAgainLiesOnTheGroundOfThePage) {
  test::PdfBuilder pdf;
  // The ground fills the page, so a footer that came to lie beneath it would be hidden.
  pdf.AddPage("1 1 .8 rg 0 0 400 600 re f", "/MediaBox[0 0 400 600]");
  const test::TestDocument document(pdf.Build());
  Host host(*document);
  host.ChooseDrawingTool(static_cast<int>(pdf::ShapeTool::Rectangle));
  host.Drag(0, {100, 500}, {180, 450});
  editors::HeaderFooterSettings settings{.style = {.font_name = u"Helvetica", .size = 20}};
  settings.slots[editors::HeaderFooterSettings::Slot::FooterCentre] = {{.text = u"Draft"}};
  settings.margin_bottom = 36;
  const std::vector<pdf::Argb> without = PictureAtRest(host);
  ASSERT_TRUE(host.GetStamps().headers.AddPageElements(settings));
  const std::vector<pdf::Argb> with_footer = PictureAtRest(host);
  // Makes sure that the footer can be seen, as the comparison at the end would otherwise prove
  // nothing.
  ASSERT_FALSE(IsSamePicture(without, with_footer));
  while (host.Undo()) continue;
  while (host.Redo()) continue;
  EXPECT_TRUE(IsSamePicture(PictureAtRest(host), with_footer));
  EXPECT_TRUE(IsSavedAsShown(host));
}

// They became the letter before them.
TEST_F(ContentEdits, FormattedLettersWithoutUnicodeKeepTheirCodes) {
  test::PdfBuilder pdf;
  // The map gives a, b and c for the codes 44 to 46 in hex. The text also uses 57, which has no
  // Unicode value here.
  const std::string to_unicode = pdf.AddStream(
      "",
      "begincmap 1 begincodespacerange <0000> <FFFF> endcodespacerange 1 beginbfrange <0044> <0046> <0061> "
      "endbfrange endcmap");
  CJXQ_Font face;
  face.LoadSubstitute({.name = u"DejaVu Sans"});
  std::string program(base::AsText(face.GetFontData()));
  // Renames two tables in place with a name of the same length, so the offsets in the font stay
  // right. Without "cmap" and "post" the font can't tell which letter the code 57 stands for,
  // either. The first hit is expected in the directory of tables at the start.
  for (const char* const table : {"cmap", "post"}) program.replace(program.find(table), 4, "none");
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type0/BaseFont/Face/Encoding/Identity-H/ToUnicode " + to_unicode +
              "/DescendantFonts[<</Type/Font/Subtype/CIDFontType2/BaseFont/Face/DW "
              "600/CIDSystemInfo<</Registry(Adobe)"
              "/Ordering(Identity)/Supplement 0>>/FontDescriptor<</Type/FontDescriptor/FontName/Face/Flags "
              "4/FontFile2 " +
              pdf.AddStream("", program) + ">>>>]>>");
  pdf.AddPage("BT /F 12 Tf 50 500 Td <0044004500570046> Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</F " + font + ">>>>");
  const std::string bytes = pdf.Build();
  namespace format = pdf::text_format;
  const CJXQPDF_SectionTextFormat formats[] = {{.mask = format::kColor, .color = 0xFF},
                                               {.mask = format::kBold, .bold = true},
                                               {.mask = format::kFontSize, .font_size = 16}};
  for (const CJXQPDF_SectionTextFormat& wanted : formats) {
    SCOPED_TRACE(wanted.mask);
    const test::TestDocument document(bytes);
    Host host(*document);
    host.ChooseTextTool();
    host.Click(0, {60, 503});
    host.Press('A', pdf::kCtrlKey);
    host.SetTextFormat(wanted);
    host.Commit();
    ASSERT_TRUE(host.Save(folder_.Path("saved.pdf")));
    std::vector<uint32_t> codes;
    // Formatting may cut the text into several objects, so the codes are collected from all of
    // them. 57 must neither vanish nor turn into 45, the code before it.
    for (const auto& object : host.OpenPage(0).PageViewGetPDFPage()->GetObjects())
      if (object->IsText()) std::ranges::copy(object->AsText()->GetCharCodes(), std::back_inserter(codes));
    EXPECT_EQ(codes, (std::vector<uint32_t>{0x44, 0x45, 0x57, 0x46}));
  }
}

// Word processors draw them so.
TEST_F(ContentEdits, UprightRulesInPiecesGrowWithTheirRow) {
  const auto picture_of = [&](bool in_pieces) {
    test::PdfBuilder pdf;
    std::string content;
    // The rows are 24 apart, and the last height, 328, gives the closing rule without a row below
    // it.
    for (const int top : {400, 376, 352, 328}) {
      const std::string y = std::to_string(top);
      content += "72 " + y + " 161 1 re f 152 " + y + " 1 1 re f\n";
      if (top == 328) break;
      for (const char* const x : {"72 ", "152 ", "232 "}) {
        const auto rule = [&](int bottom, int height) {
          content += x + std::to_string(bottom) + " 1 " + std::to_string(height) + " re f\n";
        };
        // Both ways cover the same ground: 6 at the top and 18 below it make the 24 of the single
        // piece. The tables look alike before the row grows, so they have to look alike
        // afterwards.
        in_pieces ? (rule(top - 6, 6), rule(top - 24, 18)) : rule(top - 24, 24);
      }
      content += "BT /F 11 Tf 78 " + std::to_string(top - 16) + " Td (Maps) Tj 80 0 Td (Knots) Tj ET\n";
    }
    pdf.AddPage(
        content,
        "/MediaBox[0 0 400 600]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
    const test::TestDocument document(pdf.Build());
    Host host(*document);
    host::SetContentEditing(host, true);
    const std::vector<pdf::Argb> before = PictureAtRest(host);
    TableCommandRecord height(editors::table_command::kRowHeight);
    height.row_height = 50;
    host::EditTable(host, 0, 0, std::array{1, 1, 1, 1}, height);
    // Proves that the row did grow. Two tables that both stayed as they were would pass the
    // comparison, too.
    EXPECT_NE(PictureAtRest(host), before);
    return PictureAtRest(host);
  };
  EXPECT_TRUE(IsSamePicture(picture_of(/*in_pieces=*/true), picture_of(/*in_pieces=*/false)));
}

// Its line was taken for the page's own, and ended where the longer text had ended.
TEST_F(ContentEdits, UnderlinedTextComesBackWithItsLine) {
  std::vector<Change> changes = changes_;
  // Keeps two changes, which the list has in the order typed, underlined. Reversed, the text is
  // underlined first, and the typing then makes its line longer.
  std::erase_if(changes, [](const Change& change) {
    const std::string_view what = change.what;
    return what != "text underlined" && what != "words typed";
  });
  std::ranges::reverse(changes);
  EXPECT_EQ(FaultOf(changes), "");
}

// The text of two lines leaves a gap between the layers.
TEST_F(ContentEdits, AnOrderIsTheSameWhenItIsDoneAgain) {
  test::PdfBuilder pdf;
  pdf.AddPage(
      "1 1 .8 rg 40 480 200 60 re f 0 g BT /F 12 Tf 50 520 Td (Over the hills) Tj 0 -14 Td (and far away) Tj "
      "ET "
      "1 0 0 rg 40 390 100 60 re f 0 g BT /F 12 Tf 50 430 Td (They say good night) Tj ET",
      "/MediaBox[0 0 400 600]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>");
  for (const std::string_view order : {"front", "forward"}) {
    SCOPED_TRACE(order);
    const test::TestDocument document(pdf.Build());
    Host host(*document);
    const std::vector<pdf::Argb> first = PictureAtRest(host);
    ASSERT_EQ(host::EditObjects(host, 0, "object 1", {.order = order}), 1);
    const std::vector<pdf::Argb> changed = PictureAtRest(host);
    // Makes sure that the new order shows, since undo and redo of a change that nobody sees would
    // pass as well.
    EXPECT_FALSE(IsSamePicture(changed, first));
    host.Undo();
    EXPECT_TRUE(IsSamePicture(PictureAtRest(host), first));
    host.Redo();
    EXPECT_TRUE(IsSamePicture(PictureAtRest(host), changed));
  }
}

TEST_F(ContentEdits, ADeletedTableComesBackBeneathWhatLayOnIt) {
  const test::TestDocument document(PageOfAllKinds());
  Host host(*document);
  TableCommandRecord table(editors::table_command::kInsertTable), color(editors::table_command::kBackground);
  // The page already has a table with the number 0, so the new one is number 1 in the calls below.
  table.position = {260, 200};
  table.row_count = table.column_count = 2;
  color.background = 0xFFEECC;
  constexpr std::array kAll = {1, 1, 2, 2};
  ASSERT_TRUE(host::EditTable(host, 0, 0, {}, table).value_or(false));
  ASSERT_TRUE(host::EditTable(host, 0, 1, kAll, color).value_or(false));
  // The ellipse lies over part of the coloured cells, so the picture would differ if the table
  // came back above it.
  host::AddShape(host, 0, editors::Shape::Ellipse, {250, 350, 150, 210});
  const std::vector<pdf::Argb> picture = PictureAtRest(host);
  host::EditTable(host, 0, 1, kAll, TableCommandRecord(editors::table_command::kDeleteTable));
  EXPECT_FALSE(IsSamePicture(PictureAtRest(host), picture));
  host.Undo();
  EXPECT_TRUE(IsSamePicture(PictureAtRest(host), picture));
}

// Builds a table of three rows of 20 and two columns of 100, from 50, 200 to 250, 260, with the
// given annotations on its page. The tests below count on these sizes when they say how far a mark
// has to go.
static std::string TableWith(const std::string& annotations) {
  test::PdfBuilder pdf;
  std::string content = "1 w";
  for (const char* const y : {"200", "220", "240", "260"})
    content += " 50 " + std::string(y) + " m 250 " + y + " l S";
  content +=
      " 50 200 m 50 260 l S 150 200 m 150 260 l S 250 200 m 250 260 l S BT /F 10 Tf 55 246 Td (North) Tj "
      "100 0 Td (12) Tj -100 -20 Td (South) Tj 100 0 Td (34) Tj -100 -20 Td (East) Tj 100 0 Td (56) Tj ET";
  pdf.AddPage(content,
              "/MediaBox[0 0 400 600]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>"
              "/Annots[" +
                  annotations + "]");
  return pdf.Build();
}

// The line through "South" and the check box lie in the first cell of the second row. A row
// inserted above the first pushes them down by 20, a new first column moves them right by 100, and
// without the first row they go up by 20.
TEST_F(ContentEdits, MarksAndFieldsGoWithTheirCells) {
  struct Case {
    const char* what;
    uint32_t command;
    CJXQ_PointF way;
  };
  const Case cases[] = {{"a row above", editors::table_command::kInsertRowAbove, {0, -20}},
                        {"a column before", editors::table_command::kInsertColumnLeft, {100, 0}},
                        {"the first row deleted", editors::table_command::kDeleteRows, {0, 20}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    const test::TestDocument document(
        TableWith("<</Subtype/StrikeOut/Rect[55 223 82 235]/QuadPoints[55 235 82 235 55 223 82 223]>>"
                  "<</Subtype/Widget/FT/Btn/T(a)/Rect[130 226 138 234]>>"));
    Host host(*document);
    const auto expect_moved = [&](CJXQ_PointF way) {
      constexpr float kRounding = 0.1f;
      const auto& annotations = host.OpenPage(0).GetAnnots();
      // A failure returns from the lambda alone, so the test goes on, but no mark is read beyond
      // the end of the list.
      ASSERT_EQ(annotations.size(), 2);
      EXPECT_NEAR(annotations[0]->GetRect().left, 55 + way.x, kRounding);
      EXPECT_NEAR(annotations[0]->GetRect().bottom, 223 + way.y, kRounding);
      EXPECT_NEAR(annotations[1]->GetRect().left, 130 + way.x, kRounding);
      EXPECT_NEAR(annotations[1]->GetRect().bottom, 226 + way.y, kRounding);
    };
    host::EditTable(host, 0, 0, std::array{1, 1, 1, 1}, TableCommandRecord(c.command));
    expect_moved(c.way);
    // The second time would show marks that drift a little further with each undo and redo.
    for (int i = 0; i < 2; ++i) {
      host.Undo();
      expect_moved({});
      host.Redo();
      expect_moved(c.way);
    }
  }
}

// The row above is as low as at first before its text has lost its lines, and these lie on the note.
TEST_F(ContentEdits, ANoteBelowATextThatGrewIsWhereItWasWhenAllIsDoneAgain) {
  const test::TestDocument document(TableWith("<</Subtype/Text/Rect[100 226 116 250]>>"));
  Host host(*document);
  host::SetContentEditing(host, true);
  // The lower edge at 226 lies in the second row, 220 to 240, while the upper edge at 250 reaches
  // into the first.
  const auto height = [&] { return host.OpenPage(0).GetAnnots().at(0)->GetRect().bottom; };
  host.Click(0, {82, 249});
  host.Type(u" wind and rain, and snow on all the hills");
  const float moved = height();
  EXPECT_LT(moved, 210);
  while (host.Undo()) continue;
  EXPECT_NEAR(height(), 226, 0.1);
  while (host.Redo()) continue;
  EXPECT_NEAR(height(), moved, 0.1);
}

}  // namespace
