/*
 * Checks the page wrapper against a real document with editors, a form and page text that call
 * back into it. The first tests look at sizes, at the announcement of a loaded page and at turned
 * or cropped pages. The last one performs random steps and compares the wrappers after each with a
 * simple model of which pages exist and how often they are loaded. The helpers carry expectations
 * of their own, in their destructors too, so closing a document also tests something.
 */
#include "pdf/api/page_wrapper.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

#include "base/pause.h"
#include "pdf/api/annotation_handle.h"
#include "pdf/api/document_helpers.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/form.h"
#include "pdf/page/page.h"
#include "pdf/sdk/xfa_application.h"
#include "testing/fake_xfa.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"
#include "testing/wrapped_document.h"

namespace {

using pdf::LoadState;
using test::WrappedDocument;

// The content draws a single path, so the page has one object.
std::string OnePage(std::string_view entries) {
  test::PdfBuilder pdf;
  pdf.AddPage("0 0 1 1 re f", entries);
  return pdf.Build();
}

// Stops the parser whenever it asks, so that a page can stay half parsed over several steps.
struct AlwaysPause : IJXQ_Pause {
  bool NeedToPauseNow() override { return true; }
};

// Editors and a form that call back into the wrappers, as real ones do.
struct Helpers : pdf::DocumentHelpers {
  struct Editor : pdf::PageElementEditor {
    Editor(Helpers& helpers, pdf::PageElement element) : helpers(helpers), element(element) {}
    void OnPageLoaded(CVQZ_PDFPage& page) override {
      // Loads the page again from within the announcement. This would tell the editors without end
      // if the page were marked as announced only afterwards.
      const pdf::PageLoad again(page.shared_from_this());
      helpers.told.push_back(element);
    }
    Helpers& helpers;
    pdf::PageElement element;
  };

  struct Holder : pdf::FormFillHolder {
    // A page still registered here was never reported as unloading.
    ~Holder() override { EXPECT_THAT(views, testing::IsEmpty()); }
    std::shared_ptr<pdf::FormEnvironment> ShareEnvironment() override { return environment; }
    void OnPageInUse(CVQZ_PDFPage& page) override { views.insert(page.GetSdkKey()); }
    void OnPageUnloading(CVQZ_PDFPage& page) override {
      // In an ordinary last unload the count goes from 2 to 3 and back to 2. Without the extra
      // load that Unload takes, a form that gives up a load here could end the page within its own
      // call.
      page.Load();
      page.Unload();
      views.erase(page.GetSdkKey());
    }
    std::set<IJXQ_Page*> views;
    pdf::FormHost host;
    std::shared_ptr<pdf::FormEnvironment> environment = std::make_shared<test::ScriptedEnvironment>(host);
  };

  struct Text : pdf::PageText {
    // Reads the page while the text is being destroyed, so the text has to go before the page it
    // was made from.
    ~Text() override { EXPECT_TRUE(page->GetDocument()); }
    bool Load(CJXQPDF_Page& read) override { return (page = &read); }
    std::unique_ptr<pdf::PageTextFind> MakeFind() override { return std::make_unique<pdf::PageTextFind>(); }
    CJXQPDF_Page* page = nullptr;
  };

  Helpers() {
    // A static form still shows its PDF pages, so their annotations can be compared in XFA
    // documents too.
    app.SetXFAEngine(std::make_unique<test::FakeXfaEngine>(test::FakeXfaSettings{.is_static = true}));
  }
  CPDFXFA_App& GetXfaApp() override { return app; }
  std::unique_ptr<pdf::PageElementEditor> MakeEditor(pdf::PageElement element, CVQZ_PDFDocument&) override {
    return std::make_unique<Editor>(*this, element);
  }
  std::unique_ptr<pdf::FormFillHolder> MakeFormFillHolder(CVQZ_PDFDocument&) override {
    return std::make_unique<Holder>();
  }
  std::unique_ptr<pdf::PageText> MakePageText(CVQZ_PDFDocument&) override { return std::make_unique<Text>(); }

  CPDFXFA_App app;
  std::vector<pdf::PageElement> told;
};

TEST(PageWrapper, KnowsItsSizeWithoutLoading) {
  // A media box without width falls back to A4, and a crop box may have swapped corners and reach
  // beyond the media box. The angles are negative, beyond a full circle and short of a quarter
  // turn.
  const struct {
    const char* entries;
    float width, height;
    int rotation;
  } cases[] = {
      {"/MediaBox[0 0 0 9]", 595, 842, 0},
      {"/MediaBox[0 0 100 50]/CropBox[500 500 10 10]", 90, 40, 0},
      {"/MediaBox[0 0 100 50]/Rotate -90", 50, 100, 3},
      {"/MediaBox[0 0 100 50]/Rotate 450", 50, 100, 1},
      {"/MediaBox[0 0 100 50]/Rotate 45", 100, 50, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    WrappedDocument document(OnePage(c.entries));
    const pdf::PagePtr page = document.GetPage(0);
    EXPECT_EQ(page->GetSize().width, c.width);
    EXPECT_EQ(page->GetSize().height, c.height);
    EXPECT_EQ(page->GetRotation(), c.rotation);
  }
}

TEST(PageWrapper, LoadingTellsEditorsOnceAndLeavesTheDocumentAlone) {
  using enum pdf::PageElement;
  Helpers helpers;
  WrappedDocument document(OnePage("/Annots[<</Subtype/Square/Rect[0 0 9 9]/C[1 0 0]>>]"), helpers);
  // Compared again after the annotation was drawn: an appearance made for display must add no
  // object to the document.
  const uint32_t last_number = document.GetDocument()->GetLastObjNum();
  const pdf::PagePtr page = document.GetPage(0);
  EXPECT_EQ(page->Load(), LoadState::Parsing);
  EXPECT_EQ(page->ContinueLoad(1000), LoadState::Loaded);
  // Nothing is left to parse, and the editors must not be told a second time, or the list below
  // would have six entries.
  EXPECT_EQ(page->ContinueLoad(1000), LoadState::Loaded);
  EXPECT_THAT(helpers.told, testing::ElementsAre(Watermark, Background, HeaderFooter));

  // The square has no appearance of its own, yet one with a single object is there to draw, while
  // the handle still reports none in the dictionary.
  EXPECT_EQ(AnnotGetAppearanceForm(*page->GetAnnot(0).GetAnnot(), *page->GetEnginePage())->CountObjects(), 1);
  EXPECT_FALSE(page->GetAnnot(0).HasNormalAppearance());
  EXPECT_EQ(document.GetDocument()->GetLastObjNum(), last_number);

  page->BeginKeeping();
  // Refused while the page is kept, so the load still counts and the Unload after EndKeeping is
  // the last.
  EXPECT_EQ(page->Unload(), LoadState::Loaded);
  page->EndKeeping();
  EXPECT_EQ(page->Unload(), LoadState::NotLoaded);
}

TEST(PageWrapper, PagesThatAreTurnedOrCroppedStayLoadedAndAreShownSo) {
  WrappedDocument document(OnePage("/MediaBox[0 0 100 50]"));
  const pdf::PagePtr page = document.GetPage(0);
  // Pinning keeps the page loaded on the document's behalf; the test itself never calls Load.
  document.PinPage(page);
  const CJXQPDF_PageObject* const object = page->GetEnginePage()->GetObjects()[0].get();
  page->GetDict()->SetIntegerFor("Rotate", 90);
  page->GetDict()->SetRectFor("CropBox", {.left = 0, .right = 80, .bottom = 0, .top = 50});
  document.ReloadPages();
  // The crop box leaves 80 by 50, and the quarter turn makes it 50 by 80. Turned clockwise, the
  // lower left corner becomes the upper left one, so (0, 0) lands on (0, 80).
  EXPECT_EQ(page->GetEnginePage()->GetPageWidth(), 50);
  EXPECT_EQ(page->GetEnginePage()->GetPageHeight(), 80);
  EXPECT_EQ(page->GetEnginePage()->GetPageMatrix().Transform(CJXQ_PointF{0, 0}), (CJXQ_PointF{0, 80}));
  // The same object as before shows that the page was changed in place and not parsed anew.
  EXPECT_EQ(page->GetEnginePage()->GetObjects()[0].get(), object) << "nothing could be undone";
}

// Does anything in any order, keeps every wrapper and handle it ever got, and compares with a plain model.
class RandomUse {
 public:
  RandomUse(unsigned seed, bool is_xfa) : random_(seed), document_(Build(is_xfa), helpers_) {}

  void Step() {
    // Half of the steps use a page. The page tree changes in about one step of 56, and the
    // document is reopened in about one of 560, so that long histories build up in between.
    switch (Below(14)) {
      case 0:
      case 1:
        return AskForPage();
      case 2:
        return Below(4) == 0 ? ChangePageTree() : void();
      case 3:
        return Below(40) == 0 ? Reopen() : void();
      case 4:
      case 5:
      case 6:
        return UseAnnotation();
      default:
        return UsePage();
    }
  }

  void Check() {
    for (const Held& held : pages_) {
      CVQZ_PDFPage& page = *held.page;
      ASSERT_EQ(page.IsValid(), held.dictionary != nullptr);
      // A pin counts as one load in the model. A page that has gone must have dropped its content
      // however many loads were counted.
      ASSERT_EQ(page.GetEnginePage() != nullptr, held.dictionary && held.loads + held.is_pinned > 0);
      ASSERT_EQ(page.GetPageIndex(), IndexOf(held.dictionary));
      if (!page.GetEnginePage()) continue;
      // A page that is still being parsed may have fewer objects, so the number is compared only
      // at the end.
      if (page.GetLoadState() == LoadState::Loaded) {
        ASSERT_EQ(page.GetEnginePage()->CountObjects(), kPaths);
      }
      // The list has to follow the Annots array entry by entry, also after handles have inserted,
      // detached or deleted annotations.
      const CJXQPDF_Array& entries = *held.dictionary->GetArrayFor("Annots");
      ASSERT_EQ(page.GetAnnotCount(), entries.size());
      for (int i = 0; i < page.GetAnnotCount(); ++i)
        ASSERT_EQ(page.GetAnnot(i).GetDict(), entries.GetDictAt(i));
    }
    // All annotations used here are of subtype Ink, so a handle must report that exactly as long
    // as it has a dictionary, even if its page or document has gone.
    for (const CVQZ_PDFAnnotHandle& handle : handles_)
      ASSERT_EQ(handle.GetSubtype() == "Ink", handle.HasDictionary());
  }

 private:
  static constexpr size_t kPaths = 150;  // enough for the parser to pause

  struct Held {
    pdf::PagePtr page;
    CJXQPDF_Dictionary* dictionary;  // null once the page has gone
    int loads = 0;
    bool is_pinned = false;
  };

  static std::string Build(bool is_xfa) {
    test::PdfBuilder pdf;
    if (is_xfa) pdf.AddToCatalog("/AcroForm<</XFA[]>>");
    std::string content;
    for (size_t i = 0; i < kPaths; ++i) content += "0 0 1 1 re f\n";
    for (int i = 0; i < 4; ++i) {
      // The annotation in the middle is an indirect object and the other two are direct, so both
      // kinds are used.
      pdf.AddPage(content, "/Annots[<</Subtype/Ink>> " + pdf.Add("<</Subtype/Ink>>") + " <</Subtype/Ink>>]");
    }
    return pdf.Build();
  }

  // The bound must not be 0; the page tree therefore always keeps a page.
  int Below(size_t bound) { return static_cast<int>(random_() % bound); }
  CJXQPDF_Dictionary& Tree() { return *document_.GetDocument()->GetRoot()->GetDictFor("Pages"); }
  CJXQPDF_Array& Kids() { return *Tree().GetArrayFor("Kids"); }

  int IndexOf(const CJXQPDF_Dictionary* page) {
    for (int i = 0; page && i < std::ssize(Kids()); ++i) {
      if (Kids().GetDictAt(i) == page) return i;
    }
    return -1;
  }

  void AskForPage() {
    // Goes one beyond either end: with 4 pages the index runs from -1 to 4, and both of these must
    // give no page.
    const int index = Below(Kids().size() + 2) - 1;
    const pdf::PagePtr page = document_.GetPage(index);
    CJXQPDF_Dictionary* dictionary = index < 0 ? nullptr : Kids().GetDictAt(index);
    ASSERT_EQ(page != nullptr, dictionary != nullptr);
    if (!page) return;
    // Pages that have gone have a null dictionary in the model and are not found here. A page
    // known already must come back as the same wrapper.
    const auto known = std::ranges::find(pages_, dictionary, &Held::dictionary);
    if (known == pages_.end()) return pages_.push_back({page, dictionary});
    ASSERT_EQ(page, known->page);
  }

  // Mostly one of the newer wrappers.
  Held* AnyPage() {
    if (pages_.empty()) return nullptr;
    return &pages_[pages_.size() - 1 - Below(Below(4) ? std::min<size_t>(pages_.size(), 5) : pages_.size())];
  }

  void UsePage() {
    Held* held = AnyPage();
    if (!held) return;
    CVQZ_PDFPage& page = *held->page;
    AlwaysPause pause;
    switch (Below(7)) {
      case 0:
      case 1:
        held->loads += page.Load() != LoadState::Failed;
        break;
      case 2:
      case 3:
        if (held->loads == 0 && held->is_pinned) break;  // that load is the document's
        page.Unload();
        // Unloading a page that is not loaded fails, so the model stops at 0.
        held->loads = std::max(held->loads - 1, 0);
        break;
      case 4:
        page.ContinueLoad(&pause);
        break;
      case 5:
        // Refreshing drops the search just made and loads the text again, if the page is
        // completely parsed by then.
        page.GetTextFind(true);
        page.RefreshPageText();
        break;
      default:
        if (Below(6) != 0) break;
        document_.PinPage(held->page);
        // This may be set for a page that has gone as well; Check looks at the dictionary first.
        held->is_pinned = true;
    }
  }

  void UseAnnotation() {
    Held* held = AnyPage();
    if (!held) return;
    // A page that is not loaded gives an empty handle, which is kept too, so the calls below also
    // meet handles of nothing.
    if (handles_.empty() || Below(3) == 0) return handles_.push_back(held->page->GetAnnot(Below(3)));
    CVQZ_PDFAnnotHandle& handle = handles_[handles_.size() - 1 - Below(std::min<size_t>(handles_.size(), 6))];
    switch (Below(8)) {
      case 0:
        handle.Delete();
        break;
      case 1:
      case 2:
        handle.Detach(pdf::KeepRemoved{Below(2) == 0});
        break;
      case 3:
        handles_.push_back(CVQZ_PDFAnnotHandle(handle));
        break;
      case 4:
        if (const pdf::AnnotPtr annot = handle.GetAnnot(); annot && annot->GetPage()) {
          AnnotGetAppearanceForm(*annot, *annot->GetPage());
        }
        break;
      default:
        // The handle may come from another page or still be on one, and the position runs from -1
        // to 3, which can lie past the end.
        handle.Insert(held->page, Below(5) - 1);
    }
  }

  // Moves or removes a page, or adds a copy, which may be a direct dictionary.
  void ChangePageTree() {
    CJXQPDF_Document& document = *document_.GetDocument();
    const int index = Below(Kids().size());
    CJXQPDF_Dictionary* page = Kids().GetDictAt(index);
    if (const int change = Below(3); change == 0 && Kids().size() > 1) {
      for (Held& held : pages_) {
        // Marked before the removal, which may destroy a direct dictionary.
        if (held.dictionary == page) held.dictionary = nullptr;
      }
      Kids().RemoveAt(index);
    } else if (change == 1 && page->GetObjNum() != 0) {
      // Only an indirect page can be moved this way: the document still holds the object while no
      // entry refers to it. A direct one would be lost, so it is copied below instead.
      Kids().RemoveAt(index);
      Kids().InsertAt(Below(Kids().size() + 1), NewPdfReference(&document, page->GetObjNum()));
    } else {
      pdf::ObjectPtr copy = page->Clone();
      // The clone would refer to the same indirect annotation as its source, which would then be
      // on two pages, so it gets annotations of its own.
      copy->GetDict()->SetFor("Annots", test::ParseObject("[<</Subtype/Ink>> <</Subtype/Ink>>]"));
      if (Below(2)) copy = document.AddIndirectObject(std::move(copy))->ReferenceOrClone(&document);
      Kids().InsertAt(Below(Kids().size() + 1), std::move(copy));
    }
    // Count has to match Kids before the document reads the tree again.
    Tree().SetIntegerFor("Count", static_cast<int>(Kids().size()));
    document_.ReloadPages();
  }

  void Reopen() {
    document_.Close();
    // The wrappers stay in the list and must now be invalid, although the same file is opened
    // again.
    for (Held& held : pages_) held.dictionary = nullptr;
    ASSERT_EQ(document_.OpenFile(document_.path), pdf::OpenResult::Opened);
  }

  std::mt19937 random_;
  std::vector<Held> pages_;  // these two outlive the document
  std::vector<CVQZ_PDFAnnotHandle> handles_;
  // Declared before the document, which uses them until it is destroyed.
  Helpers helpers_;
  WrappedDocument document_;
};

TEST(PageWrapper, SurvivesAnyOrderOfUseInADocumentThatChanges) {
  for (unsigned seed = 0; seed < 20; ++seed) {
    // Odd seeds use an XFA form and even ones a plain PDF.
    RandomUse use(seed, /*is_xfa=*/seed % 2);
    for (int step = 0; step < 1000; ++step) {
      use.Step();
      use.Check();
      // A failed ASSERT only leaves the function it stands in, so the loop has to look for
      // failures itself. The seed repeats the run.
      ASSERT_FALSE(HasFailure()) << "seed " << seed << ", step " << step;
    }
  }
}

}  // namespace
