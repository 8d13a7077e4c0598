/*
 * Cuts stressed characters and their dots out of the texts of a line. Links are first turned into
 * cut places for each text, then each run is rebuilt from the pieces: dots become decorations, and
 * the rest stays in the run.
 */
#include "layout/textrun/emphasis_organizer.h"

#include <map>

#include "layout/elements/text/text_cuts.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/emphasis_marks.h"

namespace layout {

void CJXQDFLR_TextRun_EmOrganizer::Process(LineEdit& line) {
  const std::vector<EmphasisLink> links = FindEmphasisLinks(line);
  if (links.empty()) return;

  std::unordered_map<const CJXQDFLR_ContentElement*, std::map<int, bool>> cuts;  // true where a dot begins
  for (const EmphasisLink& link : links) {
    // insert leaves an entry that exists, so a dot's true is not lost to a neighbour's cut. The
    // dot itself is assigned, as it must replace a false.
    cuts[link.base.text].insert({{link.base.index, false}, {link.base.index + 1, false}});
    cuts[link.mark.text][link.mark.index] = true;
    cuts[link.mark.text].insert({link.mark.index + 1, false});
  }
  // A copy, because emptied runs are erased from line.children in the loop.
  for (CJXQDFLR_StructureElement* run : StructureList(line.children)) {
    ElementList content;
    bool has_changed = false;
    for (CJXQDFLR_ContentElement* element : Content(*run)) {
      const auto cut = cuts.find(element);
      if (cut == cuts.end()) {
        content.push_back(element);
        continue;
      }
      has_changed = true;
      std::vector<int> places;
      for (const auto& [place, is_dot] : cut->second) places.push_back(place);
      for (CJXQDFLR_ContentElement* piece : CutTextAt(*AsTextElement(element), places)) {
        const auto dot = cut->second.find(piece->GetCharIntRange().begin);
        // Only a piece that begins at a true place is a dot; the cut one index later keeps it to a
        // single character.
        if (dot == cut->second.end() || !dot->second) {
          content.push_back(piece);
          continue;
        }
        line.decorations.push_back(&NewLeaf(line.context(), StructureType::kEmphasisMarks, {piece},
                                            ContentsKind::kContent, run->GetOrientation()));
      }
    }
    if (!has_changed) continue;
    // Asked before the content is moved away.
    const bool is_empty = content.empty();
    StoreChildren(*run, std::move(content));
    if (!is_empty) continue;
    std::erase(line.children, run);
    Retire(*run);
  }
}

}  // namespace layout
