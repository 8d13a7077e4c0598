#pragma once

// The words in which rules say what kind of text they look for:
//
//   constexpr CharSet kRadicals = U"√∛∜";
//   if (AllCharsMatch(text, kRadicals)) ...

#include <algorithm>
#include <optional>
#include <span>
#include <string_view>

namespace layout {

// A few characters in any order. It is also the test for them.
class CharSet {
 public:
  template <size_t kSize>
  constexpr CharSet(const char32_t (&literal)[kSize]) : characters_(literal, kSize - 1) {}

  constexpr bool Contains(char32_t c) const { return characters_.find(c) != characters_.npos; }
  constexpr bool operator()(char32_t c) const { return Contains(c); }
  constexpr std::optional<int> IndexOf(char32_t c) const {
    const size_t index = characters_.find(c);
    return index == characters_.npos ? std::nullopt : std::optional(static_cast<int>(index));
  }

 private:
  std::u32string_view characters_;
};

// A few characters, each with what it stands for.
template <class Value>
class CharMap {
 public:
  struct Entry {
    char32_t character;
    Value value;
  };

  constexpr explicit CharMap(std::span<const Entry> entries) : entries_(entries) {}

  constexpr std::optional<Value> Find(char32_t c) const {
    const auto found = std::ranges::find(entries_, c, &Entry::character);
    return found == entries_.end() ? std::nullopt : std::optional(found->value);
  }
  constexpr bool Contains(char32_t c) const { return Find(c).has_value(); }

 private:
  std::span<const Entry> entries_;
};

using WordList = std::span<const std::u16string_view>;

// Returns 0 behind the end.
constexpr char16_t CharAt(std::u16string_view text, size_t index) {
  return index < text.size() ? text[index] : u'\0';
}

// Returns false for an empty text.
template <class Test>
constexpr bool AllCharsMatch(std::u16string_view text, Test test) {
  return !text.empty() && std::ranges::all_of(text, test);
}

constexpr bool ContainsAny(std::u16string_view text, CharSet characters) {
  return std::ranges::any_of(text, characters);
}
constexpr bool ContainsAny(std::u16string_view text, WordList words) {
  return std::ranges::any_of(words, [text](auto word) { return text.find(word) != text.npos; });
}
constexpr bool StartsWithAny(std::u16string_view text, WordList words) {
  return std::ranges::any_of(words, [text](auto word) { return text.starts_with(word); });
}

// Returns whether it starts with one of the words, and the character behind that passes `follows`.
template <class Test>
constexpr bool StartsWithAny(std::u16string_view text, WordList words, Test follows) {
  return std::ranges::any_of(words, [&](std::u16string_view word) {
    return text.starts_with(word) && follows(CharAt(text, word.size()));
  });
}

}  // namespace layout
