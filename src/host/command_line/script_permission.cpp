#include "host/command_line/script_permission.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <string_view>
#include <utility>

#include "base/wide_string.h"
#include "base/work_limits.h"
#include "pdf/interaction/event_number.h"
#include "pdf/sdk/xfa_application.h"
#include "scripting/forms/form_scripts.h"
#include "xfa/application/engine.h"
#include "xfa/script/form_scripts.h"

namespace host {
namespace {

void PrintScriptMessage(std::u16string_view message) {
  std::fprintf(stderr, "pdfhost: %s\n", CJXQ_WideString(message).UTF8Encode().c_str());
}

// A few lines of script are enough to make the script engine end its process, or never come back. So the work
// is done in a child process, which now and then leaves a copy of itself behind before it runs scripts. When
// the engine ends the child, this process wakes the copy. That does again what has been done since, in
// silence, up to the event whose scripts were the end, and goes on without scripts.

int wake_pipe = -1;                  // a byte wakes the copy; it ends when there can be none any more
uint64_t* scripted_event = nullptr;  // the last one with scripts; known to all these processes
uint64_t fatal_event = 0;            // in a copy that was woken: the one that has ended the other process

// So the engine begins its last words. If a single thing was too large for its memory, a trace comes before.
constexpr std::string_view kEndOfEngine = "\n# Fatal ", kMemoryTrace = "\n<--- Last few GCs --->\n";

void EndByScript() {
  // From any thread, and with the engine in any state.
  [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, kEndOfEngine.data(), kEndOfEngine.size());
  std::raise(SIGKILL);  // no file is half written then
}

// The engine keeps its memory from being copied.
void LetMemoryBeCopied() {
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    uintptr_t start = 0, end = 0, inode = 0;
    char rest = 0;
    if (std::sscanf(line.c_str(), "%lx-%lx %*s %*s %*s %lu %c", &start, &end, &inode, &rest) == 3 &&
        inode == 0)
      madvise(reinterpret_cast<void*>(start), end - start, MADV_DOFORK);
  }
}

// What the copy prints while it does something again.
class Silence {
 public:
  void Begin() {
    const int nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    for (const int stream : {STDOUT_FILENO, STDERR_FILENO}) {
      kept_[stream] = fcntl(stream, F_DUPFD_CLOEXEC, 0);
      dup2(nowhere, stream);
    }
    close(nowhere);
  }
  void End() {
    std::fflush(nullptr);
    for (const int stream : {STDOUT_FILENO, STDERR_FILENO}) {
      if (kept_[stream] < 0) continue;
      dup2(kept_[stream], stream);
      close(std::exchange(kept_[stream], -1));
    }
  }

 private:
  int kept_[STDERR_FILENO + 1] = {-1, -1, -1};
};

Silence silence;

// Returns false in the copy, from the event on that has ended the other process.
bool MayScriptsRun() {
  if (wake_pipe < 0) return true;
  const uint64_t event = pdf::GetEventNumber();
  if (fatal_event > 0) {
    if (event < fatal_event) return true;
    silence.End();
    return false;
  }
  if (std::exchange(*scripted_event, event) != event) std::fflush(nullptr);
  return true;
}

// What was said before the engine's last words, which are taken away. Nothing if there are none.
bool TakeLastWords(int said, std::string& text) {
  text.resize(lseek(said, 0, SEEK_END));
  if (pread(said, text.data(), text.size(), 0) != std::ssize(text)) text.clear();
  size_t start = text.find(kEndOfEngine);
  if (start == text.npos) return false;
  start = std::min(start, text.find(kMemoryTrace));
  const size_t end = text.find_last_not_of("#\n", start);  // of what others have said
  text.resize(end == text.npos ? 0 : end + 2);
  return ftruncate(said, std::ssize(text)) == 0;
}

// Returns in the child process, which does all that is left to do. Signals that end the child for other
// reasons end this process too.
void GoOnInChild() {
  if (wake_pipe >= 0) return;
  int wake[2];
  std::fflush(nullptr);
  const int said = memfd_create("stderr", MFD_CLOEXEC);
  void* const shared =
      mmap(nullptr, sizeof *scripted_event, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (said < 0 || fcntl(said, F_SETFL, O_APPEND) != 0 || shared == MAP_FAILED || pipe2(wake, O_CLOEXEC) != 0)
    return;
  scripted_event = new (shared) uint64_t(0);
  prctl(PR_SET_CHILD_SUBREAPER, 1);  // the copies become this one's children
  const pid_t parent = getpid(), child = fork();
  if (child <= 0) {
    close(wake[1]);
    if (child == 0) dup2(said, STDERR_FILENO);
    close(said);
    if (child == 0) {
      wake_pipe = wake[0];
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      if (getppid() != parent) std::_Exit(EXIT_FAILURE);  // it was too late for the signal
    }
    return;
  }
  close(wake[0]);
  std::string text;
  int status = 0;
  bool was_script = false;
  for (pid_t waited = child; waitpid(waited, &status, 0) > 0; waited = -1) {
    was_script = TakeLastWords(said, text) && WIFSIGNALED(status);
    if (!was_script || write(wake[1], "", 1) != 1) break;
  }
  if (was_script)
    text += "pdfhost: A script of the document needs too much time or memory and can't be stopped.\n";
  std::fputs(text.c_str(), stderr);
  if (WIFSIGNALED(status) && !was_script) {
    prctl(PR_SET_DUMPABLE, 0);  // a core file of this process would take the place of the child's
    std::raise(WTERMSIG(status));
  }
  std::_Exit(was_script ? EXIT_FAILURE : WEXITSTATUS(status));
}

}  // namespace

void LeaveCopyOfProcess() {
  constexpr int kWorthACopy = 30;  // that much work for each that a copy costs
  static pid_t copy = 0;
  static int64_t copied_at = 0, cost = 0;
  const int64_t now = base::ProcessorTime();
  if (wake_pipe < 0 || fatal_event > 0 || (copy > 0 && now - copied_at < kWorthACopy * cost)) return;

  if (copy > 0) {
    kill(copy, SIGKILL);
    waitpid(copy, nullptr, 0);
  }
  std::fflush(nullptr);
  LetMemoryBeCopied();
  copy = fork();
  copied_at = base::ProcessorTime();
  cost = copied_at - now;
  if (copy != 0) return;

  char wake;
  if (read(wake_pipe, &wake, 1) != 1) std::_Exit(EXIT_SUCCESS);
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  fatal_event = std::max<uint64_t>(*scripted_event, 1);
  silence.Begin();
}

void AllowScripts(ScriptedHost& host) {
  GoOnInChild();
  LeaveCopyOfProcess();
  host.make_scripts = [](pdf::FormEnvironment& environment) {
    scripting::FormScriptListener listener;
    if (std::getenv("PDFHOST_SCRIPT_ERRORS")) listener.on_error = PrintScriptMessage;
    listener.on_switched_off = PrintScriptMessage;
    listener.on_stuck = EndByScript;
    listener.before_scripts = MayScriptsRun;
    auto scripts = scripting::MakeFormScripts(environment, std::move(listener));
    if (!scripts) PrintScriptMessage(u"The document's scripts can't run: libnode.so.108 is not installed.");
    return scripts;
  };
  GetXFAApp().SetXFAEngine(std::make_unique<xfa::Engine>(CreateScriptContext));
}

}  // namespace host
