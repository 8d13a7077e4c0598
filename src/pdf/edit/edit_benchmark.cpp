// Keystrokes in long texts.

#include <benchmark/benchmark.h>

#include "pdf/edit/edit.h"
#include "testing/typewriter_fonts.h"

namespace {

// Whole words are appended, so the text may end slightly over `length`. A line feed follows the
// word that reaches or crosses a multiple of `paragraph`: with 11 characters a word and 1000, that
// is first the 91st, as 1001 % 1000 = 1 < 11. `word` must not be empty, or the loop would not end.
std::u16string LongText(int length, int paragraph, std::u16string_view word) {
  std::u16string text;
  while (std::ssize(text) < length) {
    text += word;
    if (std::ssize(text) % paragraph < std::ssize(word)) text += u'\n';
  }
  return text;
}

void PrepareEdit(CJXQ_Edit& edit, IJXQPDF_VariableText_Provider& fonts, bool rich) {
  edit.SetProvider(&fonts);
  edit.SetPlateRect({0, 500, 0, 700});
  edit.SetFontSize(10);
  edit.SetMultiLine(true);
  edit.SetAutoReturn(true);
  edit.EnableScroll(true);
  edit.SetRichText(rich);
  edit.Initialize();
}

void Keystroke(benchmark::State& state, std::u16string_view word, int paragraph, bool rich) {
  test::TypewriterFonts fonts;
  CJXQ_Edit edit;
  PrepareEdit(edit, fonts, rich);
  edit.SetText(LongText(100'000, paragraph, word));
  // About half of the text stands behind the caret. The edit outlives the iterations, so the
  // inserted characters add up.
  edit.SetCaretByIndex(50'000);
  for (auto _ : state) edit.InsertWord(word[0]);
}
BENCHMARK_CAPTURE(Keystroke, paragraphs, u"some words ", 1000, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Keystroke, rich_paragraphs, u"some words ", 1000, true)->Unit(benchmark::kMicrosecond);
// The text stays far below 1,000,000 characters, so LongText adds no line feed.
BENCHMARK_CAPTURE(Keystroke, one_paragraph, u"some words ", 1'000'000, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Keystroke, hebrew, u"שלום 12 ", 1'000'000, true)->Unit(benchmark::kMicrosecond);

// As a list box has one for each of its options.
void SmallTexts(benchmark::State& state) {
  test::TypewriterFonts fonts;
  for (auto _ : state) {
    // Declared inside the loop, so destroying the 20,000 edits is timed as well.
    std::vector<std::unique_ptr<CJXQ_Edit>> edits;
    for (int i = 0; i < 20'000; ++i) {
      CJXQ_Edit& edit = *edits.emplace_back(CreateEditEngine());
      edit.SetProvider(&fonts);
      edit.SetFontSize(10);
      edit.Initialize();
      edit.SetText(u"One of the options");
    }
  }
}
BENCHMARK(SmallTexts)->Unit(benchmark::kMillisecond);

void Paste(benchmark::State& state) {
  // Built once, outside the timed loop, while each iteration pastes into a new edit.
  const std::u16string text = LongText(100'000, 1000, u"some words ");
  for (auto _ : state) {
    test::TypewriterFonts fonts;
    CJXQ_Edit edit;
    PrepareEdit(edit, fonts, true);
    edit.InsertText(text);
  }
}
BENCHMARK(Paste)->Unit(benchmark::kMillisecond);

}  // namespace
