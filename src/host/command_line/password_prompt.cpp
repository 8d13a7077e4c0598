#include "host/command_line/password_prompt.h"

#include <poll.h>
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
    sigset_t held;
    sigemptyset(&held);
    for (size_t i = 0; i < kSignals.size(); ++i) {
      sigaction(kSignals[i], &action, &before_[i]);
      sigaddset(&held, kSignals[i]);
    }
    pthread_sigmask(SIG_BLOCK, &held, &let_through_);
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &hidden);
  }
  HiddenInput(const HiddenInput&) = delete;
  HiddenInput& operator=(const HiddenInput&) = delete;
  ~HiddenInput() {
    tcsetattr(STDIN_FILENO, TCSAFLUSH, &shown_);
    for (size_t i = 0; i < kSignals.size(); ++i) sigaction(kSignals[i], &before_[i], nullptr);
    pthread_sigmask(SIG_SETMASK, &let_through_, nullptr);
  }

  // False when the input has ended, or a signal came. Signals are held back but while it waits: one that came
  // just before would otherwise not end the waiting.
  bool ReadLine(std::string& line) const {
    pollfd input = {.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
    for (char byte; ppoll(&input, 1, nullptr, &let_through_) == 1 && read(STDIN_FILENO, &byte, 1) == 1;) {
      if (byte == '\n') return true;
      line += byte;
    }
    return false;
  }

 private:
  static constexpr std::array kSignals = {SIGINT, SIGTERM, SIGHUP, SIGQUIT, SIGTSTP};
  termios shown_ = {};
  sigset_t let_through_ = {};
  std::array<struct sigaction, kSignals.size()> before_ = {};
};

}  // namespace

std::optional<std::string> AskForPassword(const std::string& question) {
  if (!isatty(STDIN_FILENO) || !isatty(STDERR_FILENO)) return std::nullopt;
  while (true) {
    std::string password;
    bool is_complete;
    {
      const HiddenInput hidden;
      if (write(STDERR_FILENO, question.data(), question.size()) < 0) return std::nullopt;
      is_complete = hidden.ReadLine(password);
    }
    if (is_complete) return password;
    if (received_signal == 0) return std::nullopt;
    std::raise(received_signal);  // ends the program, or stops it until the user comes back
  }
}

}  // namespace host
