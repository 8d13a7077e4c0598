// The words of a page, in the order in which its content draws them.

#include "pdf/core/objects/document.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/document.h"
#include "scripting/forms/form_access.h"

namespace {

// From here on each character is a word, as in Chinese. What lies below is separated by spaces.
constexpr char16_t kLastSpacedCharacter = 0x28FF;

// A word carries the spaces that follow it. Words don't go on from one text object to the next.
void AppendWords(const CJXQPDF_TextObject& text, std::vector<CJXQ_WideString>& words) {
  const CJXQPDF_Font* const font = text.GetFont();
  if (!font) return;
  const size_t before = words.size();
  bool is_in_word = false;
  for (const std::uint32_t code : text.GetCharCodes()) {
    const CJXQ_WideString unicode = font->UnicodeFromCharCode(code);
    const char16_t c = unicode.empty() ? u'\0' : unicode[0];
    const bool is_word_itself = c > kLastSpacedCharacter;
    if (is_word_itself || (c != u' ' && !is_in_word)) words.emplace_back();
    is_in_word = c != u' ' && !is_word_itself;
    if (words.size() > before && c != u'\0') words.back() += c;
  }
}

}  // namespace

const std::vector<CJXQ_WideString>& CJS_Document::WordsOf(int index) {
  RequirePermission(scripting::kMayExtract);
  CJXQPDF_Document& document = scripting::DocumentOf(GetRuntime()).GetPDFDocument();
  CJXQPDF_Dictionary* const dictionary = document.GetPage(index);
  if (!dictionary) throw scripting::ScriptError();
  if (words_.run == GetRuntime().GetRunCount() && words_.page == index) return words_.words;

  words_ = {.run = GetRuntime().GetRunCount(), .page = index, .words = {}};
  CJXQPDF_Page page;
  page.Load(&document, dictionary, /*create_render_cache=*/false);
  page.ParseContent();
  for (const auto& object : page.GetObjects()) {
    if (object->GetType() == pdf::PageObjectType::Text)
      AppendWords(static_cast<const CJXQPDF_TextObject&>(*object), words_.words);
  }
  return words_.words;
}

CJXQ_WideString CJS_Document::GetPageNthWord(const scripting::Arguments& arguments) {
  const std::vector<CJXQ_WideString>& words = WordsOf(arguments[0].ToInt());
  const int index = arguments[1].ToInt();
  CJXQ_WideString word = index >= 0 && index < std::ssize(words) ? words[index] : CJXQ_WideString();
  if (arguments.size() < 3 || arguments[2].ToBool()) {
    word.TrimLeft();
    word.TrimRight();
  }
  return word;
}

int CJS_Document::GetPageNumWords(const scripting::Arguments& arguments) {
  return static_cast<int>(WordsOf(arguments[0].ToInt()).size());
}
