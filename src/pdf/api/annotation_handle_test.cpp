/*
 * Checks the handle on small PDFs that are built in place and on real files. Results are read back
 * in two ways: from the open document, through its form and pdf::RemovedObjects, and from a saved
 * copy, through SavedNames, which runs qpdf and mutool. For the copies, annotations carry an "NM"
 * as a mark, so that a page's list shows up as a line of names. The last test brings its own form
 * environment and helpers, to count what a refused insertion leaves behind.
 */
#include "pdf/api/annotation_handle.h"

#include <gmock/gmock.h>

#include <sstream>

#include "host/file_writer.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/sdk/form_environment.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

using Handle = CVQZ_PDFAnnotHandle;
using test::WrappedDocument;

// `text` is a whole dictionary, brackets included. The annotation is on no page until a test
// inserts it.
Handle NewAnnotation(CVQZ_PDFDocument& document, std::string_view text) {
  return Handle::Create(document, test::ParseDictionary(text, document.GetDocument()));
}

// Insert and Detach need the annotation list of a loaded page, so the page is pinned to stay
// loaded.
pdf::PagePtr PinnedPage(CVQZ_PDFDocument& document, int index = 0) {
  const pdf::PagePtr page = document.GetPage(index);
  document.PinPage(page);
  return page;
}

// The "NM" of every entry of a page's "Annots", as mutool reads them from a saved copy that qpdf finds sound.
std::vector<std::string> SavedNames(CVQZ_PDFDocument& document, const test::ScratchFolder& folder) {
  const std::string saved = folder.Path("saved.pdf");
  EXPECT_TRUE(host::SaveDocument(*document.GetDocument(), saved));
  // The redirection puts qpdf's error output into the failure message.
  const test::CommandResult check = test::RunCommand("qpdf --check " + saved + " 2>&1");
  EXPECT_EQ(check.status, 0) << check.output;
  // Prints one line a page. An entry that is null or has no "NM" gives "?", and a space follows
  // each, so [a 7 b] prints as "a ? b ".
  test::WriteFile(folder.Path("names.js"), R"(
    var file = new PDFDocument(scriptArgs[0]);
    for (var page = 0; page < file.countPages(); page++) {
      var annots = file.findPage(page).Annots, line = "";
      for (var i = 0; annots && i < annots.length; i++) line += (annots[i] && annots[i].NM || "?") + " ";
      print(line);
    })");
  std::istringstream output(test::RunCommand("mutool run " + folder.Path("names.js") + " " + saved).output);
  std::vector<std::string> pages;
  // A page without annotations gives an empty line, which is kept, so that an index in the result
  // is that of the page.
  for (std::string line; std::getline(output, line);) pages.push_back(line);
  return pages;
}

// The four annotations are direct and so share the number 0. The 7 among them is an entry without
// a position.
TEST(AnnotHandle, TellsDirectAnnotationsApart) {
  test::PdfBuilder pdf;
  pdf.AddPage("", "/Annots[<</NM(a)>> 7 <</NM(b)>> <</NM(c)>> <</NM(d)>>]");
  pdf.AddPage("");
  WrappedDocument document(pdf.Build());
  const pdf::PagePtr page = PinnedPage(document);
  // The number 0 singles out no annotation, so nothing is found by it.
  EXPECT_FALSE(page->FindAnnotByObjNum(0).HasDictionary());
  Handle a = page->GetAnnot(0), b = page->GetAnnot(1), c = page->GetAnnot(2);
  EXPECT_FALSE(a.Equals(b));

  EXPECT_TRUE(c.Delete());
  EXPECT_TRUE(b.Detach());
  // Index 5 is past the end of the empty page, so b lands at 0.
  EXPECT_EQ(b.Insert(PinnedPage(document, 1), 5), 0);
  // The entries are now [a 7 d]. Position 1 is that of d, at entry 2, so e goes in after the 7.
  EXPECT_EQ(NewAnnotation(document, "<</NM(e)>>").Insert(page, 1), 1);
  EXPECT_THAT(SavedNames(document, document.folder), testing::ElementsAre("a ? e d ", "b "));
}

TEST(AnnotHandle, EditsOfRealFilesAreSaved) {
  SKIP_WITHOUT_SHARED_FILES();
  for (const char* name : {"pdfbox--AnnotationTypes-d40141.pdf", "pdfjs--ZapfDingbats-f0d3d1.pdf",
                           "qpdf--appearances-1-rotated-ab4ded.pdf", "pdfplumber--annotations-ad2a4e.pdf"}) {
    SCOPED_TRACE(name);
    WrappedDocument document(test::ReadFile(test::CorpusFile(name)));
    const int last = document.GetPageCount() - 1;
    // What each page is to hold at the end. Every change to the document below is made here as
    // well.
    std::vector<std::vector<std::string>> names(last + 1);
    int serial = 0;
    for (int index = 0; index <= last; ++index) {
      const pdf::PagePtr page = PinnedPage(document, index);
      for (int i = 0; i < page->GetAnnotCount(); ++i) {
        // The numbers run on from page to page, so that names differ between pages too.
        page->GetAnnot(i).GetDict()->SetStringFor("NM", names[index].emplace_back(std::to_string(serial++)));
      }
    }
    const auto fullest = std::ranges::max_element(names, {}, &std::vector<std::string>::size);
    const pdf::PagePtr page = document.GetPage(fullest - names.begin());
    // The caller then takes the annotation off the page, so the next call finds another one at 0.
    const auto take_first = [&] {
      const Handle first = page->GetAnnot(0);
      std::erase(*fullest, first.GetDict()->GetStringFor("NM"));
      return first;
    };
    // Three annotations are taken from this page, and the first may take its popup along.
    ASSERT_GE(fullest->size(), 4);

    Handle deleted = take_first();
    // Looked up before Delete, which empties the handle.
    if (const auto* popup = deleted.GetDict()->GetDictFor("Popup"))
      std::erase(*fullest, popup->GetStringFor("NM"));
    EXPECT_TRUE(deleted.Delete());
    EXPECT_TRUE(take_first().Detach());
    Handle moved = take_first();
    // Insert appends by default, so the name goes to the end, even if this is the page it came
    // from.
    names[last].push_back(moved.GetDict()->GetStringFor("NM"));
    EXPECT_TRUE(moved.Detach(pdf::KeepRemoved::Yes));
    // The moved name is already counted: with four names the position is 3.
    EXPECT_EQ(moved.Insert(document.GetPage(last)), std::ssize(names[last]) - 1);
    EXPECT_EQ(NewAnnotation(document, "<</Subtype/Square/Rect[0 0 9 9]/NM(new)>>").Insert(page, 0), 0);
    fullest->insert(fullest->begin(), "new");

    std::vector<std::string> expected(last + 1);
    // Built in the form that SavedNames gives, with a space after each name.
    for (int index = 0; index <= last; ++index) {
      for (const std::string& annotation : names[index]) expected[index] += annotation + " ";
    }
    EXPECT_EQ(SavedNames(document, document.folder), expected);
  }
}

TEST(AnnotHandle, DeletingTakesThePopupAndOnlyWhatNobodyElseUses) {
  test::PdfBuilder pdf;
  const std::string shared_icon = pdf.AddStream("", "shared icon");
  const std::string own_icon = pdf.AddStream("", "own icon");
  const std::string popup = pdf.Add("<</Subtype/Popup/NM(popup)>>");
  const std::string note = pdf.Add("<</NM(secret)/Popup " + popup + "/MK<</I " + own_icon + ">>>>");
  const std::string button = pdf.Add("<</Subtype/Widget/FT/Btn/MK<</I " + shared_icon + ">>>>");
  const std::string reply = pdf.Add("<</NM(reply)/IRT " + note + "/MK<</I " + shared_icon + ">>>>");
  pdf.AddPage("", "/Annots[" + popup + " " + note + " " + button + " " + reply + "]");
  pdf.AddToCatalog("/AcroForm<</Fields[" + button + "]>>");
  WrappedDocument document(pdf.Build());
  const pdf::PagePtr page = PinnedPage(document);

  // Position 1 is the note. Its popup, at 0, goes with it, so that position 0 is the button in the
  // next line.
  EXPECT_TRUE(page->GetAnnot(1).Delete());
  EXPECT_TRUE(page->GetAnnot(0).Delete());
  const auto& removed = document.GetDocument()->GetService<pdf::RemovedObjects>();
  // Reads the object number off the front of a reference: "12 0 R" gives 12.
  const auto number = [](const std::string& reference) {
    return static_cast<uint32_t>(std::stoul(reference));
  };
  // The note alone used the first icon, while the reply still shows the second.
  EXPECT_TRUE(removed.IsExcluded(number(own_icon)));
  EXPECT_FALSE(removed.IsExcluded(number(shared_icon)));
  EXPECT_THAT(SavedNames(document, document.folder), testing::ElementsAre("reply "));
  EXPECT_TRUE(document.GetDocument()->GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields")->empty());
  const std::string saved = test::ReadFile(document.folder.Path("saved.pdf"));
  // Finding this text shows that streams are saved as plain bytes, without which the next check
  // would prove little.
  EXPECT_THAT(saved, testing::HasSubstr("shared icon"));
  // The note has to be gone from the file although the reply's "IRT" leads to it.
  EXPECT_THAT(saved, testing::Not(testing::ContainsRegex("own icon|secret")));
}

TEST(AnnotHandle, SignatureFlagsFollowTheFields) {
  test::PdfBuilder pdf;
  pdf.AddPage("");
  WrappedDocument document(pdf.Build());
  // To be called only after the first insertion, which makes the form.
  const auto fields_and_flags = [&] {
    const CJXQPDF_Dictionary& form = *document.GetDocument()->GetRoot()->GetDictFor("AcroForm");
    return std::pair<int, int>(form.GetArrayFor("Fields")->size(), form.GetIntegerFor("SigFlags"));
  };
  Handle empty = NewAnnotation(document, "<</Subtype/Widget/FT/Sig>>");
  Handle filled = NewAnnotation(document, "<</Subtype/Widget/FT/Sig/V<<>>>>");
  empty.Insert(PinnedPage(document));
  // A field without a value sets only 1, for signatures that exist.
  EXPECT_EQ(fields_and_flags(), std::pair(1, 1));
  filled.Insert(PinnedPage(document));
  // The value adds 2, for append only, which makes 3.
  EXPECT_EQ(fields_and_flags(), std::pair(2, 3));
  filled.Detach();
  // The flags are worked out anew from the field that is left, which has no value.
  EXPECT_EQ(fields_and_flags(), std::pair(1, 1));
  empty.Detach();
  EXPECT_EQ(fields_and_flags(), std::pair(0, 0));
}

// Each case closes the dictionary of the tested annotation and may add a second one. What the two
// share has to stay: in the second case both lead to stream 4, so only the appearance 3 and the
// file specification 6 are excluded.
TEST(AnnotHandle, FilesAndMediaAreExcludedWhileDetached) {
  // Object 3 is an appearance, 4 and 5 are streams, 6 is a file specification that embeds 4.
  const std::pair<const char*, std::vector<uint32_t>> cases[] = {
      {"/Subtype/FileAttachment/FS 6 0 R>>", {3, 4, 6}},
      {"/Subtype/FileAttachment/FS 6 0 R>> <</Subtype/FileAttachment/FS<</EF<</F 4 0 R>>>>>>", {3, 6}},
      {"/Subtype/FileAttachment/FS 6 0 R>> <</Subtype/Text/AP<</N 3 0 R>>>>", {4, 6}},
      {"/Subtype/Sound/Sound 4 0 R>> <</Subtype/Sound/Sound 5 0 R>>", {3, 4}},
      {"/Subtype/Sound/Sound 4 0 R>> <</Subtype/Sound/Sound 4 0 R>>", {3}},
      {"/Subtype/Movie/Movie<</F 6 0 R>>>>", {3, 4}},
      {"/Subtype/Screen/A<</S/Rendition/R<</S/SR/R[<<>> <</C<</D 6 0 R>>>>]>>>>>>", {3, 4}},
      {"/Subtype/Screen/A<</S/URI>>>>", {}},
      {"/Subtype/RichMedia/RichMediaContent<</Assets<</Names[(a) 6 0 R]>>>>>>", {3, 4}},
      {"/Subtype/Text>>", {}},
  };
  for (const auto& [entries, numbers] : cases) {
    SCOPED_TRACE(entries);
    test::PdfBuilder pdf;
    // The numbers in the cases rest on this order: three streams, and then the file specification
    // as 6.
    for (int i = 0; i < 3; ++i) pdf.AddStream("", "");
    pdf.Add("<</EF<</F 4 0 R>>>>");
    // The dictionary is left open here, because `entries` closes it.
    pdf.AddPage("", std::string("/Annots[<</AP<</N 3 0 R>>") + entries + "]");
    WrappedDocument document(pdf.Build());
    const auto excluded = [&] {
      // In rising order, like the numbers of the cases, because the vectors are compared element
      // by element.
      std::vector<uint32_t> found{3, 4, 5, 6};
      const auto& removed = document.GetDocument()->GetService<pdf::RemovedObjects>();
      std::erase_if(found, [&](uint32_t number) { return !removed.IsExcluded(number); });
      return found;
    };
    Handle annotation = PinnedPage(document)->GetAnnot(0);
    annotation.Detach();
    EXPECT_EQ(excluded(), numbers);
    annotation.Insert(document.GetPage(0));
    // Insert takes back the exclusions without asking who else uses the objects.
    EXPECT_THAT(excluded(), testing::IsEmpty());
  }
}

TEST(AnnotHandle, MediaOfAnAnnotationThatStandsOnTwoPagesStayInUse) {
  test::PdfBuilder pdf;
  const std::string sound = pdf.AddStream("/Type/Sound", "");
  const std::string annotation = pdf.Add("<</Subtype/Sound/Sound " + sound + ">>");
  for (int i = 0; i < 2; ++i) pdf.AddPage("", "/Annots[" + annotation + "]");
  WrappedDocument document(pdf.Build());
  Handle handle = PinnedPage(document)->GetAnnot(0);
  // The place on its own page counts 1 and the one on the other page 2, which makes 3.
  EXPECT_EQ(handle.IsMediaShared(), pdf::MediaSharing::AnnotationRepeated);
  handle.Detach();
  // The second page still lists the annotation, which counts 2 on its own, and so the sound is
  // kept.
  EXPECT_FALSE(document.GetDocument()->GetService<pdf::RemovedObjects>().IsExcluded(std::stoi(sound)));
}

TEST(AnnotHandle, AWidgetWhoseNameIsRefusedLeavesNoTrace) {
  // Keeps count of what the form has been told, so that a step that is not undone shows up.
  struct Forms : pdf::FormEnvironment {
    Forms(pdf::FormHost& host, CJXQPDF_Document& document) : FormEnvironment(host), document(document) {}
    CJXQPDF_Array& Fields() { return *document.GetRoot()->GetDictFor("AcroForm")->GetArrayFor("Fields"); }
    // Adds the widget without looking for it first, so an entry left from a refused insertion
    // would make two.
    void AddField(CJXQPDF_Dictionary& widget) override {
      Fields().AddReference(&document, widget.GetObjNum());
    }
    // Insertions less removals: 0 after a refusal means that the removal was reported as well.
    void OnAnnotInserted(IJXQ_Page&, CJXQPDF_Annot&, int) override { ++shown; }
    void OnAnnotRemoved(IJXQ_Page&, CJXQPDF_Annot&) override { --shown; }
    CJXQPDF_Document& document;
    int shown = 0;
  };
  struct Holder : pdf::FormFillHolder {
    explicit Holder(CJXQPDF_Document& document) : forms(std::make_shared<Forms>(host, document)) {}
    std::shared_ptr<pdf::FormEnvironment> ShareEnvironment() override { return forms; }
    // `host` stands before `forms`, since members are made in that order and the environment takes
    // a reference to it.
    pdf::FormHost host;
    std::shared_ptr<Forms> forms;
  };
  struct Helpers : pdf::DocumentHelpers {
    std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument& document) override {
      return std::make_unique<Holder>(*document.GetDocument());
    }
    // Refuses every name but one, as though other fields had them.
    bool SetFieldFullName(const Handle&, std::u16string_view name) override { return name == u"free"; }
  } helpers;

  test::PdfBuilder pdf;
  pdf.AddPage("");
  pdf.AddToCatalog("/AcroForm<</Fields[]>>");
  // `helpers` is declared earlier and so outlives the document that is given it.
  WrappedDocument document(pdf.Build(), helpers);
  const pdf::PagePtr page = PinnedPage(document);
  // The cast holds because MakeFormFillHolder above makes nothing but a Holder.
  Forms& forms = *static_cast<Holder&>(document.GetFormFillEnvironment()).forms;
  // Annotations on the page, annotations the form knows of, and fields. The three are equal while
  // page and form are in step.
  const auto counts = [&] {
    return std::array<int, 3>{page->GetAnnotCount(), forms.shown, int(forms.Fields().size())};
  };

  Handle widget = NewAnnotation(document, "<</Subtype/Widget/FT/Tx/FullNameT(taken)>>");
  EXPECT_EQ(widget.Insert(page), -1);
  EXPECT_THAT(counts(), testing::Each(0));
  // After a refusal the widget can be renamed and inserted through the same handle.
  widget.GetDict()->SetStringFor("FullNameT", "free");
  EXPECT_EQ(widget.Insert(page), 0);
  EXPECT_THAT(counts(), testing::Each(1));
  // The entry has served its purpose once the field has the name.
  EXPECT_FALSE(widget.GetDict()->KeyExist("FullNameT"));
}

}  // namespace
