// The program `pdfhost`: finds the verb that was asked for, and runs it.

#include <csignal>
#include <string_view>
#include <vector>

#include "host/command_line/verbs.h"
#include "host/heap.h"
#include "host/own_host.h"

int main(int argc, char** argv) {
  std::signal(SIGXFSZ, SIG_IGN);  // a file that gets too large is an error like any other
  host::PrepareHeap();
  host::InstallOwnHost();
  const std::vector<std::string_view> words(argv + 1, argv + argc);
  return host::RunCommandLine(words);
}
