#include <gmock/gmock.h>

#include "pdf/sdk/xfa_application.h"
#include "pdf/sdk/xfa_document.h"
#include "pdf/sdk/xfa_page.h"
#include "testing/fake_xfa.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using pdf::XfaLoadResult;
using pdf::XfaRect;
using testing::ElementsAre;

struct Host : pdf::FormHost {
  bool Permits(pdf::OutsideAccess, std::u16string_view target) override { return target == u"allowed"; }
  void OpenUrl(std::u16string_view, bool) override { ++accesses; }
  std::optional<HostFileHandler> OpenFile(std::u16string_view) override {
    return ++accesses, HostFileHandler();
  }
  std::optional<HostFileHandler> Download(std::u16string_view) override {
    return ++accesses, HostFileHandler();
  }
  std::u16string Post(const pdf::WebRequest&) override { return ++accesses, u""; }
  bool Put(const pdf::WebRequest&) override { return ++accesses; }

  int Alert(std::u16string_view, std::u16string_view, pdf::MessageButtons, pdf::MessageIcon) override {
    return 7;
  }
  std::u16string Ask(const pdf::Question&) override { return std::u16string(2500, u'x'); }
  std::optional<int> SetTimer(int milliseconds, std::function<void()>) override { return milliseconds; }
  void KillTimer(int id) override { killed_timers.push_back(id); }
  CJXQ_FloatRect GetPageViewRect(CPDFXFA_Page&) override { return {0, 200, 0, 100}; }

  int accesses = 0;
  std::vector<int> killed_timers;
};

struct Widget : IXFA_Widget {
  IXFA_PageView* GetWidgetPage() const override { return page; }
  XfaRect GetWidgetRect() const override { return {}; }
  int GetRotation() const override { return rotation; }
  unsigned GetMenuItems() const override { return 0; }

  IXFA_PageView* page = nullptr;
  int rotation = 0;
};

// One PDF page, and a form of three.
struct Form {
  explicit Form(const test::FakeXfaSettings& settings = {}) : pdf(OnePage()) {
    auto made = std::make_unique<test::FakeXfaEngine>(settings);
    engine = made.get();
    app.SetXFAEngine(std::move(made));
    xfa.emplace(*pdf, app);
    xfa->AttachSDKDocument(environment);
    result = xfa->LoadXFA();
  }

  static std::string OnePage() {
    test::PdfBuilder builder;
    builder.AddPage("0 0 1 1 re f");
    return builder.Build();
  }

  Host host;
  std::shared_ptr<pdf::FormEnvironment> environment = std::make_shared<test::ScriptedEnvironment>(host);
  test::TestDocument pdf;
  CPDFXFA_App app;
  test::FakeXfaEngine* engine;
  std::optional<CPDFXFA_Document> xfa;
  XfaLoadResult result;
};

TEST(XfaDocument, CountsThePagesOfWhatCouldBeLoaded) {
  const struct {
    test::FakeXfaSettings settings;
    XfaLoadResult result;
    int pages;
  } cases[] = {
      {{}, XfaLoadResult::Loaded, 3},
      {{.is_static = true}, XfaLoadResult::Loaded, 1},
      {{.loads = false}, XfaLoadResult::LoadFailed, 1},
      {{.lays_out = false}, XfaLoadResult::LayoutFailed, 0},
  };
  for (const auto& c : cases) {
    const Form form(c.settings);
    EXPECT_EQ(form.result, c.result);
    EXPECT_EQ(form.xfa->GetPageCount(), c.pages);
  }
}

TEST(XfaPage, IsSharedWhileHeldAndEmptyAfterItsDocument) {
  Form form({.loads = false});
  const auto page = form.xfa->GetPage(0);
  const auto beyond = form.xfa->GetPage(1);
  EXPECT_EQ(form.xfa->GetPage(0), page);
  EXPECT_FALSE(form.xfa->ContainsPage(beyond.get()));
  EXPECT_FALSE(beyond->LoadPage());

  ASSERT_TRUE(page->LoadPage());
  const auto pdf_page = page->SharePDFPage();
  EXPECT_EQ(pdf_page->CountObjects(), 1);
  EXPECT_TRUE(page->LoadPage() && page->SharePDFPage() == pdf_page);

  form.xfa.reset();
  EXPECT_FALSE(page->LoadPage() || beyond->LoadPage());
  EXPECT_FALSE(pdf_page->GetXFAPage());
}

TEST(XfaPage, TurnsAndForgetsItsView) {
  Form form;
  const auto page = form.xfa->GetPage(2);
  page->SetupDisplay(1);
  EXPECT_EQ(page->GetDisplayWidth(), 800);
  EXPECT_EQ(page->GetDisplayMatrix(), (CJXQ_Matrix{0, -1, 1, 0, 0, 600}));

  form.engine->last_form->SetPageCount(2);
  EXPECT_FALSE(page->GetPageView());
  form.engine->last_form->SetPageCount(3);
  EXPECT_NE(form.xfa->GetPage(2), page);
}

TEST(XfaDocument, PlacesAPopupWhereThereIsMoreRoom) {
  const struct {
    const char* what;
    int rotation;
    XfaRect anchor;
    std::optional<XfaRect> popup;
  } cases[] = {
      {"below", 0, {0, 10, 30, 20}, XfaRect{0, 20, 30, 60}},
      {"equal room: above", 0, {0, 40, 30, 20}, XfaRect{0, -40, 30, 40}},
      {"cramped, and past the right edge", 0, {180, 2, 30, 93}, XfaRect{-10, 93, 30, 15}},
      {"upside down", 180, {-5, 10, 30, 20}, XfaRect{-5, -60, 30, 60}},
      {"sideways", 90, {10, 10, 30, 20}, XfaRect{0, 30, 30, 60}},
      {"no room", 0, {0, 0.5, 30, 99}, std::nullopt},
  };
  Form form;
  Widget widget;
  widget.page = form.engine->last_form->GetViewPage(0);
  for (const auto& c : cases) {
    widget.rotation = c.rotation;
    EXPECT_EQ(form.xfa->PlacePopup(widget, {15, 60, c.anchor, {0, 0, 30, 0}}), c.popup) << c.what;
  }
}

TEST(XfaApplication, NothingReachesOutWithoutPermission) {
  for (const auto& [target, accesses] : {std::pair{u"other", 0}, {u"allowed", 5}}) {
    Form form;
    form.xfa->OpenURL(target, false);
    form.xfa->OpenReadStream(target);
    form.app.DownloadURL(target);
    form.app.PostRequestURL({.url = target});
    form.app.PutRequestURL({.url = target});
    EXPECT_EQ(form.host.accesses, accesses);
  }
}

TEST(XfaApplication, BoundsTheHostsAnswersAndOutlastsIt) {
  Form form;
  EXPECT_EQ(form.app.MessageBox(u"", u"", 9, -1), pdf::MessageAnswer::Yes);
  EXPECT_EQ(form.app.Response({}).size(), 1023);
  {
    const auto timers = form.app.GetTimerMgr();
    timers->Start(1, {});
    EXPECT_TRUE(timers->Stop(*timers->Start(2, {})));
    EXPECT_FALSE(timers->Stop(2));
  }
  EXPECT_THAT(form.host.killed_timers, ElementsAre(2, 1));

  const auto timers = form.app.GetTimerMgr();
  form.environment.reset();
  EXPECT_FALSE(timers->Start(1, {}));
  EXPECT_FALSE(form.app.MessageBox(u"", u"", 0, 0));
  EXPECT_EQ(form.xfa->GetCurrentPageIndex(), -1);
}

TEST(HostFile, AsksOnlyForBytesThatExistAndReleasesOnce) {
  constexpr int64_t kSize = 5'000'000'030;
  std::vector<int64_t> asked;
  int releases = 0;
  {
    CPDFSDK_FileStream stream({.release = [&] { ++releases; },
                               .get_size = [] { return kSize; },
                               .read_block =
                                   [&](base::MutableByteSpan buffer, int64_t offset) {
                                     asked = {offset, std::ssize(buffer)};
                                     return true;
                                   }});
    base::Bytes buffer(100);
    stream.SetRange(kSize - 30, 30);
    EXPECT_EQ(stream.ReadBlock(buffer), 30);
    EXPECT_THAT(asked, ElementsAre(kSize - 30, 30));
    EXPECT_FALSE(stream.WriteBlock(buffer));
  }
  EXPECT_EQ(releases, 1);
}

}  // namespace
