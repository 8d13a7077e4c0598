/*
 * Puts what a verb produces into the named file or, for "-", into a temporary file that is copied
 * to standard output when it is complete. SaveOutput does this for the changed document of a
 * ScriptedHost, with checks before and a warning after.
 */
#include "host/command_line/output_file.h"

#include <unistd.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <memory>

#include "host/command_line/arguments.h"
#include "host/command_line/opened_document.h"
#include "host/session/scripted_host.h"

namespace host {
namespace {

// A file of its own, gone at the end.
class TemporaryFile {
 public:
  TemporaryFile() : path_(std::filesystem::temp_directory_path() / "pdfhost-XXXXXX") {
    // mkstemp writes the name it chose over the X's in path_ itself. The descriptor is not needed,
    // since the writers get a path.
    const int descriptor = mkstemp(path_.data());
    if (descriptor < 0) throw Failure(path_ + ": cannot be made");
    close(descriptor);
  }
  TemporaryFile(const TemporaryFile&) = delete;
  TemporaryFile& operator=(const TemporaryFile&) = delete;
  ~TemporaryFile() { unlink(path_.c_str()); }

  const std::string& path() const { return path_; }

 private:
  std::string path_;
};

// Whether the output took all of it is known when the verb has ended.
void CopyToStandardOutput(const std::string& path) {
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(std::fopen(path.c_str(), "rb"), &std::fclose);
  if (!file) throw Failure(path + ": cannot be read");
  std::array<char, 1 << 16> block;
  while (const size_t size = std::fread(block.data(), 1, block.size(), file.get()))
    std::fwrite(block.data(), 1, size, stdout);
}

}  // namespace

void WriteOutput(const std::string& path, const std::function<bool(const std::string& path)>& write) {
  if (path != "-") {
    if (!write(path)) throw Failure(path + ": cannot be written");
    return;
  }
  // Removed when this function is left, also by a Failure.
  const TemporaryFile file;
  if (!write(file.path())) throw Failure("the output cannot be written");
  CopyToStandardOutput(file.path());
}

void SaveOutput(ScriptedHost& host, const OpenedDocument& opened, const std::string& path) {
  // Must come before the saving, which would put its own file at the path.
  opened.FailIfReplaced(path);
  WriteOutput(path, [&](const std::string& file) {
    const SavingResult saved = host.Save(file);
    // Thrown from inside the callback to carry the host's reason; returning false would yield just
    // the general message of WriteOutput.
    if (!saved) throw Failure((path == "-" ? "the output" : path) + ": " + saved.why_not);
    return true;
  });
  // Goes to stderr, since stdout may be carrying the document.
  if (host.IsSigned())
    std::fputs("pdfhost: the document was signed; its signatures no longer hold\n", stderr);
}

}  // namespace host
