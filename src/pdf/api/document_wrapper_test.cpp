/*
 * Opens small PDFs, built in memory, through the wrapper and checks what it answers about open
 * results, passwords, signatures, XFA forms, page handles and host callbacks. File makes the
 * bytes, and WrappedDocument has tried to open them by the time a test looks at it. Where a form
 * must run, XfaHelpers puts a fake engine behind the wrapper, and a test can change its form while
 * the document is open. Two short tests at the end need no document.
 */
#include "pdf/api/document_wrapper.h"

#include <gmock/gmock.h>

#include "editors/page_elements/page_range.h"
#include "editors/section/text_format.h"
#include "pdf/api/document_helpers.h"
#include "pdf/api/page_wrapper.h"
#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_page.h"
#include "testing/fake_xfa.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

using pdf::LoadState;
using pdf::OpenResult;
using pdf::XfaFormType;
using test::WrappedDocument;

// The type that the wrapper reports depends on the engine too: the second catalog counts as Static
// below once the fake engine says so.
constexpr char kStaticForm[] = "/AcroForm<</XFA[]>>";
constexpr char kDynamicForm[] = "/AcroForm<</XFA[]>>/NeedsRendering true";

// Only the page at special_page, counted from 0, gets the entries. Each page draws a single
// rectangle, which the password test counts as its one object.
std::string File(std::string_view catalog = "", int pages = 1, int special_page = 0,
                 std::string_view entries = "") {
  test::PdfBuilder pdf;
  pdf.AddToCatalog(catalog);
  for (int i = 0; i < pages; ++i) pdf.AddPage("0 0 1 1 re f", i == special_page ? entries : "");
  return pdf.Build();
}

// The entry goes in just before the last /Root, so it lands in the dictionary that holds that key,
// and whatever stands before it keeps its byte offset. The content stays unencrypted; the filter's
// name alone tells the cases apart.
std::string EncryptedBy(const std::string& filter) {
  std::string file = File();
  return file.insert(file.rfind("/Root"), "/Encrypt<</Filter/" + filter + ">>");
}

// Tests declare it before their document, since the wrapper keeps a reference to its helpers.
struct XfaHelpers : pdf::DocumentHelpers {
  struct Holder : pdf::FormFillHolder {
    std::shared_ptr<pdf::FormEnvironment> ShareEnvironment() override { return environment; }
    pdf::FormHost host;
    // Made from host, so it must stay declared after it.
    std::shared_ptr<pdf::FormEnvironment> environment = std::make_shared<test::ScriptedEnvironment>(host);
  };

  explicit XfaHelpers(const test::FakeXfaSettings& settings) {
    app.SetXFAEngine(std::make_unique<test::FakeXfaEngine>(settings));
  }
  CPDFXFA_App& GetXfaApp() override { return app; }
  std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument&) override {
    return std::make_unique<Holder>();
  }
  // The cast holds because the constructor installed this very engine. There must be a form
  // already, so call it only after a document with one has been opened.
  test::FakeXfaForm& Form() { return *static_cast<test::FakeXfaEngine*>(app.GetXFAEngine())->last_form; }

  CPDFXFA_App app;
};

TEST(DocumentWrapper, TellsWhyAFileDoesNotOpen) {
  const struct {
    std::string file;
    OpenResult result;
    bool stays_open;
  } cases[] = {
      {File(), OpenResult::Opened, true},
      {"plain text", OpenResult::NoHeader, false},
      {"%PDF-1.4\nnothing follows", OpenResult::Malformed, false},
      {EncryptedBy("Other"), OpenResult::UnknownEncryption, false},
      {EncryptedBy("QRTD_quvel"), OpenResult::RightsManaged, false},
      {File(kDynamicForm), OpenResult::XfaUnavailable, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Describe(c.result));
    WrappedDocument document(c.file);
    EXPECT_EQ(document.GetOpenResult(), c.result);
    // A file that stays open occupies the wrapper, so a second OpenFile gives Failed. One that did
    // not open leaves it free, and the same reason comes back.
    EXPECT_EQ(document.OpenFile(document.path), c.stays_open ? OpenResult::Failed : c.result);
    // The flag serves as the expected count: 1 page if open, otherwise 0.
    EXPECT_EQ(document.GetPageCount(), c.stays_open);
    EXPECT_EQ(document.Close(), c.stays_open ? 0 : 1);
    EXPECT_EQ(document.OpenFile(document.path), c.result);
  }
}

TEST(DocumentWrapper, TakesPasswordsBeforeAndAfterOpening) {
  WrappedDocument document(File());
  // OpenFile would return Failed while the first file is still open.
  document.Close();
  const std::string locked = document.folder.Path("locked.pdf");
  ASSERT_EQ(
      test::RunCommand("qpdf --encrypt user owner 128 --use-aes=y -- " + document.path + " " + locked).status,
      0);

  EXPECT_EQ(document.OpenFile(locked), OpenResult::NeedsPassword);
  EXPECT_EQ(document.OpenWithPassword("wrong"), OpenResult::NeedsPassword);
  EXPECT_FALSE(document.GetDocument());
  ASSERT_EQ(document.OpenWithPassword("user"), OpenResult::Opened);
  // Taken with the user's rights and loaded only at the end, to show that the handle survives the
  // change to the owner's.
  const pdf::PagePtr page = document.GetPage(0);
  EXPECT_FALSE(document.GetDocument()->IsOwner());

  EXPECT_EQ(document.OpenWithPassword("owner"), OpenResult::Opened);
  // A wrong password on an open document is reported but takes nothing away: the owner's rights
  // stay.
  EXPECT_EQ(document.OpenWithPassword("wrong"), OpenResult::NeedsPassword);
  EXPECT_TRUE(document.GetDocument()->IsOwner());
  EXPECT_EQ(pdf::PageLoad(page)->GetEnginePage()->CountObjects(), 1);
}

TEST(DocumentWrapper, FindsSignaturesWhereItLooks) {
  constexpr char kSigned[] = "/Annots[<</Type/Annot/Subtype/Widget/FT/Sig/V<<>>>>]";
  // The flags outweigh the page: 3 is enough without any field, and 1 hides a signed widget. A
  // file of 100 pages is searched in its middle too, one of 101 only near its ends. There index 96
  // is fifth from the end (101 - 96 = 5) and found, while index 95 is sixth and missed.
  const struct {
    const char* what;
    std::string file;
    bool found;
  } cases[] = {
      {"flags say so", File("/AcroForm<</SigFlags 3>>"), true},
      {"flags say not", File("/AcroForm<</SigFlags 1>>", 1, 0, kSigned), false},
      {"field only", File("/AcroForm<</Fields[<</FT/Sig/V<<>>>>]>>"), true},
      {"widget without type", File("", 1, 0, "/Annots[<</Subtype/Widget/FT/Sig/V<<>>>>]"), false},
      {"middle of a short file", File("", 100, 50, kSigned), true},
      {"fifth page from the end of a long one", File("", 101, 96, kSigned), true},
      {"sixth", File("", 101, 95, kSigned), false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(WrappedDocument(c.file).GetSignatureState().has_signature, c.found) << c.what;
}

TEST(DocumentWrapper, AdmitsXfaFormsThatCanRun) {
  using enum pdf::ScriptEngineState;
  // Three pages come from the fake form's layout, one from the PDF itself. A form that does not
  // load still counts as Dynamic but shows the PDF page. Unavailable scripting leaves no form
  // type, refused scripting leaves Static.
  const struct {
    const char* catalog;
    test::FakeXfaSettings engine;
    OpenResult result;
    XfaFormType type;
    int pages;
  } cases[] = {
      {"/AcroForm<<>>/NeedsRendering true", {}, OpenResult::Opened, XfaFormType::None, 1},
      {kDynamicForm, {}, OpenResult::Opened, XfaFormType::Dynamic, 3},
      {kDynamicForm, {.is_static = true}, OpenResult::Opened, XfaFormType::Static, 1},
      {kDynamicForm, {.loads = false}, OpenResult::Opened, XfaFormType::Dynamic, 1},
      {kStaticForm, {.scripts = Unavailable}, OpenResult::ScriptingUnavailable, XfaFormType::None, 1},
      {kStaticForm, {.scripts = Refused}, OpenResult::ScriptingRefused, XfaFormType::Static, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    XfaHelpers helpers(c.engine);
    WrappedDocument document(File(c.catalog), helpers);
    EXPECT_EQ(document.GetOpenResult(), c.result);
    EXPECT_EQ(document.GetXfaFormType(), c.type);
    ASSERT_EQ(document.GetPageCount(), c.pages);
    const pdf::PageLoad last(document.GetPage(c.pages - 1));
    EXPECT_TRUE(last.IsComplete());
    // A laid-out form page is 800 high and the built PDF page 200, so this tells which of the two
    // was loaded.
    EXPECT_EQ(last->GetSize().height, c.pages == 3 ? 800 : 200);
    EXPECT_EQ(last->GetSdkKey()->GetPDFPage(), last->GetEnginePage());
  }
}

TEST(DocumentWrapper, PagesThatAFormDropsBecomeInvalid) {
  XfaHelpers helpers({});
  WrappedDocument document(File(kDynamicForm), helpers);
  const pdf::PagePtr first = document.GetPage(0), last = document.GetPage(2);
  document.PinPage(last);
  // The form shrinks without a call to ReloadPages. The old handle loses its size at once,
  // although it is pinned, and GetPage notices the change by itself.
  helpers.Form().SetPageCount(1);
  EXPECT_EQ(last->GetSize().width, 0);
  EXPECT_FALSE(document.GetPage(2));
  EXPECT_FALSE(last->IsValid());

  helpers.Form().SetPageCount(4);
  EXPECT_EQ(document.GetPage(0), first);
  EXPECT_TRUE(pdf::PageLoad(document.GetPage(3)).IsComplete());
}

TEST(DocumentWrapper, HostCallbacksMayCallBack) {
  WrappedDocument document(File());
  EXPECT_FALSE(document.NotifyPageContentChanged(0));
  // The first callback sets e alone, so the matrix expected below shows that it was handed the
  // identity. The second frees the table in the middle of its own call, which must still finish
  // and count as served.
  document.SetHostCallbacks({.get_page_matrix = [](int page, CJXQ_Matrix& matrix) { matrix.e = page; },
                             .on_content_changed = [&](int) { document.FreeHostCallbacks(); }});
  EXPECT_EQ(document.GetPageMatrix(4), (CJXQ_Matrix{1, 0, 0, 1, 4, 0}));
  EXPECT_FALSE(document.GetPageMatrix(-1));
  EXPECT_FALSE(document.NotifyPageAreaChanged(0, {}));

  EXPECT_TRUE(document.NotifyPageContentChanged(0));
  // The test holds no load of its own, yet the page is loaded after the notification.
  EXPECT_EQ(document.GetPage(0)->GetLoadState(), LoadState::Loaded);
  EXPECT_FALSE(document.GetPageMatrix(0));
}

TEST(SectionTextFormat, ResettingKeepsTheMask) {
  CJXQPDF_SectionTextFormat format{.mask = 1, .font_size = 3};
  format.Reset();
  EXPECT_TRUE(format.mask == 1 && format.font_size == 12);
}

TEST(PageRange, AListOverridesBoundsAndParity) {
  const auto chosen = [](const editors::PageRange& range) {
    std::string marks;
    for (int index = 0; index < 6; ++index) marks += PageRangeContains(range, index) ? 'x' : '.';
    return marks;
  };
  // Numbers count from 1 and indexes from 0, so 2 to 4 marks the indexes 1 to 3. In the next case
  // the odd numbers from 2 on are 3 and 5, hence indexes 2 and 4. The list then picks indexes 0
  // and 4, although their numbers 1 and 5 are odd and 1 lies before the first.
  EXPECT_EQ(chosen({.first_number = 2, .last_number = 4}), ".xxx..");
  EXPECT_EQ(chosen({.first_number = 2, .even_pages = false}), "..x.x.");
  EXPECT_EQ(chosen({.first_number = 2, .odd_pages = false, .indices = {0, 4}}), "x...x.");
}

}  // namespace
