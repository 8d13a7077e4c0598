// A table of 100 by 30 cells: a typed key should take less than 20 ms, colouring all cells less than half a
// second.

#include <benchmark/benchmark.h>

#include "host/own_host.h"
#include "testing/table_session.h"

namespace {

// Times three actions on a large table: typing a letter, colouring all cells and inserting a row.
// Each benchmark builds its own session before the timed loop. ManyTexts installs the host, and as
// its result is an argument of the session, that happens before the session exists.
test::TableSession::Texts ManyTexts() {
  host::InstallOwnHost();
  test::TableSession::Texts texts(100, std::vector<std::string>(30));
  for (size_t row = 0; row < texts.size(); ++row) {
    for (size_t column = 0; column < texts[row].size(); ++column)
      texts[row][column] = std::to_string(row * column);
  }
  return texts;
}

void TypedKey(benchmark::State& state) {
  test::TableSession session(ManyTexts());
  const TableCellPtr cell = session.table().CellAt(50, 15);
  CJXQPDF_EditHandle* const text = cell->GetContents().at(0).get();
  session.editor.PlaceCaretInTable(&session.table(), cell->GetRect().Center());
  for (auto _ : state) {
    if (!session.editor.InsertText(text, u"a")) state.SkipWithError("refused");
  }
  // Each of the 200 iterations set below types one letter, so fewer than 200 characters mean that
  // some were lost. Both numbers have to change together.
  if (session.TextAt(50, 15).size() < 200) state.SkipWithError("nothing was typed");
}
BENCHMARK(TypedKey)->Unit(benchmark::kMillisecond)->Iterations(200);

void ColorAllCells(benchmark::State& state) {
  test::TableSession session(ManyTexts());
  session.Select(0, 0, 99, 29);
  TableCommandRecord record(editors::table_command::kBackground);
  for (auto _ : state) {
    // A new colour in each pass, so that no pass merely repeats the one before.
    ++record.background;
    if (!session.editor.ExecuteCommand(&session.table(), record, &session.view))
      state.SkipWithError("refused");
  }
}
BENCHMARK(ColorAllCells)->Unit(benchmark::kMillisecond);

// A row in the middle: half of the texts move.
void InsertRow(benchmark::State& state) {
  test::TableSession session(ManyTexts());
  for (auto _ : state) {
    session.Select(50, 0, 50, 0);
    const TableCommandRecord record(editors::table_command::kInsertRowAbove);
    if (!session.editor.ExecuteCommand(&session.table(), record, &session.view))
      state.SkipWithError("refused");
  }
}
// Each pass leaves one more row, so the fixed count keeps the table at 105 rows at most.
BENCHMARK(InsertRow)->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
