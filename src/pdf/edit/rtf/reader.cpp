#include "pdf/edit/rtf/reader.h"

#include <algorithm>
#include <utility>

#include "base/code_page.h"

namespace pdf {
namespace {

constexpr size_t kDeepestGroup = 256;
constexpr char16_t kBreak[] = u"\r\n";

// Windows' character sets.
int CodePageOfCharset(int charset) {
  constexpr std::pair<int, int> kCodePages[] = {{0, 1252},
                                                {1, base::kSystemCodePage},
                                                {77, base::kMacintoshCodePage},
                                                {128, 932},
                                                {129, 949},
                                                {130, 1361},
                                                {134, 936},
                                                {136, 950},
                                                {161, 1253},
                                                {162, 1254},
                                                {163, 1258},
                                                {177, 1255},
                                                {178, 1256},
                                                {186, 1257},
                                                {204, 1251},
                                                {222, 874},
                                                {238, 1250},
                                                {254, 437},
                                                {255, 437}};
  const auto* const found = std::ranges::find(kCodePages, charset, &std::pair<int, int>::first);
  return found == std::end(kCodePages) ? base::kWesternCodePage : found->second;
}

constexpr int kSymbolCharset = 2;

std::u16string DecodeRtfText(std::string_view bytes, int charset, int document_code_page) {
  if (charset == kSymbolCharset) {  // symbols lie where no character has a meaning
    std::u16string symbols;
    for (const char byte : bytes) symbols += static_cast<char16_t>(0xF000 + static_cast<unsigned char>(byte));
    return symbols;
  }
  const int code_page = charset < 0 ? document_code_page : CodePageOfCharset(charset);
  return std::u16string(std::u16string_view(CodePageDecode(code_page, bytes)));
}

int ColorComponent(int value) {
  value = std::max(value, 0);
  while (value > 0xFF) value >>= 8;
  return value;
}

bool LooksAlike(const JXQRTFTextRun& a, const JXQRTFTextRun& b) {
  return a.font_name == b.font_name && a.charset == b.charset && a.text_color == b.text_color &&
         a.highlight_color == b.highlight_color && a.font_size == b.font_size && a.flags == b.flags;
}

}  // namespace

// ---- Control words ----

const RtfReader::Word RtfReader::kWords[] = {
    // What text looks like
    {"b", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kBold, on); }},
    {"i", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kItalic, on); }},
    {"strike", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kStrikeOut, on); }},
    {"striked", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kStrikeOut, on); }},
    {"strikedl", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kStrikeOut, on); }},
    {"super", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kSuperscript, on); }},
    {"sub", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kSubscript, on); }},
    {"nosupersub", false,
     [](RtfReader& r, int, bool) { r.SetFlag(rtf_flag::kSuperscript | rtf_flag::kSubscript, false); }},
    {"ulnone", false, [](RtfReader& r, int, bool) { r.SetFlag(rtf_flag::kUnderline, false); }},
    {"ul", false, [](RtfReader& r, int, bool on) { r.SetFlag(rtf_flag::kUnderline, on); }},
    {"cf", true, [](RtfReader& r, int value, bool) { r.Looks().text_color = r.ColorAt(value); }},
    {"highlight", true,
     [](RtfReader& r, int value, bool) {
       r.Looks().highlight_color = value == 0 ? kNoRtfColor : r.ColorAt(value);
       r.SetFlag(rtf_flag::kHighlight, r.Looks().highlight_color != kNoRtfColor);
     }},
    {"fs", true, [](RtfReader& r, int value, bool) { r.Looks().font_size = static_cast<float>(value) / 2; }},
    {"f", true, [](RtfReader& r, int value, bool) { r.SelectFont(value); }},
    {"s", true, [](RtfReader& r, int value, bool) { r.ApplyStyle(StyleKind::Paragraph, value); }},
    {"cs", true, [](RtfReader& r, int value, bool) { r.ApplyStyle(StyleKind::Character, value); }},
    {"plain", false, [](RtfReader& r, int, bool) { r.ResetLook({}); }},
    {"pard", false,
     [](RtfReader& r, int, bool) {
       r.ResetLook(r.groups_.size() > 1 ? r.groups_[r.groups_.size() - 2].look : Look{});
       r.ApplyStyle(StyleKind::Character, 0);
       r.ApplyStyle(StyleKind::Paragraph, 0);
     }},

    // Characters
    {"u", true,
     [](RtfReader& r, int value, bool) {
       const char16_t unit = static_cast<char16_t>(value);
       r.Append({&unit, 1});
       r.tokenizer_.SkipFallback(r.Now().fallback_length);
     }},
    {"uc", true, [](RtfReader& r, int value, bool) { r.Now().fallback_length = value; }},
    {"bin", true, [](RtfReader& r, int value, bool) { r.tokenizer_.SkipBytes(value); }},
    {"bullet", false, [](RtfReader& r, int, bool) { r.Append(u"\u2022"); }},
    {"lquote", false, [](RtfReader& r, int, bool) { r.Append(u"\u2018"); }},
    {"rquote", false, [](RtfReader& r, int, bool) { r.Append(u"\u2019"); }},
    {"ldblquote", false, [](RtfReader& r, int, bool) { r.Append(u"\u201C"); }},
    {"rdblquote", false, [](RtfReader& r, int, bool) { r.Append(u"\u201D"); }},
    {"endash", false, [](RtfReader& r, int, bool) { r.Append(u"\u2013"); }},
    {"emdash", false, [](RtfReader& r, int, bool) { r.Append(u"\u2014"); }},
    {"\\", false, [](RtfReader& r, int, bool) { r.Append(u"\\"); }},
    {"{", false, [](RtfReader& r, int, bool) { r.Append(u"{"); }},
    {"}", false, [](RtfReader& r, int, bool) { r.Append(u"}"); }},
    {"~", false, [](RtfReader& r, int, bool) { r.Append(u" "); }},
    {"_", false, [](RtfReader& r, int, bool) { r.Append(u"\u2011"); }},

    // Lines and tables
    {"par", false, [](RtfReader& r, int, bool) { r.Append(kBreak); }},
    {"line", false, [](RtfReader& r, int, bool) { r.Append(kBreak); }},
    {"page", false, [](RtfReader& r, int, bool) { r.Append(kBreak); }},
    {"sect", false, [](RtfReader& r, int, bool) { r.Append(kBreak); }},
    {"row", false, [](RtfReader& r, int, bool) { r.Append(kBreak); }},
    {"cell", false, [](RtfReader& r, int, bool) { r.Append(u" "); }},
    {"listtext", false, [](RtfReader& r, int, bool) { r.swallows_tab_ = true; }},
    {"tab", false,
     [](RtfReader& r, int, bool) {
       if (!std::exchange(r.swallows_tab_, false)) r.Append(u"    ");
     }},
    {"fi", true, [](RtfReader& r, int value, bool) { r.Indent(value, true); }},
    {"li", true, [](RtfReader& r, int value, bool) { r.Indent(value, false); }},

    // The document
    {"ansicpg", true,
     [](RtfReader& r, int value, bool) {
       if (base::DecodeExactly(value, "a")) r.document_code_page_ = value;
     }},
    {"mac", false, [](RtfReader& r, int, bool) { r.document_code_page_ = base::kMacintoshCodePage; }},
    {"pc", false, [](RtfReader& r, int, bool) { r.document_code_page_ = 437; }},
    {"pca", false, [](RtfReader& r, int, bool) { r.document_code_page_ = 850; }},
    {"cbpat", true,
     [](RtfReader& r, int value, bool) {
       r.result_.shading_color = value == 0 ? kNoRtfColor : r.ColorAt(value);
     }},
    {"fonttbl", false, [](RtfReader& r, int, bool) { r.Now().destination = Destination::Fonts; }},
    {"colortbl", false, [](RtfReader& r, int, bool) { r.Now().destination = Destination::Colors; }},
    {"stylesheet", false, [](RtfReader& r, int, bool) { r.Now().destination = Destination::Styles; }},
};

const RtfReader::Word* RtfReader::FindWord(std::string_view name) {
  // A first-page header is read; it often holds the letter's head.
  static constexpr std::string_view kSkippedGroups[] = {
      "*",       "pict",   "info",     "generator", "footer",  "footerf", "footerl",
      "footerr", "header", "headerl",  "headerr",   "fldinst", "hl",      "tc",
      "tcn",     "xe",     "pgdsctbl", "pntxta",    "pntxtb"};
  static constexpr Word kSkip{"", false,
                              [](RtfReader& r, int, bool) { r.Now().destination = Destination::Skipped; }};
  static constexpr std::string_view kUnderlines[] = {"uld",  "uldash", "uldashd",  "uldashdd", "uldb",
                                                     "ulth", "ulthd",  "ulthdash", "ulw",      "ulwave"};
  static constexpr Word kUnderline{"", false,
                                   [](RtfReader& r, int, bool) { r.SetFlag(rtf_flag::kUnderline, true); }};

  if (std::ranges::find(kSkippedGroups, name) != std::end(kSkippedGroups)) return &kSkip;
  if (std::ranges::find(kUnderlines, name) != std::end(kUnderlines)) return &kUnderline;
  if (name == "chcbpat") name = "highlight";  // the ground of characters; "cbpat" is that of paragraphs
  if (name == "nestcell") name = "cell";
  if (name == "pntext") name = "listtext";  // as older programs write it
  const Word* const word = std::ranges::find(kWords, name, &Word::name);
  return word == std::end(kWords) ? nullptr : word;
}

uint32_t RtfReader::ColorAt(int index) const {
  return index >= 0 && index < std::ssize(colors_) ? colors_[index] : 0;
}

void RtfReader::SelectFont(int number) {
  const auto font = fonts_.find(number);
  if (font == fonts_.end()) return;
  Looks().font_name = font->second.name;
  Looks().charset = font->second.charset;
}

void RtfReader::ApplyStyle(StyleKind kind, int number) {
  const auto found = styles_.find({kind, number});
  if (found == styles_.end()) return;
  const Style& style = found->second;
  if (style.bold) SetFlag(rtf_flag::kBold, true);
  if (style.italic) SetFlag(rtf_flag::kItalic, true);
  if (style.font >= 0) SelectFont(style.font);
  if (style.half_points >= 0) Looks().font_size = static_cast<float>(style.half_points) / 2;
}

void RtfReader::ResetLook(const Look& look) { Looks() = look; }

// The first indent is the measure of the others.
void RtfReader::Indent(int value, bool is_first_line) {
  constexpr int kMaxTabs = 64;
  if (value == 0) return;
  const int tabs = is_first_line || indent_unit_ == 0 ? 1 : std::clamp(value / indent_unit_, 0, kMaxTabs);
  if (is_first_line || indent_unit_ == 0) indent_unit_ = value;
  for (int i = 0; i < tabs; ++i) Append(u"    ");
}

// ---- Groups ----

RtfText RtfReader::Read() {
  groups_.emplace_back();
  while (true) {
    const RtfToken token = tokenizer_.Next();
    switch (token.kind) {
      case RtfToken::Kind::End:
        FlushBytes();
        return std::move(result_);
      case RtfToken::Kind::GroupStart:
        BeginGroup();
        break;
      case RtfToken::Kind::GroupEnd:
        EndGroup();
        break;
      case RtfToken::Kind::Word:
        ReadWord(token);
        break;
      case RtfToken::Kind::Text:
        ReadText(token.text);
        break;
    }
  }
}

void RtfReader::BeginGroup() {
  if (groups_.size() == kDeepestGroup) {
    ++groups_too_deep_;
    return;
  }
  groups_.push_back(Group(Now()));
  if (Now().destination == Destination::Styles) {
    Now().destination = Destination::StyleEntry;
    style_key_ = {};
    style_ = {};
  } else if (Now().destination == Destination::StyleEntry) {
    Now().destination = Destination::Skipped;
  }
}

void RtfReader::EndGroup() {
  if (groups_too_deep_ > 0) {
    --groups_too_deep_;
    return;
  }
  FlushBytes();
  if (Now().destination == Destination::Fonts) FinishFont();
  if (Now().destination == Destination::StyleEntry) styles_.emplace(style_key_, style_);
  if (groups_.size() > 1) groups_.pop_back();
}

void RtfReader::ReadWord(const RtfToken& token) {
  if (Now().destination == Destination::Skipped) {
    if (token.word == "bin") tokenizer_.SkipBytes(token.parameter.value_or(0));
    return;
  }
  const Word* const word = FindWord(token.word);
  const bool skips_group = token.word == "*";
  if (Now().destination != Destination::Document && !skips_group) {
    ReadTableWord(token);
    return;
  }
  if (!word || (word->needs_parameter && !token.parameter)) return;
  FlushBytes();
  word->act(*this, token.parameter.value_or(0), token.parameter != 0);
}

void RtfReader::ReadText(const std::string& bytes) {
  switch (Now().destination) {
    case Destination::Document:
      bytes_ += bytes;
      break;
    case Destination::Fonts:
      for (const char byte : bytes) {
        if (byte == ';') {
          FinishFont();
        } else {
          font_name_ += byte;
        }
      }
      break;
    case Destination::Colors:
      ReadColors(bytes);
      break;
    default:
      break;
  }
}

// ---- The document's tables ----

void RtfReader::ReadTableWord(const RtfToken& token) {
  const std::string_view word = token.word;
  const int value = token.parameter.value_or(0);
  switch (Now().destination) {
    case Destination::Fonts:
      if (word == "f") font_number_ = value;
      if (word == "fcharset") font_charset_ = value;
      break;
    case Destination::Colors:
      if (word == "red") red_ = value;
      if (word == "green") green_ = value;
      if (word == "blue") blue_ = value;
      break;
    case Destination::StyleEntry:
      if (word == "s") style_key_ = {StyleKind::Paragraph, value};
      if (word == "cs") style_key_ = {StyleKind::Character, value};
      if (word == "b") style_.bold = token.parameter != 0;
      if (word == "i") style_.italic = token.parameter != 0;
      if (word == "fs") style_.half_points = value;
      if (word == "f") style_.font = value;
      break;
    default:
      break;
  }
}

void RtfReader::FinishFont() {
  if (font_name_.empty()) return;
  fonts_[font_number_] = {DecodeRtfText(font_name_, font_charset_ == kSymbolCharset ? 0 : font_charset_, 0),
                          font_charset_};
  font_name_.clear();
  font_charset_ = 0;
}

void RtfReader::ReadColors(std::string_view bytes) {
  for (const char byte : bytes) {
    if (byte != ';') continue;
    colors_.push_back(ColorComponent(red_) << 16 | ColorComponent(green_) << 8 | ColorComponent(blue_));
    red_ = green_ = blue_ = 0;
  }
}

// ---- Text ----

void RtfReader::FlushBytes() {
  if (bytes_.empty()) return;
  const std::string bytes = std::exchange(bytes_, {});
  Append(DecodeRtfText(bytes, Looks().charset, document_code_page_));
}

void RtfReader::Append(std::u16string_view text) {
  if (result_.runs.empty() || !LooksAlike(result_.runs.back(), Looks())) result_.runs.push_back(Looks());
  result_.runs.back().text += text;
}

}  // namespace pdf

pdf::RtfText RtfParserRun(std::string_view rtf) { return pdf::RtfReader(rtf).Read(); }
