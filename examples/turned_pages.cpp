// Prints which pages of a PDF file need turning: the smallest host of the page-orientation module.

#include <dlfcn.h>

#include <QVector>
#include <cstdio>
#include <filesystem>

#include "host/host_hooks.h"
#include "orientation/job_manager.h"

namespace {

// The scan opens the file by itself. A host that has its own document open could offer that instead.
class File final : public IHostDocument {
 public:
  explicit File(const char* path) : path_(path) {}
  std::u16string GetFilePath() override { return path_.u16string(); }
  CVQZ_PDFDocument* GetOpenDocument() override { return nullptr; }
  int32_t GetPageCount() override { return 0; }

 private:
  const std::filesystem::path path_;
};

}  // namespace

int main(int count, char** words) {
  if (count != 2) return std::fputs("usage: turned_pages FILE.pdf\n", stderr), 2;

  void* const module = dlopen(MODULE, RTLD_NOW);
  if (!module) return std::fprintf(stderr, "%s\n", dlerror()), 2;
  const auto get_manager =
      reinterpret_cast<decltype(&GetAiRotateLiteMgr)>(dlsym(module, "GetAiRotateLiteMgr"));
  const auto delete_manager =
      reinterpret_cast<decltype(&DeleteAiRotateLiteMgr)>(dlsym(module, "DeleteAiRotateLiteMgr"));

  File file(words[1]);
  IZPdfAiRotateLiteMgr* const manager = get_manager();
  manager->Init(0, &file, host::OwnHostHooks());

  QVector<RotateItem> items;
  const orientation::ScanResult result = manager->ScanFile(nullptr, &items, {});
  for (const RotateItem& item : items)
    std::printf("page %d: turn %d° clockwise\n", item.pageIndices[0] + 1, 90 * item.quarterTurns);
  if (result == orientation::kScanFailed)
    std::fprintf(stderr, "%s: %s\n", words[1], manager->ExplainFailure());
  if (const int unread = manager->CountUnreadPages())
    std::fprintf(stderr, "%d pages could not be read\n", unread);
  delete_manager(manager);
  return result == orientation::kScanFailed;
}
