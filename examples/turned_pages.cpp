// Prints which pages of a PDF file need turning: the smallest host of the page-orientation module.

#include <dlfcn.h>

#include <QVector>
#include <climits>
#include <cstdio>
#include <iostream>
#include <string>

#include "host/document/own_document.h"
#include "host/host_hooks.h"
#include "orientation/job_manager.h"

namespace {

// The module opens a file by itself, but not one that is encrypted. Here it is opened for it.
bool Unlock(host::OwnDocument& document, const char* certificate) {
  host::Opening opened = document.Open();
  // A certificate counts only when the caller named one. Every other answer ends here: a file that
  // opens without a secret asks for nothing, and one that needs a certificate nobody gave stays
  // closed.
  if (opened != host::Opening::kNeedsPassword && !(opened == host::Opening::kNeedsCertificate && certificate))
    return opened == host::Opening::kOpened;

  std::fputs("password: ", stderr);
  std::string password;
  std::getline(std::cin, password);
  opened = opened == host::Opening::kNeedsPassword ? document.OpenWithPassword(password)
                                                   : document.OpenWithCertificate(certificate, password);
  return opened == host::Opening::kOpened;
}

}  // namespace

int main(int count, char** words) {
  if (count < 2 || count > 3)
    return std::fputs("usage: turned_pages FILE.pdf [CERTIFICATE.p12]\n", stderr), 2;

  void* const module = dlopen(MODULE, RTLD_NOW);
  if (!module) return std::fprintf(stderr, "%s\n", dlerror()), 2;
  // The types come from the included declarations, the addresses from the module loaded at run
  // time.
  const auto get_manager =
      reinterpret_cast<decltype(&GetAiRotateLiteMgr)>(dlsym(module, "GetAiRotateLiteMgr"));
  const auto delete_manager =
      reinterpret_cast<decltype(&DeleteAiRotateLiteMgr)>(dlsym(module, "DeleteAiRotateLiteMgr"));

  host::OwnDocument document(words[1]);
  IZPdfAiRotateLiteMgr* const manager = get_manager();
  manager->Init(0, &document, host::OwnHostHooks());

  QVector<RotateItem> items;
  orientation::ScanResult result = manager->ScanFile(nullptr, &items, {});
  // Page indices count from 0 and turns in quarters: index 4 with 3 quarter turns prints "page 5:
  // turn 270° clockwise".
  for (const RotateItem& item : items)
    std::printf("page %d: turn %d° clockwise\n", item.pageIndices[0] + 1, 90 * item.quarterTurns);
  // After a successful scan, && stops before Unlock, so no password is asked for. With a single
  // argument, words[2] is the null pointer that ends the argument list, which Unlock takes as no
  // certificate.
  const bool stays_closed = result == orientation::kScanFailed && !Unlock(document, words[2]);
  if (result == orientation::kScanFailed && !stays_closed) {
    result = manager->ScanOpenDocument(
        INT_MAX, [](int32_t page) { std::printf("page %d needs turning\n", page + 1); });
  }

  if (result == orientation::kScanFailed) {
    std::fprintf(stderr, "%s: %s\n", words[1], stays_closed ? document.Explain() : manager->ExplainFailure());
  }
  if (const int unread = manager->CountUnreadPages())
    std::fprintf(stderr, "%d pages could not be read\n", unread);
  // The manager's explanation and count are printed before this, because it cannot be asked once
  // it is deleted. The document it was given still exists here.
  delete_manager(manager);
  return result == orientation::kScanFailed;
}
