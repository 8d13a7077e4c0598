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
  std::optional<int> SetTimer(int milliseconds, std::function<void()>) override {
    return keeps_time ? std::optional(milliseconds) : std::nullopt;
  }
  void KillTimer(int id) override { killed_timers.push_back(id); }
  CJXQ_FloatRect GetPageViewRect(CPDFXFA_Page&) override { return {0, 200, 0, 100}; }

  int accesses = 0;
  bool keeps_time = true;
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

TEST(XfaDocument, KeepsTheTitleThatAScriptGives) {
  Form form;  // its file has no "Info"
  form.xfa->SetDocumentTitle(u"Order");
  EXPECT_EQ(form.xfa->GetDocumentTitle(), u"Order");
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
    const auto timers = form.app.NewAdapterTimerMgr();
    timers->Start(10, {});
    const int second = timers->Start(20, {}).value();
    EXPECT_TRUE(timers->Stop(second) && timers->Stop(second));
    form.host.keeps_time = false;
    EXPECT_TRUE(timers->Stop(timers->Start(30, {}).value()));
  }
  EXPECT_THAT(form.host.killed_timers, ElementsAre(20, 10));

  const auto timers = form.app.NewAdapterTimerMgr();
  form.environment.reset();
  EXPECT_FALSE(timers->Start(1, {}));
  EXPECT_FALSE(form.app.MessageBox(u"", u"", 0, 0));
  EXPECT_EQ(form.xfa->GetCurrentPageIndex(), -1);
}

TEST(XfaExport, ReadsMailAddresses) {
  const struct {
    const char* what;
    std::u16string_view url;
    std::u16string to, cc, bcc, subject, message;
  } cases[] = {
      {"everything",
       u" mailto:a@x.org?cc=b@x.org&CC=c@x.org&subject=Hi%20there&bcc=d@x.org,e@x.org&body=Now&x=1",
       u"a@x.org", u"b@x.org;c@x.org", u"d@x.org;e@x.org", u"Hi there", u"Now"},
      {"the receiver alone", u"MailTo:a@x.org,b@x.org", u"a@x.org;b@x.org", u"", u"", u"", u""},
      {"a line end would start a header", u"mailto:a@x.org?subject=Hi%0D%0ABcc:%20f@x.org", u"a@x.org", u"",
       u"", u"Hi  Bcc: f@x.org", u""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto mail = pdf::MailToInfo(c.url);
    ASSERT_TRUE(mail);
    EXPECT_THAT((std::vector{mail->to, mail->cc, mail->bcc, mail->subject, mail->message}),
                ElementsAre(c.to, c.cc, c.bcc, c.subject, c.message));
  }
  EXPECT_FALSE(pdf::MailToInfo(u"mailto:nobody"));
  EXPECT_FALSE(pdf::MailToInfo(u"http://x.org/?a@b"));
}

struct SendingHost : Host {
  bool Permits(pdf::OutsideAccess, std::u16string_view target) override {
    return target == u"http://x.org" || target == u"a@x.org";
  }
  void SubmitForm(base::ByteSpan data, std::u16string_view) override { sent = base::AsText(data); }
  void SendMail(const pdf::MailRequest& mail) override { sent = "mail " + mail.data; }
  std::optional<HostFileHandler> CreateFile(std::u16string_view) override {
    return HostFileHandler{.write_block = [this](base::ByteSpan bytes, int64_t) {
      sent += base::AsText(bytes);
      return true;
    }};
  }
  int Alert(std::u16string_view message, std::u16string_view, pdf::MessageButtons,
            pdf::MessageIcon) override {
    alert = message;
    return 0;
  }
  std::string sent;
  std::u16string alert;
};

TEST(XfaExport, SendsThePacketsThatAreAskedForWhereTheHostPermitsIt) {
  using Format = pdf::XfaSubmission::Format;
  test::PdfBuilder builder;
  builder.AddPage("");
  std::string packets;
  for (const char* const name : {"preamble", "config", "datasets", "xfdf", "postamble"})
    packets += std::string("(") + name + ")" + builder.AddStream("", std::string("<") + name + ">");
  builder.AddToCatalog("/AcroForm<</XFA[" + packets + "]>>");
  test::TestDocument pdf(builder.Build());
  CPDFXFA_App app;
  auto engine = std::make_unique<test::FakeXfaEngine>();
  test::FakeXfaEngine& form = *engine;
  app.SetXFAEngine(std::move(engine));
  SendingHost host;
  const std::shared_ptr<pdf::FormEnvironment> environment = std::make_shared<test::ScriptedEnvironment>(host);
  CPDFXFA_Document xfa(*pdf, app);
  xfa.AttachSDKDocument(environment);
  ASSERT_EQ(xfa.LoadXFA(), XfaLoadResult::Loaded);
  form.last_form->data = "<live>";

  const struct {
    pdf::XfaSubmission submission;
    std::string sent;
  } cases[] = {
      {{u"http://x.org", Format::Xdp, u""}, "<preamble><config><live><xfdf><postamble>"},
      {{u"http://x.org", Format::Xdp, u"datasets  xfdf"}, "<preamble><live><xfdf><postamble>"},
      {{u"mailto:a@x.org", Format::Xml, u""}, "mail <?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<live>"},
      {{u"http://other.org", Format::Xdp, u""}, ""},
      {{u"http://x.org", Format::Other, u""}, ""},
  };
  for (const auto& c : cases) {
    host.sent.clear();
    EXPECT_EQ(xfa.SubmitXFAData(c.submission), !c.sent.empty());
    EXPECT_EQ(host.sent, c.sent);
  }
  xfa.SubmitXFAData({});
  EXPECT_EQ(host.alert, u"Submit cancelled.");

  xfa.ExportFormData(u"a&b.pdf", /*as_xdp=*/true);
  EXPECT_EQ(host.sent,
            "<preamble><config><live><xfdf>\n<pdf href=\"a&amp;b.pdf\" "
            "xmlns=\"http://ns.adobe.com/xdp/pdf/\"/><postamble>");

  host.sent.clear();
  form.last_form->lacks_value = true;
  EXPECT_FALSE(xfa.SubmitXFAData({u"http://x.org"}));
  EXPECT_EQ(host.sent, "");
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
    EXPECT_FALSE(stream.ReadBlockAt(buffer, kSize - 30));
    EXPECT_TRUE(stream.ReadBlockAt(base::MutableByteSpan(buffer).first(30), kSize - 30));
    EXPECT_THAT(asked, ElementsAre(kSize - 30, 30));
    EXPECT_FALSE(stream.WriteBlock(buffer));
  }
  EXPECT_EQ(releases, 1);
}

}  // namespace
