#pragma once

#include <map>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace host {

// Ends a verb: the program prints the message as its one line on standard error and exits with 1.
class Failure : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// The words behind a verb, sorted into operands and options and checked against the verb's usage
// text, which is thus the only place that declares them:
//
//   "FILE... [--tsv] [--max-hits N]"   one or more operands, a switch, an option with a value
//   "FILE [PAGE]"                      one or two operands
//
// Options may stand anywhere, and take their value as "--max-hits 3" or "--max-hits=3"; behind "--" every
// word is an operand. Misuse throws Failure.
class Arguments {
 public:
  Arguments(std::string_view usage, std::span<const std::string_view> words);

  const std::vector<std::string>& Operands() const { return operands_; }
  bool Has(std::string_view option) const { return options_.contains(option); }
  std::optional<std::string> Value(std::string_view option) const;

 private:
  std::vector<std::string> operands_;
  std::map<std::string, std::string, std::less<>> options_;
};

// Both throw a Failure that names `what` was asked for.
int ParseCount(std::string_view word, std::string_view what);  // a whole number from 1 up
float ParsePositive(std::string_view word, std::string_view what);

}  // namespace host
