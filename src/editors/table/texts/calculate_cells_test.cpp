/*
 * Runs the calculation command on small tables and reads the cells behind the selection. The first
 * test covers directions, places, undo and redo, the second the many ways to write amounts, and
 * the third the colour of a result on a picture. They go through the editor's command, so reading,
 * calculating and writing are tested together.
 */
#include <gtest/gtest.h>

#include "editors/table/table_commands.h"
#include "testing/table_session.h"

namespace {

TEST(TableCalculation, WritesResultsBesideTheSelection) {
  struct Case {
    int kind;
    int last_row, last_column;
    std::vector<std::array<int, 2>> places;
    std::vector<std::string> results;
  };
  // The second row counts as 0.1 and 0.3. Kind 4 gives (1201 + 0.1) / 2 = 600.55 and (2.5 + 0.3) /
  // 2 = 1.4 below the columns, while kind 1 keeps the percent sign, because all numbers of that
  // row are percentages. The empty results belong to rows or columns that were not selected.
  const Case cases[] = {
      {1, 1, 1, {{0, 2}, {1, 2}}, {"1203.5|", "40%|"}},
      {5, 0, 1, {{0, 2}, {1, 2}}, {"1201|", ""}},
      {4, 1, 1, {{2, 0}, {2, 1}}, {"600.55|", "1.4|"}},
      {8, 1, 0, {{2, 0}, {2, 1}}, {"0.1|", ""}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.kind);
    test::TableSession session({{"1,201", "2.5 kg", ""}, {"10%", "30%", ""}, {"", "", ""}});
    const std::string first = session.ContentAtRest();
    session.Select(0, 0, c.last_row, c.last_column);
    TableCommandRecord record(editors::table_command::kCalculate);
    record.calculation = c.kind;
    EXPECT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    const auto expect_results = [&] {
      for (size_t i = 0; i < c.places.size(); ++i)
        EXPECT_EQ(session.TextAt(c.places[i][0], c.places[i][1]), c.results[i]);
    };
    expect_results();
    // Undo must bring back the very same content, and redo the same results in the same places.
    session.UndoAll();
    EXPECT_EQ(session.ContentAtRest(), first);
    session.RedoAll();
    expect_results();
  }
}

TEST(TableCalculation, ReadsAndWritesNumbersAsTheTableDoes) {
  // The texts are the insides of PDF strings, so brackets are escaped and a backslash with three
  // octal digits is one character. A piece such as ") Tj 0 -12 Td (" ends the string and starts
  // another one 12 units lower, which gives a cell two lines. In the case of "250" above "300",
  // these must count as two amounts: 250 + 300 + 120 = 670.
  const struct {
    std::string first, second, sum;
  } cases[] = {{"1.045,50", "52,35", "1097,85|"},
               {"1 045,50", "52,35", "1097,85|"},
               {"-1 000 045 EUR", "5", "-1000040|"},
               {"2024 100", "5 17", "2146|"},
               {"5.185", "973,28", "6158,28|"},
               {"8.811.851", "5.178", "8817029|"},
               {"5.185", "973.28", "978.465|"},
               {"250) Tj 0 -12 Td (300", "120", "670|"},
               {"\\2611 200", "50", "-1150|"},  // with a dash for a minus
               {"1'200.50", "6'2", "1206.5|"},
               {"$100.50", "2 $500", "602.5|"},
               {"-$20", "\\261", "-20|"},
               {"1,000.00", "\\($500.00\\)", "500|"},
               {"EUR 1.000,00", "\\(500,00\\) EUR", "500|"},
               {"$\\(1,000\\)", "500 \\(2\\)", "-500|"},  // a note behind it
               {"100 \\(EUR\\)", "\\($\\) 200", "300|"},
               {"119.00) Tj 0 -11 Td (\\($100.00\\)", "5", "124|"},  // a remark below it
               {"VAT) Tj 0 -11 Td (\\(19 %\\)", "5", "5|"},
               {"\\(20.00\\)) Tj 0 9 Td (90.00) Tj 0 -18 Td (30.00", "5", "105|"},  // lines of an account
               {"\\(12.00\\)) Tj 0 -11 Td (\\(8.00\\)) Tj 0 -11 Td (refunds", "5", "-15|"},
               {"\\(12.00\\)) Tj 0 9 Td (Refunds) Tj 0 -18 Td (\\(8.00\\)", "5", "-15|"},
               {"1,000.00", "500.00-", "500|"},
               {"$ 1,000.00", "- $ 500.00", "500|"},
               {"12%", "\\(5.0\\)%", "7%|"},
               {"2-", "3", "5|"},  // marks at school
               {"12.500 EUR", "350 EUR", "12850|"},
               {"$1.200", "$350", "1550|"},
               {"$1.250", "$0.50", "1.75|"},
               {"$3.459", "$3.599", "7.058|"},
               {"\\2431.459", "\\2431.599", "3.058|"},
               {"1,250 kg", "0,375 kg", "1,625|"},
               {"1.500,\\261", "20,-", "1520|"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.first);
    test::TableSession session({{c.first, c.second, ""}});
    session.Select(0, 0, 0, 1);
    TableCommandRecord record(editors::table_command::kCalculate);
    record.calculation = 1;
    EXPECT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    EXPECT_EQ(session.TextAt(0, 2), c.sum);
    // The result has no style of its own to start from and should take over the size of its
    // neighbours.
    EXPECT_EQ(session.editor.GetTextStyle(*session.table().CellAt(0, 2))->font_size, 10);
  }
}

TEST(TableCalculation, ASumIsSeenOnAPictureThatIsDarkBelowTheHeadOnly) {
  const std::string head = "1 g 1 0 0 1 55 680 Tm (Fruit) Tj 100 0 Td (Price) Tj ",
                    figs = "0 g 1 0 0 1 55 650 Tm (Figs) Tj 100 0 Td (20) Tj ";
  // Both drawing orders must give the same colour, so the result may not depend on which text
  // comes first in the page.
  for (const std::string& texts : {head + figs, figs + head}) {
    SCOPED_TRACE(texts);
    // The picture is two samples high and is stretched from 600 to 740, so its halves meet at 670,
    // the lower edge of the head. The white text of the head stands on the upper half, the figs
    // and the sum on the lower. A sum that copied the white of the head would fail here.
    test::TableSession session(
        test::TableSession::Drawn::Here,
        "q 300 0 0 140 0 600 cm BI /W 1 /H 2 /BPC 8 /CS /G /F /AHx ID 10FF> EI Q 50 670 200 30 re 50 640 200 "
        "30 re 50 610 200 30 re 150 610 100 90 re S BT /F1 10 Tf " +
            texts + "ET");
    session.Select(0, 1, 1, 1);
    TableCommandRecord record(editors::table_command::kCalculate);
    record.calculation = 2;
    ASSERT_TRUE(session.editor.ExecuteCommand(&session.table(), record, &session.view));
    // The head has no number, so only the 20 counts. The colour is worth checking only if the sum
    // is there.
    ASSERT_EQ(session.TextAt(2, 1), "20|");
    EXPECT_EQ(session.editor.GetTextStyle(*session.table().CellAt(2, 1))->fill_color, 0xFF000000);
  }
}

}  // namespace
