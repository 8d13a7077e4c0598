#pragma once

#include <map>

#include "pdf/edit/rtf/rtf_import.h"
#include "pdf/edit/rtf/tokenizer.h"

namespace pdf {

// Reads RTF token by token. Each group has a state of its own, which begins as its parent's and ends with it.
class RtfReader {
 public:
  explicit RtfReader(std::string_view rtf) : tokenizer_(rtf) {}
  RtfText Read();

 private:
  // What the text of a group is for.
  enum class Destination : uint8_t { Document, Skipped, Fonts, Colors, Styles, StyleEntry };

  // How text looks; without its text, a run.
  using Look = JXQRTFTextRun;

  struct Group {
    Look look;
    int fallback_length = 1;  // behind each Unicode character
    Destination destination = Destination::Document;
  };

  struct Font {
    std::u16string name;
    int charset = 0;
  };
  struct Style {
    bool bold = false, italic = false;
    int half_points = -1, font = -1;
  };
  enum class StyleKind : uint8_t { Paragraph, Character };
  using StyleKey = std::pair<StyleKind, int>;

  // A control word. Those that need a parameter do nothing without.
  struct Word {
    std::string_view name;
    bool needs_parameter;
    void (*act)(RtfReader& reader, int value, bool is_on);
  };
  static const Word kWords[];
  static const Word* FindWord(std::string_view name);

  Group& Now() { return groups_.back(); }
  Look& Looks() { return groups_.back().look; }
  void SetFlag(uint32_t flag, bool on) { Looks().flags = on ? Looks().flags | flag : Looks().flags & ~flag; }
  uint32_t ColorAt(int index) const;

  void BeginGroup();
  void EndGroup();
  void ReadWord(const RtfToken& token);
  void ReadTableWord(const RtfToken& token);
  void ReadText(const std::string& bytes);
  void FinishFont();
  void ReadColors(std::string_view bytes);

  void SelectFont(int number);
  void ApplyStyle(StyleKind kind, int number);
  void ResetLook(const Look& look);
  void Indent(int value, bool is_first_line);

  void FlushBytes();
  void Append(std::u16string_view text);

  RtfTokenizer tokenizer_;
  std::vector<Group> groups_;
  int groups_too_deep_ = 0;  // they share the state of the deepest that has one

  std::map<int, Font> fonts_;
  std::vector<uint32_t> colors_;
  std::map<StyleKey, Style> styles_;

  // The table entry that is being read.
  int font_number_ = 0, font_charset_ = 0;
  std::string font_name_;
  int red_ = 0, green_ = 0, blue_ = 0;
  StyleKey style_key_{};
  Style style_;

  int document_code_page_ = 1252;
  int indent_unit_ = 0;
  bool swallows_tab_ = false;  // that behind a list's number
  std::string bytes_;          // text of one look, decoded together: a character may have two bytes
  RtfText result_;
};

}  // namespace pdf
