/*
 * Runs the built program at a pseudo-terminal on an encrypted PDF, and checks both what the
 * terminal shows and how the process ends. A helper plays the person at the keyboard, once with
 * the password and once with Ctrl-C.
 */
#include <gmock/gmock.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <csignal>

#include "testing/files.h"
#include "testing/pdf_builder.h"

namespace {

struct Ending {
  int status;  // as waitpid gives it
  std::string shown;
};

// Runs the command at a terminal, where somebody types once a password is asked for.
Ending TypePassword(const std::string& command, std::string_view typed) {
  int terminal = -1;
  // The child gets the terminal as its input, output and error stream, so the prompt's isatty
  // checks pass.
  const pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
  if (child == 0) {
    execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
    _exit(127);
  }
  Ending ending = {};
  bool has_typed = false;
  std::array<char, 256> block;
  for (ssize_t size; (size = read(terminal, block.data(), block.size())) > 0;) {
    ending.shown.append(block.data(), size);
    // Typing any earlier could be lost, as the prompt discards unread input when it turns the echo
    // off.
    if (has_typed || !ending.shown.ends_with("locked.pdf: ")) continue;
    has_typed = write(terminal, typed.data(), typed.size()) > 0;
  }
  waitpid(child, &ending.status, 0);
  close(terminal);
  return ending;
}

TEST(PasswordPrompt, TakesWhatIsTypedUnseenAndEndsWithCtrlC) {
  const test::ScratchFolder folder;
  test::PdfBuilder pdf;
  pdf.AddPage("");
  test::WriteFile(folder.Path("in.pdf"), pdf.Build());
  test::RunCommand("cd " + folder.Path("") + " && qpdf --encrypt secret owner 256 -- in.pdf locked.pdf");
  // With exec the program replaces the shell, so waitpid reports its own death by a signal.
  const std::string command = "exec " + test::BuiltFile("pdfhost") + " info " + folder.Path("locked.pdf");

  const Ending opened = TypePassword(command, "secret\n");
  EXPECT_EQ(opened.status, 0);
  EXPECT_THAT(opened.shown, testing::HasSubstr("\"pages\": 1"));
  EXPECT_THAT(opened.shown, testing::Not(testing::HasSubstr("secret")));

  const Ending interrupted = TypePassword(command, "\x03");
  EXPECT_TRUE(WIFSIGNALED(interrupted.status) && WTERMSIG(interrupted.status) == SIGINT) << interrupted.shown;
}

}  // namespace
