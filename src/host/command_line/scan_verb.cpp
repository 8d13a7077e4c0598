// Drives the module as a host application would: through its two functions and the manager that they make.

#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <limits>
#include <optional>
#include <string>

#include "host/command_line/loaded_module.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/verbs.h"
#include "host/document/own_document.h"
#include "orientation/page_orientation.h"
#include "pdf/api/document_wrapper.h"

namespace host {
namespace {

// Climbs from a plain opening to the certificate and then to the password, each only if the
// document asks for it. The password is checked last and so also serves when the certificate step
// ends by asking for one. Whatever is still not open at the end throws, including a document that
// needs a certificate when none was given.
void Open(OwnDocument& document, const std::string& path, const Arguments& arguments) {
  errno = 0;
  Opening opened = document.Open();
  // A failure with errno set came from the system, so its reason is named; without errno, Explain
  // supplies the reason at the end.
  if (opened == Opening::kFailed && errno != 0) throw CannotOpen(path, errno);
  if (opened == Opening::kNeedsCertificate) {
    if (const std::optional<std::string> certificate = arguments.Value("--certificate")) {
      FailIfUnreadable(*certificate);
      opened =
          document.OpenWithCertificate(*certificate, ObtainPassword(*certificate, arguments).value_or(""));
    }
  }
  if (opened == Opening::kNeedsPassword) {
    const std::optional<std::string> password = ObtainPassword(path, arguments);
    if (!password) throw Failure(path + ": needs a password (--password-file)");
    opened = document.OpenWithPassword(*password);
  }
  if (opened != Opening::kOpened) throw Failure(path + ": " + document.Explain());
}

// While it lives, Ctrl-C cancels the manager's scan. A second one ends the program as usual.
class CancelOnInterrupt {
 public:
  explicit CancelOnInterrupt(IZPdfAiRotateLiteMgr& manager) {
    // Set before the handler is installed, because the handler reads it and may run at once.
    manager_ = &manager;
    struct sigaction action = {};
    // SA_RESETHAND brings back the default action after the first signal, and SA_RESTART lets
    // interrupted system calls carry on.
    action.sa_flags = SA_RESETHAND | SA_RESTART;
    // A signal handler is a plain function without captures, which is why the manager and the flag
    // are static, and atomic.
    action.sa_handler = [](int) {
      happened_ = true;
      manager_.load()->Cancel();
    };
    sigaction(SIGINT, &action, &previous_);
  }
  CancelOnInterrupt(const CancelOnInterrupt&) = delete;
  CancelOnInterrupt& operator=(const CancelOnInterrupt&) = delete;
  ~CancelOnInterrupt() { sigaction(SIGINT, &previous_, nullptr); }

  // Is not reset between scans: once true, it stays so for the rest of the program, and RunScan
  // starts no further file.
  static bool Happened() { return happened_; }

 private:
  static inline std::atomic<IZPdfAiRotateLiteMgr*> manager_;
  static inline std::atomic<bool> happened_;
  struct sigaction previous_ = {};
};

// What is printed about one file.
class Report {
 public:
  // Lines carry the file's name only when several files are scanned.
  Report(const std::string& path, const Arguments& arguments)
      : as_table_(arguments.Has("--tsv")),
        prefix_(arguments.Operands().size() == 1 ? "" : path + (as_table_ ? "\t" : ": ")) {}
  Report(const Report&) = delete;
  Report& operator=(const Report&) = delete;
  // Removes a progress line that is still showing when a failure leaves Scan, so the error message
  // starts on a clean line.
  ~Report() { ClearProgress(); }

  int hits() const { return hits_; }
  int pages_seen() const { return pages_seen_; }
  void set_pages_seen(int count) { pages_seen_ = count; }

  void ShowProgress(int page, int page_count) {
    // Counted even without a terminal, since Scan needs the number for its messages.
    pages_seen_ = page + 1;
    if (!at_terminal_) return;
    std::fprintf(stderr, "\rpage %d of %d", page + 1, page_count);
    shows_progress_ = true;
  }

  // The table keeps the page index from 0 and the bare number of clockwise quarter turns; the text
  // counts from 1. Page index 1 with 3 turns prints "1", a tab and "3", or "page 2: turn 90°
  // counter-clockwise".
  void Add(int page, int turns) {
    constexpr const char* kAdvice[] = {"", "turn 90° clockwise", "turn 180°", "turn 90° counter-clockwise"};
    ++hits_;
    if (as_table_) {
      Print(std::to_string(page) + "\t" + std::to_string(turns));
    } else {
      Print("page " + std::to_string(page + 1) + ": " + kAdvice[turns % 4]);
    }
  }

  void Close(bool at_limit) {
    if (as_table_) return;
    // "At least" appears only with one hit or more, when the scan was stopped by the limit and
    // more pages may follow.
    const std::string count = hits_ == 0 ? "no" : (at_limit ? "at least " : "") + std::to_string(hits_);
    Print(count + (hits_ > 1 ? " pages need turning" : " page needs turning"));
  }

 private:
  void ClearProgress() {
    // Goes back to the start of the line and erases to its end, once for each progress line shown.
    if (std::exchange(shows_progress_, false)) std::fputs("\r\033[K", stderr);
  }

  void Print(const std::string& line) {
    ClearProgress();
    std::puts((prefix_ + line).c_str());
    // Flushed line by line, so that a reader at a pipe sees each hit at once and in step with
    // stderr.
    std::fflush(stdout);
  }

  const bool as_table_;
  const std::string prefix_;
  const bool at_terminal_ = isatty(STDERR_FILENO);
  bool shows_progress_ = false;
  int hits_ = 0;
  int pages_seen_ = 0;
};

orientation::ScanResult ScanFile(const LoadedModule& module, int max_hits, Report& report) {
  const CancelOnInterrupt interrupt(module.manager());
  return module.ScanFile(
      [&](const RotateItem& item) {
        // Items can still arrive between reaching the limit and the cancel below taking effect;
        // those are dropped.
        if (report.hits() < max_hits) report.Add(item.pageIndices.at(0), item.quarterTurns);
      },
      [&](int page, int page_count) {
        report.ShowProgress(page, page_count);
        // The file scan is given no limit, so it is stopped from here as soon as the hits suffice.
        if (report.hits() >= max_hits) module.manager().Cancel();
      });
}

// This scan names pages but not their turns, so we judge those pages once more with our own copy of the
// engine.
orientation::ScanResult ScanOpenDocument(const LoadedModule& module, OwnDocument& document, int max_hits,
                                         Report& report) {
  const CancelOnInterrupt interrupt(module.manager());
  return module.manager().ScanOpenDocument(max_hits, [&](int page) {
    orientation::CJXQDFAIRoate_CallBack never_stopped;
    const std::optional<int> turns =
        orientation::CheckPage(*document.GetOpenDocument()->GetDocument(), page, never_stopped);
    // Pages that are upright or cannot be judged are both left out of the report.
    if (turns.value_or(0) != 0) report.Add(page, *turns);
  });
}

void Scan(const std::string& path, int max_hits, const Arguments& arguments) {
  OwnDocument document(path);
  const LoadedModule module(document);
  Report report(path, arguments);

  // What the module cannot open, the host may: it can ask for a password, and else say what is wrong.
  if (arguments.Has("--open") || ScanFile(module, max_hits, report) == orientation::kScanFailed) {
    Open(document, path, arguments);
    // The second scan shows no progress, so the number of pages comes from the document.
    report.set_pages_seen(document.GetPageCount());
    // If the first scan failed after printing hits, a second one would print them again; so the
    // failure is reported at once.
    if (report.hits() > 0 ||
        ScanOpenDocument(module, document, max_hits, report) == orientation::kScanFailed) {
      throw Failure(path + ": " + module.manager().ExplainFailure());
    }
  }
  // Only Ctrl-C sets this flag. Stopping at the hit limit also cancels the manager, but ends as a
  // normal result.
  if (CancelOnInterrupt::Happened()) throw Failure(path + ": cancelled");

  const int unread = module.manager().CountUnreadPages();
  // The summary is left out when no page at all could be read, as "no page needs turning" would
  // then be a false answer. With 1 of 2 pages unread both the summary and the failure appear; with
  // 2 of 2 only the failure does.
  if (unread == 0 || unread < report.pages_seen()) report.Close(report.hits() >= max_hits);
  if (unread > 0) {
    throw Failure(path + ": " + std::to_string(unread) + " of " + std::to_string(report.pages_seen()) +
                  (report.pages_seen() == 1 ? " page" : " pages") + " could not be read");
  }
}

}  // namespace

void RunScan(const Arguments& arguments) {
  const std::optional<std::string> limit = arguments.Value("--max-hits");
  const int max_hits = limit ? ParseCount(*limit, "--max-hits") : std::numeric_limits<int>::max();

  const std::vector<std::string>& paths = arguments.Operands();
  size_t failures = 0;
  for (const std::string& path : paths) {
    try {
      Scan(path, max_hits, arguments);
    } catch (const Failure& failure) {
      // A single file's failure goes on with its own message. With several, it is printed and the
      // next file follows, unless Ctrl-C was pressed.
      if (paths.size() == 1 || CancelOnInterrupt::Happened()) throw;
      std::fprintf(stderr, "pdfhost: %s\n", failure.what());
      ++failures;
    }
  }
  // Throws at the end even though each failure has been printed, so that the run as a whole still
  // counts as failed.
  if (failures > 0) {
    throw Failure(std::to_string(failures) + " of " + std::to_string(paths.size()) +
                  " files were not scanned");
  }
}

}  // namespace host
