#include "host/command_line/script_permission.h"

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/sdk/xfa_application.h"
#include "scripting/forms/form_scripts.h"
#include "xfa/application/engine.h"
#include "xfa/script/form_scripts.h"

namespace host {
namespace {

void PrintScriptMessage(std::u16string_view message) {
  std::fprintf(stderr, "pdfhost: %s\n", CJXQ_WideString(message).UTF8Encode().c_str());
}

// Faults of this program end it with the same signals, but the engine says "# Fatal error in …" before.
bool IsEndOfScriptEngine(int signal, std::string_view said) {
  if (signal == SIGKILL) return true;  // see on_stuck below
  return (signal == SIGABRT || signal == SIGTRAP || signal == SIGILL) && said.find("\n# Fatal ") != said.npos;
}

// Returns in a child process, which does all that is left to do. A few lines of script are enough to make the
// script engine end its process, with many words on standard error; this process then says it in one line.
// Any other signal ends this process too.
void GoOnInChild() {
  int stderr_pipe[2];
  std::fflush(nullptr);
  if (pipe(stderr_pipe) != 0) return;
  const pid_t parent = getpid(), child = fork();
  if (child < 0) {
    close(stderr_pipe[0]);
    close(stderr_pipe[1]);
    return;
  }
  if (child == 0) {
    dup2(stderr_pipe[1], STDERR_FILENO);
    close(stderr_pipe[0]);
    close(stderr_pipe[1]);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != parent) std::_Exit(EXIT_FAILURE);  // it was too late for the signal
    return;
  }
  close(stderr_pipe[1]);
  std::string said;
  char part[4096];
  for (ssize_t size; (size = read(stderr_pipe[0], part, sizeof part)) > 0;) said.append(part, size);
  int status = 0;
  waitpid(child, &status, 0);
  const int signal = WIFSIGNALED(status) ? WTERMSIG(status) : 0;
  const bool was_script = IsEndOfScriptEngine(signal, said);
  if (was_script)
    said = "pdfhost: A script of the document needs too much time or memory and can't be stopped.\n";
  std::fputs(said.c_str(), stderr);
  if (signal != 0 && !was_script) std::raise(signal);
  std::_Exit(signal == 0 ? WEXITSTATUS(status) : EXIT_FAILURE);
}

}  // namespace

void AllowScripts(ScriptedHost& host) {
  GoOnInChild();
  host.make_scripts = [](pdf::FormEnvironment& environment) {
    scripting::FormScriptListener listener;
    if (std::getenv("PDFHOST_SCRIPT_ERRORS")) listener.on_error = PrintScriptMessage;
    listener.on_switched_off = PrintScriptMessage;
    listener.on_stuck = [] { std::raise(SIGKILL); };  // no file is half written then
    auto scripts = scripting::MakeFormScripts(environment, std::move(listener));
    if (!scripts) PrintScriptMessage(u"The document's scripts can't run: libnode.so.108 is not installed.");
    return scripts;
  };
  GetXFAApp().SetXFAEngine(std::make_unique<xfa::Engine>(CreateScriptContext));
}

}  // namespace host
