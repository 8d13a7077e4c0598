#include <string_view>
#include <vector>

#include "host/command_line/verbs.h"

int main(int argc, char** argv) {
  const std::vector<std::string_view> words(argv + 1, argv + argc);
  return host::RunCommandLine(words);
}
