/*
 * Finds files from the place of the running program, reads and writes them whole, and runs shell
 * commands. Paths start at /proc/self/exe, so the current folder does not matter. A file, folder
 * or pipe that cannot be opened or made throws, which ends a test with a message.
 */
#include "testing/files.h"

#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace test {

namespace fs = std::filesystem;

fs::path SourceRoot() {
  // Programs lie in build/PRESET/bin. A path compiled in would keep checkouts from sharing objects.
  return (fs::read_symlink("/proc/self/exe").parent_path() / "../../..").lexically_normal();
}

std::string BuiltFile(std::string_view name) {
  return fs::read_symlink("/proc/self/exe").replace_filename(name);
}

fs::path SharedFile(std::string_view relative_path) {
  return (SourceRoot() / "../shared" / relative_path).lexically_normal();
}

fs::path CorpusFile(std::string_view name) { return SharedFile("corpus") / name; }

std::string ReadFile(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("cannot read " + path.string());
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return std::move(bytes).str();
}

void WriteFile(const fs::path& path, std::string_view bytes) {
  std::ofstream file(path, std::ios::binary);
  // The flush is part of the test, because an error in buffered bytes would otherwise go unnoticed
  // when the file closes.
  if (!(file << bytes << std::flush)) throw std::runtime_error("cannot write " + path.string());
}

ScratchFolder::ScratchFolder() {
  std::string pattern = fs::temp_directory_path() / "engine-test-XXXXXX";
  // mkdtemp writes the final name over the X's, so the path is taken from the pattern afterwards.
  if (!mkdtemp(pattern.data())) throw std::runtime_error("cannot make " + pattern);
  path_ = pattern;
}

ScratchFolder::~ScratchFolder() {
  // With an error code remove_all reports failure without throwing, which a destructor must not
  // do.
  std::error_code ignored;
  fs::remove_all(path_, ignored);
}

CommandResult RunCommand(const std::string& command) {
  FILE* pipe = popen(command.c_str(), "r");
  // A command that the shell cannot find does not end here; it gives status 127 below.
  if (!pipe) throw std::runtime_error("cannot run " + command);
  CommandResult result;
  char block[4096];
  while (const size_t size = fread(block, 1, sizeof block, pipe)) result.output.append(block, size);
  if (const int status = pclose(pipe); WIFEXITED(status)) result.status = WEXITSTATUS(status);
  return result;
}

}  // namespace test
