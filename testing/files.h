#pragma once

// Files for tests: the corpus of real PDFs, scratch folders, and other programs' output.

#include <filesystem>
#include <string>
#include <string_view>

namespace test {

// The checkout that this test program was built in.
std::filesystem::path SourceRoot();
// A program or library that was built beside this test program.
std::string BuiltFile(std::string_view name);

// A file of the material that lies beside the checkout, such as "corpus/NAME.pdf". That material is
// not ours to ship, so a test that needs it starts with SKIP_WITHOUT_SHARED_FILES().
std::filesystem::path SharedFile(std::string_view relative_path);
std::filesystem::path CorpusFile(std::string_view name);

#define SKIP_WITHOUT_SHARED_FILES()                              \
  if (!std::filesystem::exists(::test::CorpusFile("index.tsv"))) \
  GTEST_SKIP() << "needs ../shared beside the checkout"

std::string ReadFile(const std::filesystem::path& path);
void WriteFile(const std::filesystem::path& path, std::string_view bytes);

// A new folder that goes, with all in it, when this object does.
class ScratchFolder {
 public:
  ScratchFolder();
  ScratchFolder(const ScratchFolder&) = delete;
  ScratchFolder& operator=(const ScratchFolder&) = delete;
  ~ScratchFolder();

  std::string Path(std::string_view name) const { return path_ / name; }

 private:
  std::filesystem::path path_;
};

struct CommandResult {
  int status = -1;  // the exit status; -1 after a signal
  std::string output;
};

// Runs a shell command line that the test itself wrote, and collects its standard output.
CommandResult RunCommand(const std::string& command);

}  // namespace test
