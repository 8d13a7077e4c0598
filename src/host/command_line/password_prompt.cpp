#include "host/command_line/password_prompt.h"

#include <termios.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <csignal>

namespace host {
namespace {

volatile std::sig_atomic_t received_signal = 0;

// While it lives, typed characters don't show, and the signals of the keyboard only end the reading, so that
// the terminal is put in order before they do their work.
class HiddenInput {
 public:
  HiddenInput() {
    tcgetattr(STDIN_FILENO, &shown_);
    termios hidden = shown_;
    hidden.c_lflag &= ~ECHO;
    hidden.c_lflag |= ECHONL;
    received_signal = 0;
    struct sigaction action = {};
    action.sa_handler = [](int signal) { received_signal = signal; };
    for (size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &action, &before_[i]);
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &hidden);
  }
  HiddenInput(const HiddenInput&) = delete;
  HiddenInput& operator=(const HiddenInput&) = delete;
  ~HiddenInput() {
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &shown_);
    for (size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &before_[i], nullptr);
  }

 private:
  static constexpr std::array kSignals = {SIGINT, SIGTERM, SIGHUP, SIGQUIT, SIGTSTP};
  termios shown_ = {};
  std::array<struct sigaction, kSignals.size()> before_ = {};
};

// False when the input has ended, or a signal came.
bool ReadLine(std::string& line) {
  for (char byte; read(STDIN_FILENO, &byte, 1) == 1;) {
    if (byte == '\n') return true;
    line += byte;
  }
  return false;
}

}  // namespace

std::optional<std::string> AskForPassword(const std::string& question) {
  if (!isatty(STDIN_FILENO) || !isatty(STDERR_FILENO)) return std::nullopt;
  while (true) {
    std::string password;
    bool is_complete;
    {
      const HiddenInput hidden;
      if (write(STDERR_FILENO, question.data(), question.size()) < 0) return std::nullopt;
      is_complete = ReadLine(password);
    }
    if (is_complete) return password;
    if (received_signal == 0) return std::nullopt;
    std::raise(received_signal);  // ends the program, or stops it until the user comes back
  }
}

}  // namespace host
