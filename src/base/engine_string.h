#pragma once

#include <string>
#include <string_view>

namespace base {

// What the 8-bit and the wide string share: a standard string, plus operations that clamp their
// indices instead of failing. Searches return an index or -1.
template <class Self, class Char>
class EngineString : public std::basic_string<Char> {
 public:
  using Standard = std::basic_string<Char>;
  using View = std::basic_string_view<Char>;

  using Standard::Standard;
  EngineString() = default;
  EngineString(Standard text) : Standard(std::move(text)) {}
  EngineString(View text) : Standard(text) {}

  int GetLength() const { return static_cast<int>(this->size()); }
  bool IsEmpty() const { return this->empty(); }
  bool EqualsNoCase(View other) const { return CompareNoCase(other) == 0; }
  int CompareNoCase(View other) const;  // -1, 0 or 1; folds A to Z only

  int FindChar(Char c, int start = 0) const;
  int ReverseFind(Char c) const { return ToIndex(this->rfind(c)); }

  Self Left(int count) const { return Mid(0, count); }
  Self Right(int count) const { return count <= 0 ? Self() : MidFrom(GetLength() - count); }
  Self Mid(int first, int count) const;
  Self MidFrom(int first) const { return Mid(first, GetLength()); }

  void SetAt(int index, Char c);              // ignores an index outside the text
  int Delete(int index, int count = 1);       // returns the new length
  int InsertChar(int index, Char c);          // returns the new length
  int Remove(Char c);                         // returns how many there were
  int Replace(View old_text, View new_text);  // returns how many there were
  void MakeLower();                           // A to Z only
  void MakeUpper();                           // a to z only

  void TrimLeft();  // ASCII white space
  void TrimRight();
  void TrimLeftChars(View set) { this->erase(0, this->find_first_not_of(set)); }
  void TrimRightChars(View set) { this->erase(this->find_last_not_of(set) + 1); }
  void TrimLeftChar(Char c) { TrimLeftChars({&c, 1}); }
  void TrimRightChar(Char c) { TrimRightChars({&c, 1}); }

 protected:
  static int ToIndex(size_t position) { return position == Standard::npos ? -1 : static_cast<int>(position); }
};

// Lets a hash map with string keys be asked with a view: unordered_map<K, V, StringHash, std::equal_to<>>.
struct StringHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  size_t operator()(std::u16string_view text) const { return std::hash<std::u16string_view>()(text); }
};

}  // namespace base
