#include "pdf/text/upright_turn.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "pdf/page/text_object.h"
#include "pdf/text/line_pieces.h"

namespace pdf {

CJXQ_Matrix FindTurnToUpright(std::span<const PlacedText> texts) {
  const std::array<CJXQ_Matrix, 4> turns{
      {{}, {0, 1, -1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, -1, 1, 0, 0, 0}}};
  std::array<int64_t, turns.size()> letters = {};
  for (const PlacedText& text : texts) {
    if (text.object->GetFontSize() < 0) continue;  // stands on its head under an upright matrix
    const auto stands_upright = [&](const CJXQ_Matrix& turn) {
      return IsUpright({text.object, text.form_matrix * turn});
    };
    const auto turn = std::ranges::find_if(turns, stands_upright);
    if (turn != turns.end()) letters[turn - turns.begin()] += text.object->CountChars();
  }
  return turns[std::ranges::max_element(letters) - letters.begin()];
}

void Turn(std::span<PlacedText> texts, const CJXQ_Matrix& turn) {
  for (PlacedText& text : texts) text.form_matrix = text.form_matrix * turn;
}

}  // namespace pdf
