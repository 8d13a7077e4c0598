/*
 * Reads words off a cursor and can step back to an operator's operands, for which it remembers
 * where the latest words began.
 */
#include "pdf/core/objects/token_scanner.h"

#include <vector>

std::string_view CJXQPDF_TokenScanner::GetWord() {
  const std::string_view token = GetNextToken().text;
  // Counted back from the token's end, which leaves out any blanks skipped before it.
  const size_t start = cursor_.position() - token.size();
  if (token == "<") {
    while (!cursor_.AtEnd() && cursor_.Next() != '>') continue;
  } else if (token == "(") {
    pdf::ReadLiteralString(cursor_);
  }
  return cursor_.Since(start);
}

bool CJXQPDF_TokenScanner::FindOperatorParam(std::string_view operator_word, size_t operand_count) {
  std::vector<size_t> starts(operand_count + 1);  // a ring: where the last words began
  for (size_t words_before = 0;; ++words_before) {
    starts[words_before % starts.size()] = GetPosition();
    const std::string_view word = GetWord();
    if (word.empty()) return false;
    if (word == operator_word && words_before >= operand_count) {
      // With two operands the ring has 3 places. An operator at word 5 goes back to place (5 - 2)
      // % 3 = 0, where word 3 began.
      SetPosition(starts[(words_before - operand_count) % starts.size()]);
      return true;
    }
  }
}
