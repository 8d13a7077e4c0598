// These tests load the module itself, as a host does.

#include "orientation/job_manager.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <malloc.h>

#include <QVector>
#include <map>
#include <thread>

#include "base/wide_string.h"
#include "pdf/api/document_wrapper.h"
#include "services/engine_context.h"
#include "services/host_module.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace orientation {
namespace {

using Turns = std::map<int, int>;  // by page

std::string ModulePath() { return test::BuiltFile("libpage_orientation.so"); }

// The declared functions lend only their types here; the address comes from the loaded module.
// Repeated calls of dlopen give the same library.
template <class Function>
Function* Exported(const char* name) {
  return reinterpret_cast<Function*>(dlsym(dlopen(ModulePath().c_str(), RTLD_NOW), name));
}

class Host final : public IHostDocument {
 public:
  explicit Host(const std::string& path) : path_(CJXQ_WideString::FromUTF8(path)) {
    // The getters are those of the test program, so the module works with the program's objects
    // and not with its own. Init may be called here because all members are set before the
    // constructor's body runs.
    manager->Init(0, this,
                  {nullptr, reinterpret_cast<HostHook>(&GetThreadEngineContext),
                   reinterpret_cast<HostHook>(&GetThreadHostModule)});
  }
  ~Host() override { Exported<decltype(DeleteAiRotateLiteMgr)>("DeleteAiRotateLiteMgr")(manager); }

  std::u16string GetFilePath() override {
    // The module asks for the path after it has reset its flag and before it opens the file, so
    // this cancel falls between the two.
    if (cancels_while_opening) manager->Cancel();
    return path_;
  }
  // Not null even before a file is opened; the wrapper then holds no document, which the module
  // has to notice by itself.
  CVQZ_PDFDocument* GetOpenDocument() override { return &document; }
  int32_t GetPageCount() override { return document.GetPageCount(); }

  Turns ScanFile(const ProgressHandler& progress = {}) {
    QVector<RotateItem> items(1);  // which the scan must remove
    int32_t count = -1;
    const ScanResult result = manager->ScanFile(&count, &items, progress);
    // Also catches a failed scan, as kScanFailed equals neither value.
    EXPECT_EQ(result, items.empty() ? kNothingToTurn : kPagesNeedTurning);
    EXPECT_EQ(count, items.size());
    Turns turns;
    for (const RotateItem& item : items) turns[item.pageIndices.at(0)] = item.quarterTurns;
    return turns;
  }

  std::vector<int> ScanOpenDocument(int max_hits) {
    // A list and not a set, so that the order of the calls and any repeated page show.
    std::vector<int> pages;
    const ScanResult result = manager->ScanOpenDocument(max_hits, [&](int page) { pages.push_back(page); });
    EXPECT_EQ(result, pages.empty() ? kNothingToTurn : kPagesNeedTurning);
    return pages;
  }

  // Made by the module's own function, and handed back to the module in the destructor.
  IZPdfAiRotateLiteMgr* const manager = Exported<decltype(GetAiRotateLiteMgr)>("GetAiRotateLiteMgr")();
  CVQZ_PDFDocument document;
  bool cancels_while_opening = false;

 private:
  const std::u16string path_;
};

class JobManager : public testing::Test {
 protected:
  // Pages of text, rotated by 0, 90, 180, 270, 0 ... degrees.
  std::string WriteRotatedPages(int count, std::string_view catalog_entries = "") {
    test::PdfBuilder pdf;
    const std::string font = pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    for (int page = 0; page < count; ++page) {
      std::string content = "BT /F 9 Tf 11 TL 10 190 Td ";
      // The quote operator moves down by the leading of 11 and shows the text, so the 16 lines run
      // from 179 down to 14.
      for (int line = 0; line < 16; ++line) content += "(A line of text that runs level on its page) ' ";
      pdf.AddPage(content + "ET",
                  "/Resources<</Font<</F " + font + ">>>>/Rotate " + std::to_string(page * 90));
    }
    pdf.AddToCatalog(catalog_entries);
    test::WriteFile(folder_.Path("pages.pdf"), pdf.Build());
    return folder_.Path("pages.pdf");
  }

  const test::ScratchFolder folder_;
};

// Any further exported symbol would show up here. The names come sorted, hence the order.
TEST_F(JobManager, ModuleExportsTwoFunctionsAndNothingElse) {
  EXPECT_EQ(test::RunCommand("nm -D --defined-only --format=just-symbols " + ModulePath()).output,
            "DeleteAiRotateLiteMgr\nGetAiRotateLiteMgr\n");
}

TEST_F(JobManager, BothScansFindTheRotatedPages) {
  Host host(WriteRotatedPages(6));
  // The text is level in the page's own space, so the turns undo the rotation: 90 degrees need 3
  // more quarter turns, 180 need 2 and 270 need 1. Pages 0 and 4 are upright.
  EXPECT_EQ(host.ScanFile(), (Turns{{1, 3}, {2, 2}, {3, 1}, {5, 3}}));

  // The host has opened nothing yet, so there is no document to scan.
  EXPECT_EQ(host.manager->ScanOpenDocument(9, {}), kScanFailed);
  host.document.OpenFile(host.GetFilePath());
  // The scan ends after page 0, which is upright, so nothing is reported.
  EXPECT_THAT(host.ScanOpenDocument(0), testing::IsEmpty());
  EXPECT_THAT(host.ScanOpenDocument(2), testing::ElementsAre(1, 2));
  EXPECT_THAT(host.ScanOpenDocument(9), testing::ElementsAre(1, 2, 3, 5));
}

TEST_F(JobManager, CancellingLetsThePageUnderWayFinish) {
  Host host(WriteRotatedPages(5));
  const Turns all = host.ScanFile();
  for (int last = 0; last < 5; ++last) {
    int calls = 0;
    const Turns found = host.ScanFile([&](int page, int count) {
      EXPECT_EQ(std::pair(page, count), std::pair(calls++, 5));
      if (page == last) host.manager->Cancel();
    });
    EXPECT_EQ(calls, last + 1);
    // The page in whose progress call the cancel came is still judged. With `last` at 2, pages 1
    // and 2 are found and page 3 is not.
    EXPECT_EQ(found, Turns(all.begin(), all.upper_bound(last)));
  }
  // The scan must not forget a cancel that comes before its first page; it ends without a failure
  // and finds nothing.
  host.cancels_while_opening = true;
  EXPECT_EQ(host.ScanFile(), Turns());
}

TEST_F(JobManager, CancellingFromAnotherThreadReportsNothingWrong) {
  Host host(WriteRotatedPages(200));
  const Turns all = host.ScanFile();
  for (const int microseconds : {0, 50, 300, 2000}) {
    // Declared inside the loop, so it is joined before the next round. A late cancel could
    // otherwise stop the next scan.
    std::jthread canceller;
    const Turns found = host.ScanFile([&](int page, int) {
      if (page > 0) return;
      canceller = std::jthread([&] {
        std::this_thread::sleep_for(std::chrono::microseconds(microseconds));
        host.manager->Cancel();
      });
    });
    // How far the scan gets depends on timing, so only a prefix is asked for: if two pages are
    // found, they must be pages 1 and 2 with their right turns.
    EXPECT_EQ(found, Turns(all.begin(), std::next(all.begin(), std::ssize(found))));
  }
}

TEST_F(JobManager, NoExceptionLeavesTheModule) {
  Host host(WriteRotatedPages(2));
  QVector<RotateItem> items;
  // Takes any arguments, so it serves as both kinds of handler.
  const auto raise = [](auto...) { throw std::runtime_error("the host's own"); };
  EXPECT_EQ(host.manager->ScanFile(nullptr, &items, raise), kScanFailed);
  host.document.OpenFile(host.GetFilePath());
  // Page 0 is upright and calls no handler; the exception comes from page 1, which is why two
  // pages are needed.
  EXPECT_EQ(host.manager->ScanOpenDocument(9, raise), kScanFailed);
}

TEST_F(JobManager, FileScanFailsOnWhatItCannotOpen) {
  const std::string locked = folder_.Path("locked.pdf"), damaged = folder_.Path("damaged.pdf");
  test::RunCommand("qpdf --encrypt secret owner 256 -- " + WriteRotatedPages(2) + " " + locked);
  test::WriteFile(damaged, "%PDF-1.4\nnothing here");
  const std::pair<std::string, const char*> cases[] = {
      {locked, "needs a password"}, {damaged, "damaged beyond repair"}, {"", "cannot be opened"}};
  for (const auto& [path, reason] : cases) {
    QVector<RotateItem> items;
    // An arbitrary mark that a failed scan must leave in place.
    int32_t count = 77;
    const Host host(path);
    EXPECT_EQ(host.manager->ScanFile(&count, &items, {}), kScanFailed) << path;
    EXPECT_EQ(count, 77);
    EXPECT_STREQ(host.manager->ExplainFailure(), reason);
  }

  // The same locked file can be scanned once the host has opened it with the password, since this
  // scan uses the host's document.
  Host host(locked);
  host.document.OpenFile(host.GetFilePath());
  host.document.OpenWithPassword("secret");
  EXPECT_THAT(host.ScanOpenDocument(9), testing::ElementsAre(1));
}

// The pages that such a form lays out itself stand upright; those of the file may not.
TEST_F(JobManager, XfaFormsAreScannedLikeAnyDocument) {
  // The added entries must change nothing: page 1 is found as in a plain file.
  Host host(WriteRotatedPages(2, "/NeedsRendering true/AcroForm<</Fields[]/XFA[]>>"));
  EXPECT_EQ(host.ScanFile(), (Turns{{1, 3}}));
  host.document.OpenFile(host.GetFilePath());
  EXPECT_THAT(host.ScanOpenDocument(9), testing::ElementsAre(1));
}

TEST_F(JobManager, ThousandPagesLeaveLittleBehind) {
  // What stays of a page is its dictionary, that of its content, and its item in the result.
  constexpr size_t kMaxBytesPerPage = 2000;
  std::map<int, size_t> in_use;
  Host(WriteRotatedPages(1000)).ScanFile([&](int page, int) {
    // Progress comes before the page, so the samples stand after 99 and 999 finished pages. Blocks
    // on the heap and those mapped on their own are both counted.
    if (page == 99 || page == 999) in_use[page] = mallinfo2().uordblks + mallinfo2().hblkhd;
  });
  // 900 pages lie between the samples, which allows a growth of 1.8 million bytes.
  EXPECT_LT(in_use.at(999), in_use.at(99) + 900 * kMaxBytesPerPage);
}

// The pictures take the threads through the renderer and the classifier too.
TEST_F(JobManager, EightThreadsFindWhatOneFinds) {
  const std::string text = WriteRotatedPages(4), mixed = folder_.Path("mixed.pdf");
  const std::string pictures = folder_.Path("pictures.pdf");
  // The result has the four text pages first, then pictures of the first two, as pages 4 and 5.
  ASSERT_EQ(test::RunCommand("mutool draw -q -r 150 -F pclm -o " + pictures + " " + text +
                             " 1-2 2>/dev/null && qpdf --warning-exit-0 --no-warn --empty --pages " + text +
                             " " + pictures + " -- " + mixed)
                .status,
            0);
  std::array<Turns, 8> found;
  {
    // The threads are joined at the end of this block, so all results are complete before they are
    // compared. Each thread has its own host, manager and element of the array.
    std::vector<std::jthread> threads;
    for (Turns& turns : found) threads.emplace_back([&] { turns = Host(mixed).ScanFile(); });
  }
  const Turns alone = Host(mixed).ScanFile();
  // The turns of the text pages are known; the picture pages may add entries, which only have to
  // be the same for all threads.
  EXPECT_THAT(alone, testing::IsSupersetOf(Turns{{1, 3}, {2, 2}, {3, 1}}));
  EXPECT_THAT(found, testing::Each(alone));
}

TEST_F(JobManager, FindsTheTurnedPagesOfARealScan) {
  SKIP_WITHOUT_SHARED_FILES();
  EXPECT_EQ(Host(test::CorpusFile("ocrmypdf--cardinal-ebd7b2.pdf")).ScanFile(),
            (Turns{{1, 3}, {2, 2}, {3, 1}}));
}

}  // namespace
}  // namespace orientation
