#pragma once

// The characters of one text object as a list that can be edited at a cursor.

#include <cstdint>
#include <vector>

class CJXQPDF_TextObject;

class CPDFSDK_CompositeText {
 public:
  struct Entry {
    bool is_character = true;
    std::uint32_t code = 0;
    float kerning = 0;  // of an entry that is no character
  };

  CPDFSDK_CompositeText() = default;
  explicit CPDFSDK_CompositeText(CJXQPDF_TextObject& text) { Load(text); }

  // Borrows the object.
  void Load(CJXQPDF_TextObject& text);
  int Count() const { return static_cast<int>(entries_.size()); }

  // Inserts a code before the entry at the cursor, which stays. A kerning code makes a kerning of 0. Call
  // Apply when all is in.
  void InsertAt(std::uint32_t code);
  // These two write to the object. They also take the kernings that would be left over at the edges.
  // Returns how many entries went.
  int DeleteAtCursor();
  // Returns false, and changes nothing, if fewer entries follow the cursor.
  bool DeleteCount(int count);
  // Writes the entries to the object, which places its characters anew.
  void Apply();

  int cursor = 0;

 private:
  bool HasKerningAt(int index) const {
    return index >= 0 && index < Count() && !entries_[index].is_character;
  }

  CJXQPDF_TextObject* text_ = nullptr;
  std::vector<Entry> entries_;
};
