#pragma once

// What stands on a page around a text, and could make room for it.

#include <functional>
#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "editors/section/page_content.h"
#include "editors/section/turned_box.h"
#include "pdf/annot/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/sdk/fwd.h"

namespace editors {

// Something on a page that can make room for a text.
struct Neighbour {
  const void* key;         // the same one for as long as the page is open
  CJXQ_FloatRect on_page;  // its box
  std::function<void(CJXQ_PointF by)> move;
  bool is_text = false;  // or a table
  // Of a slanted text, whose box on the page is mostly empty: what lies there does not belong to it.
  std::optional<TurnedBox> slanted = {};
  bool has_ink = true;  // some producers set each blank of a line as a text
  bool is_image = false;
  bool is_annotation = false;
  CJXQPDF_PathObject* path = nullptr;  // that it is
  FormsAround forms = {};              // that hold the path or image
  const void* follows = nullptr;       // the key of the text that it belongs to
  bool is_shared = false;              // a ground or frame behind it and the text that is edited
  const void* ground_of = nullptr;     // a text takes this along whenever it moves
  CJXQPDF_ImageObject* image = nullptr;

  // Returns its box in the axes of a text, to which `from_page` leads. In those of a slanted text, what is
  // drawn along them takes no more room than it has there.
  CJXQ_FloatRect BoxIn(const CJXQ_Matrix& from_page) const;
  bool IsWhiteGround() const;
};

// The texts on a page, without the one that is being edited.
struct TextsAround {
  std::vector<Neighbour> texts;
  std::unordered_set<const CJXQPDF_PageObject*> objects;    // that the texts consist of
  std::unordered_set<const CJXQPDF_PageObject*> in_tables;  // of these, which only move as a whole
};

// Texts come first, and what follows another neighbour last. What nobody sees is none.
std::vector<Neighbour> NeighboursOn(CPDFSDK_ViewPage& page_view, TextsAround around);
// The paths alone, without those that nobody sees.
std::vector<Neighbour> DrawingsOn(const CJXQPDF_Page& page);

// Returns the key of the text that an object or note lies on, or null.
const void* TextUnder(const CJXQ_FloatRect& box, std::span<const Neighbour> texts);
void TellAnnotationMoved(CPDFSDK_ViewPage& page_view, const CJXQPDF_Annot& annot);

}  // namespace editors
