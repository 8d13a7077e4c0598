/*
 * Reads a usage text into a small grammar, then sorts the words of a command line by it into
 * operands and options. The constructor checks option names, missing or surplus values and the
 * number of operands, so a finished object fits its usage. The number parsers stand apart, for
 * callers to apply to the texts.
 */
#include "host/command_line/arguments.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <sstream>

namespace host {

namespace {

// What a usage text allows.
struct Grammar {
  size_t least_operands = 0;
  size_t most_operands = 0;
  std::map<std::string, bool, std::less<>> takes_value;
};

Grammar ReadUsage(std::string_view usage) {
  Grammar grammar;
  bool repeats = false;
  std::istringstream words{std::string(usage)};
  for (std::string word; words >> word;) {
    if (word.starts_with("[--")) {
      // "[--tsv]" closes its bracket in the same word and is a switch; "[--max-hits N]" does not,
      // so its next word "N]" is read and dropped, lest it count as an operand.
      const bool takes_value = !word.ends_with(']');
      grammar.takes_value[word.substr(1, word.find(']') - 1)] = takes_value;
      if (takes_value) words >> word;
      continue;
    }
    grammar.least_operands += !word.starts_with('[');
    ++grammar.most_operands;
    repeats |= word.ends_with("...");
  }
  if (repeats) grammar.most_operands = SIZE_MAX;
  return grammar;
}

template <class Number>
std::optional<Number> ParseWhole(std::string_view word) {
  Number number{};
  // Leftover characters make the word invalid: "3x" stops before its end.
  const auto [end, error] = std::from_chars(word.begin(), word.end(), number);
  return error == std::errc() && end == word.end() ? std::optional(number) : std::nullopt;
}

}  // namespace

Arguments::Arguments(std::string_view usage, std::span<const std::string_view> words) {
  const Grammar grammar = ReadUsage(usage);
  bool options_ended = false;
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string_view word = words[i];
    if (options_ended || !word.starts_with("--")) {
      operands_.emplace_back(word);
      continue;
    }
    if (word == "--") {
      options_ended = true;
      continue;
    }
    // No message repeats what follows "=": it may be a password that was put there by mistake.
    const size_t equals = word.find('=');
    const std::string name(word.substr(0, equals));
    const auto option = grammar.takes_value.find(name);
    if (option == grammar.takes_value.end())
      throw Failure("unknown option " + name + "; expected " + std::string(usage));
    const bool takes_value = option->second, has_value = equals != word.npos;
    if (has_value && !takes_value) throw Failure(name + " takes no value");
    // The value is the next word, even one that starts with "--"; ++i steps over it so that the
    // loop does not read it again.
    if (takes_value && !has_value && ++i == words.size()) throw Failure(name + " needs a value");
    // An option given twice keeps its last value; a switch is stored with an empty one, so that
    // Has finds it.
    options_[name] = has_value ? word.substr(equals + 1) : takes_value ? words[i] : "";
  }
  if (operands_.size() < grammar.least_operands || operands_.size() > grammar.most_operands) {
    throw Failure("expected " + std::string(usage));
  }
}

std::optional<std::string> Arguments::Value(std::string_view option) const {
  const auto found = options_.find(option);
  return found == options_.end() ? std::nullopt : std::optional(found->second);
}

int ParseCount(std::string_view word, std::string_view what) {
  const std::optional<int> count = ParseWhole<int>(word);
  if (count && *count >= 1) return *count;
  throw Failure(std::string(what) + " must be a whole number from 1 up, not \"" + std::string(word) + '"');
}

float ParsePositive(std::string_view word, std::string_view what) {
  const std::optional<float> number = ParseWhole<float>(word);
  // from_chars also reads "inf" and "nan": the first needs isfinite, the second already fails the
  // comparison.
  if (number && *number > 0 && std::isfinite(*number)) return *number;
  throw Failure(std::string(what) + " must be a number above 0, not \"" + std::string(word) + '"');
}

}  // namespace host
