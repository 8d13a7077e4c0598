/*
 * Lets each text vote with its number of characters for the quarter turn that makes it upright,
 * and multiplies a chosen turn onto the form matrices.
 */
#include "pdf/text/upright_turn.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "pdf/page/text_object.h"
#include "pdf/text/line_pieces.h"

namespace pdf {

CJXQ_Matrix FindTurnToUpright(std::span<const PlacedText> texts) {
  struct Direction {
    CJXQ_Matrix turn;
    int64_t letters = 0;
    float largest_size = 0;
  };
  // The unturned direction has to stay first: it is compared by its index below, and it wins a
  // tie, as max_element returns the first of equals.
  std::array<Direction, 4> directions{
      {{{}}, {{0, 1, -1, 0, 0, 0}}, {{-1, 0, 0, -1, 0, 0}}, {{0, -1, 1, 0, 0, 0}}}};
  for (const PlacedText& text : texts) {
    if (text.object->GetFontSize() < 0) continue;  // stands on its head under an upright matrix
    for (Direction& direction : directions) {
      const PlacedText turned{text.object, text.form_matrix * direction.turn};
      if (!IsUpright(turned)) continue;
      direction.letters += text.object->CountChars();
      direction.largest_size =
          std::max(direction.largest_size, text.object->GetFontSize() * turned.ToPage().d);
      break;
    }
  }
  // Below an upright title the rest are the labels of a chart.
  const Direction& most = *std::ranges::max_element(directions, {}, &Direction::letters);
  // An upright title of size 20 outweighs any number of turned letters of size 8.
  return directions[0].largest_size > most.largest_size ? CJXQ_Matrix() : most.turn;
}

void Turn(std::span<PlacedText> texts, const CJXQ_Matrix& turn) {
  for (PlacedText& text : texts) text.form_matrix = text.form_matrix * turn;
}

}  // namespace pdf
