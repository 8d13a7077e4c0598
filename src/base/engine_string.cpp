/*
 * Implements the operations that the byte and wide strings share on top of std::basic_string.
 * Positions and counts are clamped or checked before they reach standard functions that would
 * throw on them, and letter case and blanks follow ASCII rules.
 */
#include "base/engine_string.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/byte_string.h"
#include "base/wide_string.h"

namespace base {

template <class Self, class Char>
int EngineString<Self, Char>::CompareNoCase(View other) const {
  // Compared as unsigned, so that bytes from 0x80 up sort after the ASCII letters even where char
  // is signed.
  const auto folded = [](Char c) { return static_cast<std::make_unsigned_t<Char>>(ToAsciiLower(c)); };
  const auto order =
      std::lexicographical_compare_three_way(this->begin(), this->end(), other.begin(), other.end(),
                                             [&](Char a, Char b) { return folded(a) <=> folded(b); });
  return (order > 0) - (order < 0);
}

template <class Self, class Char>
int EngineString<Self, Char>::FindChar(Char c, int start) const {
  // A start past the end needs no check, as find then returns npos.
  return start < 0 ? -1 : ToIndex(this->find(c, start));
}

template <class Self, class Char>
Self EngineString<Self, Char>::Mid(int first, int count) const {
  // A negative first moves to 0 without shortening count: Mid(-3, 2) of "abcdef" is "ab". Clamping
  // to the length keeps substr from throwing.
  return Self(View(*this).substr(std::clamp(first, 0, GetLength()), std::max(count, 0)));
}

template <class Self, class Char>
void EngineString<Self, Char>::SetAt(int index, Char c) {
  if (index >= 0 && index < GetLength()) (*this)[index] = c;
}

template <class Self, class Char>
int EngineString<Self, Char>::Delete(int index, int count) {
  this->erase(std::clamp(index, 0, GetLength()), std::max(count, 0));
  return GetLength();
}

template <class Self, class Char>
int EngineString<Self, Char>::InsertChar(int index, Char c) {
  this->insert(this->begin() + std::clamp(index, 0, GetLength()), c);
  return GetLength();
}

template <class Self, class Char>
int EngineString<Self, Char>::Remove(Char c) {
  return static_cast<int>(std::erase(*this, c));
}

template <class Self, class Char>
int EngineString<Self, Char>::Replace(View old_text, View new_text) {
  // An empty view is found at 0 each time without using up any text, so the loop below would not
  // end.
  if (old_text.empty()) return 0;
  Standard result;
  View rest = *this;
  int count = 0;
  for (size_t found; (found = rest.find(old_text)) != View::npos; ++count) {
    result.append(rest.substr(0, found)).append(new_text);
    rest.remove_prefix(found + old_text.size());
  }
  // The string itself stays unchanged until here, so either argument may be a view into it.
  if (count > 0) this->swap(result.append(rest));
  return count;
}

template <class Self, class Char>
void EngineString<Self, Char>::MakeLower() {
  std::ranges::transform(*this, this->begin(), ToAsciiLower<Char>);
}

template <class Self, class Char>
void EngineString<Self, Char>::MakeUpper() {
  std::ranges::transform(*this, this->begin(), ToAsciiUpper<Char>);
}

template <class Self, class Char>
void EngineString<Self, Char>::TrimLeft() {
  this->erase(this->begin(), std::ranges::find_if_not(*this, IsAsciiSpace));
}

template <class Self, class Char>
void EngineString<Self, Char>::TrimRight() {
  while (!IsEmpty() && IsAsciiSpace(this->back())) this->pop_back();
}

// The templates are defined in this source, so both string types must be instantiated here to
// link.
template class EngineString<CJXQ_ByteString, char>;
template class EngineString<CJXQ_WideString, char16_t>;

}  // namespace base
