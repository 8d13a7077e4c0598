/*
 * Tests streams over memory and files through their common interface, then what files add: going
 * on in a reopened file, noticing that bytes already read have changed, and replacing a file only
 * on commit. Paths as text and the reading of single bits come last. The file tests work in
 * scratch folders, and some run a child process whose signal or exit code tells the result.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <filesystem>

#include "base/bit_stream.h"
#include "base/file_stream.h"
#include "base/memory_stream.h"
#include "testing/files.h"

namespace base {
namespace {

// Cuts the buffer to what ReadBlock returned, so that a short read shows as a shorter string.
std::string ReadOn(IJXQ_FileRead& stream, size_t count) {
  Bytes bytes(count);
  bytes.resize(stream.ReadBlock(bytes));
  return std::string(AsText(bytes));
}

TEST(Streams, FileAndMemoryBehaveAlike) {
  const test::ScratchFolder folder;
  const std::shared_ptr<IJXQ_FileStream> streams[] = {
      std::make_shared<CJXQ_MemoryStream>(), CreateFileStreamFromPath(folder.Path("f"), OpenMode::Replace)};
  for (const auto& stream : streams) {
    ASSERT_TRUE(stream->WriteText("01234") && stream->WriteText("56789"));
    uint8_t three[3];
    EXPECT_TRUE(stream->ReadBlockAt(three, 7));
    // 8 + 3 is one past the ten bytes written. The read fails as a whole, though two bytes were
    // there.
    EXPECT_FALSE(stream->ReadBlockAt(three, 8));
    EXPECT_FALSE(stream->ReadBlockAt(three, -1));
    // The end of this write would exceed the range of int64_t, which has to be noticed before the
    // source is asked.
    EXPECT_FALSE(stream->WriteBlockAt(three, INT64_MAX - 1));

    EXPECT_FALSE(stream->SetRange(6, 5));
    ASSERT_TRUE(stream->SetRange(6, 3));
    // Offset 1 in a window that starts at 6 is the 7 of the source.
    EXPECT_TRUE(stream->WriteBlockAt(AsBytes("x"), 1));
    // 1 + 3 exceeds the window's three bytes, though the source itself goes on.
    EXPECT_FALSE(stream->ReadBlockAt(three, 1));
    EXPECT_EQ(ReadOn(*stream, 2), "6x");
    EXPECT_EQ(ReadOn(*stream, 2), "8");
    EXPECT_TRUE(stream->IsEOF());
    // Position 3 in the window becomes 6 + 3 = 9 in the source, where one byte is left.
    stream->ClearRange();
    EXPECT_EQ(ReadOn(*stream, 5), "9");
  }
}

TEST(FileStream, GoesOnInItsFileOrACopy) {
  const test::ScratchFolder folder;
  for (const char* name : {"a", "copy"}) test::WriteFile(folder.Path(name), "abcd");
  test::WriteFile(folder.Path("other"), "ABCD");
  test::WriteFile(folder.Path("longer"), "abcde");
  const std::shared_ptr<IJXQ_FileRead> file = CreateFileReadFromPath(folder.Path("a"));
  ASSERT_TRUE(file->SetRange(1, 3));
  EXPECT_EQ(ReadOn(*file, 1), "b");
  ASSERT_TRUE(file->CloseKeepPosition());
  EXPECT_FALSE(file->CloseKeepPosition());
  // A failed attempt must not lose the position: the next one that succeeds goes on at "c".
  for (const char* unusable : {"missing", ""}) EXPECT_FALSE(file->ReopenPath(folder.Path(unusable)));
  ASSERT_TRUE(file->ReopenPath(folder.Path("a")));
  EXPECT_EQ(ReadOn(*file, 1), "c");
  ASSERT_TRUE(file->SwitchPath(folder.Path("copy")));
  EXPECT_EQ(ReadOn(*file, 1), "d");
  EXPECT_TRUE(file->IsIntact());

  // "other" differs in the bytes that were read, "longer" only in what follows them. Either must
  // count as changed.
  for (const char* changed : {"other", "longer"}) {
    const std::shared_ptr<IJXQ_FileRead> moved = CreateFileReadFromPath(folder.Path("a"));
    EXPECT_EQ(ReadOn(*moved, 4), "abcd");
    ASSERT_TRUE(moved->SwitchPath(folder.Path(changed)));
    EXPECT_FALSE(moved->IsIntact()) << changed;
  }

  ASSERT_TRUE(file->CloseKeepPosition());
  uint8_t byte[1];
  EXPECT_FALSE(file->ReadBlockAt(byte, 0));
  ASSERT_TRUE(file->ReopenPath(folder.Path("a")));
  EXPECT_FALSE(file->IsIntact()) << "something was missed while it was closed";
}

TEST(FileStream, KnowsWhenWhatWasReadNoLongerStandsThere) {
  const test::ScratchFolder folder;
  const std::string path = folder.Path("a");
  // Sets a fixed time of writing, so that the same one can be put back after the content has
  // changed.
  const auto age = [&] { std::filesystem::last_write_time(path, std::filesystem::file_time_type()); };
  test::WriteFile(path, "abcd");
  age();
  const auto file = CreateFileStreamFromPath(path, OpenMode::Read);
  EXPECT_EQ(ReadOn(*file, 4), "abcd");
  EXPECT_TRUE(file->IsIntact());
  EXPECT_FALSE(file->WriteText("read only"));
  usleep(20'000);  // the system's clock for files is coarse
  test::WriteFile(path, "ABCD");
  EXPECT_FALSE(file->IsIntact());
  // Time and size are now what they were when the file was opened, so these two alone cannot
  // settle whether it is intact.
  age();
  EXPECT_FALSE(file->IsIntact());
  test::WriteFile(path, "abcd");  // as if it had merely been touched
  EXPECT_TRUE(file->IsIntact());

  file->Close();
  ASSERT_TRUE(file->Open(path, OpenMode::Read));
  EXPECT_TRUE(file->IsIntact());
  std::filesystem::resize_file(path, 2);
  uint8_t four[4];
  // Unlike the mismatch above, a failed read cannot be made good by a later change of the file.
  EXPECT_FALSE(file->ReadBlockAt(four, 0));
  test::WriteFile(path, "ABCD");  // but some of it was missed
  EXPECT_FALSE(file->IsIntact());

  EXPECT_TRUE(file->IsAt(path));
  // Path and bytes stay the same, but another file now stands there, while the stream still has
  // the old one open.
  WriteWholeFile(path, AsBytes("ABCD"));
  EXPECT_FALSE(file->IsAt(path));
}

TEST(FileStream, OpensRegularFilesOnly) {
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("a"), "abcd");
  ASSERT_EQ(mkfifo(folder.Path("pipe").c_str(), 0600), 0);
  // Opening a pipe could wait for a writer without end. The last path, cut at its zero byte, would
  // name the existing "a".
  for (const std::string& path :
       {folder.Path("missing"), folder.Path(""), folder.Path("pipe"), folder.Path("a") + '\0' + "b"}) {
    EXPECT_FALSE(CreateFileReadFromPath(path)) << path;
  }
  EXPECT_FALSE(ReadWholeFile(folder.Path("a"), 3));
  EXPECT_FALSE(WriteWholeFile(folder.Path("pipe"), AsBytes("x")));
}

TEST(ReplacingFile, LeavesTheOldFileUntilCommitted) {
  const test::ScratchFolder folder;
  const std::string path = folder.Path("out");
  test::WriteFile(path, "old");
  // The temporary ends with this statement and was never committed, so its text must not reach the
  // path.
  EXPECT_TRUE(ReplacingFile(path).Stream().WriteText("abandoned"));
  EXPECT_EQ(test::ReadFile(path), "old");
  EXPECT_TRUE(WriteWholeFile(path, AsBytes("new")));
  EXPECT_EQ(test::ReadFile(path), "new");
  // Just "out" is left: neither the abandoned write nor the committed one leaves a second file.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path("")), {}), 1);
  EXPECT_FALSE(WriteWholeFile(folder.Path("missing/out"), {}));

  // "first" leads to "out" over two links, while "far" points to a file that does not exist yet.
  for (const auto& [link, target] :
       {std::pair("first", "second"), std::pair("second", "out"), std::pair("far", "new")})
    std::filesystem::create_symlink(target, folder.Path(link));
  EXPECT_TRUE(WriteWholeFile(folder.Path("first"), AsBytes("through two links")));
  EXPECT_TRUE(WriteWholeFile(folder.Path("far"), AsBytes("made")));
  EXPECT_EQ(test::ReadFile(path), "through two links");
  EXPECT_EQ(test::ReadFile(folder.Path("new")), "made");
  EXPECT_TRUE(std::filesystem::is_symlink(folder.Path("first")));

  // A link to itself has no end. The write must fail and leave the link in place.
  std::filesystem::create_symlink("circle", folder.Path("circle"));
  EXPECT_FALSE(WriteWholeFile(folder.Path("circle"), {}));
  EXPECT_TRUE(std::filesystem::is_symlink(folder.Path("circle")));

  // Common file systems allow names of 255 bytes at most, so a temporary name made by lengthening
  // this one would be refused.
  const std::string longest = folder.Path(std::string(255, 'n').c_str());
  EXPECT_TRUE(WriteWholeFile(longest, AsBytes("made")) && WriteWholeFile(longest, AsBytes("replaced")));
  EXPECT_EQ(test::ReadFile(longest), "replaced");
}

TEST(ReplacingFile, LeavesNothingBehindWhenItsProcessIsKilled) {
  const test::ScratchFolder folder;
  // The block runs in a child process. SIGKILL cannot be caught, so no destructor gets to clean
  // up. SIGTERM stands for a failed write and fails the expectation.
  EXPECT_EXIT(
      {
        ReplacingFile file(folder.Path("out"));
        const bool is_written = file.Stream().WriteText("part");
        std::raise(is_written ? SIGKILL : SIGTERM);
      },
      testing::KilledBySignal(SIGKILL), "");
  EXPECT_TRUE(std::filesystem::is_empty(folder.Path("")));
}

TEST(ReplacingFile, RespectsWriteProtectionOwnerAndMode) {
  constexpr uid_t kSomebody = 65534;
  const test::ScratchFolder folder;
  const std::string path = folder.Path("out");
  test::WriteFile(path, "old");
  // Anybody may create and rename files in this folder, so only the mode of the file itself can
  // forbid replacing it.
  std::filesystem::permissions(folder.Path(""), std::filesystem::perms::all);
  std::filesystem::permissions(path, std::filesystem::perms(0444));
  // Root is not bound by file modes, so the child first becomes another user; the test process
  // keeps its rights. Exit code 2 means that this failed, 1 that the file was not protected as
  // expected.
  EXPECT_EXIT(
      {
        if (getuid() == 0 && setuid(kSomebody) != 0) std::_Exit(2);
        errno = 0;
        const bool is_open = ReplacingFile(path).IsOpen();
        std::_Exit(!is_open && errno == EACCES && !WriteWholeFile(path, AsBytes("new")) ? 0 : 1);
      },
      testing::ExitedWithCode(0), "");
  EXPECT_EQ(test::ReadFile(path), "old");

  // Giving a file away takes root's rights. Without them the file stays with the current user,
  // which the last check allows for.
  const bool is_root = chown(path.c_str(), kSomebody, kSomebody) == 0;
  ASSERT_EQ(chmod(path.c_str(), 0640), 0);
  ASSERT_TRUE(WriteWholeFile(path, AsBytes("new")));
  struct stat status {};
  ASSERT_EQ(stat(path.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0640);
  EXPECT_EQ(status.st_uid, is_root ? kSomebody : getuid());
}

TEST(Paths, ComeBackAsTheyWent) {
  // Some of these are not valid UTF-8: a lone Latin-1 byte, a sequence cut short, an encoded
  // surrogate, an overlong slash. The text must still keep enough to restore the same bytes.
  for (const std::string path :
       {"caf\xC3\xA9.pdf", "caf\xE9.pdf", "\xE4\xB8", "\xF0\x9F\x98\x82", "\xED\xB2\x80", "\xC0\xAF"})
    EXPECT_EQ(PathFromText(PathToText(path)), path);
  EXPECT_EQ(PathToText("caf\xC3\xA9"), u"caf\u00E9");
}

TEST(BitStream, ReadsAcrossBytesAndStopsAtTheEnd) {
  CJXQ_BitStream bits(AsBytes("\xA5\x12\x34\x56\x78"));
  EXPECT_EQ(bits.GetBits(3), 5u);
  // Begins three bits into the first byte and ends three bits into the fifth, so the value is put
  // together from five bytes.
  EXPECT_EQ(bits.GetBits(32), 0x2891A2B3u);
  // 35 of 40 bits are taken. Asking for 6 when 5 are left gives 0 and takes nothing: the next two
  // are still the first of 11000.
  EXPECT_EQ(bits.GetBits(6), 0u);
  EXPECT_EQ(bits.GetBits(2), 3u);
  bits.ByteAlign();
  EXPECT_TRUE(bits.IsEOF());
}

}  // namespace
}  // namespace base
