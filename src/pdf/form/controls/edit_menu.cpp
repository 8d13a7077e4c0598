// The menu that the right mouse button opens over text.

#include <algorithm>

#include "pdf/form/controls/edit.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/sdk/page_view.h"

namespace {

// The fixed commands follow the rows of `commands` in ShowMenu, where row i becomes i + kMenuUndo:
// Cut is row 2 and command 3. kMenuWords comes last because the suggestions count up from it, 8
// for the first and 9 for the second.
enum MenuCommand {
  kMenuUndo = 1,
  kMenuRedo,
  kMenuCut,
  kMenuCopy,
  kMenuPaste,
  kMenuDelete,
  kMenuSelectAll,
  kMenuWords
};

constexpr size_t kMaxSuggestions = 5;

}  // namespace

// A place stands behind its character, so `begin` stops on the character before the word and `end`
// on its last letter. In "a cat", a point at place 4 gives begin 2 and end 5, which is "cat".
CJXQ_Edit::Range CPWL_Edit::WordAt(CJXQ_PointF point) {
  const CJXQPDF_VariableText& text = GetEdit().GetVariableText();
  point.y -= GetLetterShift();
  CJXQ_Edit::Range word;
  word.begin = word.end = GetEdit().SearchWordPlace(point);
  while (pdf::IsSpelled(text.GetCharacter(word.begin))) word.begin = text.GetPrevWordPlace(word.begin);
  // At the end of the text the next place equals the current one, and that ends the loop.
  for (auto next = text.GetNextWordPlace(word.end);
       next != word.end && pdf::IsSpelled(text.GetCharacter(next)); next = text.GetNextWordPlace(next)) {
    word.end = next;
  }
  return word;
}

bool CPWL_Edit::ShowMenu(const PointerEvent& event) {
  const CJXQ_PointF point = event.point;
  if (IsComposing()) return false;
  CPWL_Wnd::OnPointer(event);
  const pdf::AttachedWidget* const attached = GetAttachedData();
  if (!IsInText(point) || !GetSystemHandler() || !attached || !attached->view) return false;
  SetFocus();
  CJXQ_SystemHandler& system = *GetSystemHandler();
  const CJXQ_Edit& edit = GetEdit();
  // Taken before the menu opens, so that a suggestion replaces the word under the pointer,
  // whatever is selected.
  const CJXQ_Edit::Range word = WordAt(point);

  std::vector<pdf::MenuItem> items;
  std::vector<std::u16string> suggestions;
  const CJXQ_WideString spelled = edit.GetRangeText(word);
  if (!IsReadOnly() && spelling_ && !spelled.empty() && !spelling_->IsCorrect(spelled)) {
    suggestions = spelling_->GetSuggestions(spelled);
  }
  for (size_t i = 0; i < std::min(suggestions.size(), kMaxSuggestions); ++i) {
    items.push_back({.command = kMenuWords + static_cast<int>(i), .label = suggestions[i]});
  }
  if (!items.empty()) items.emplace_back();
  // In a read-only field only Copy and Select All can be enabled.
  const bool may_change = !IsReadOnly(), has_selection = edit.IsSelected();
  const struct {
    const char16_t* label;
    bool enabled;
  } commands[] = {
      {u"&Undo", may_change && edit.CanUndo()},
      {u"&Redo", may_change && edit.CanRedo()},
      {u"Cu&t", may_change && has_selection && MayCopy()},
      {u"&Copy", has_selection && MayCopy()},
      {u"&Paste", may_change && !system.GetPageObjectText().empty()},
      {u"&Delete", may_change && has_selection},
      {u"&Select All", edit.GetTotalWords() > 0},
  };
  for (int i = 0; i < static_cast<int>(std::size(commands)); ++i) {
    // 3 - 1 = 2, so rows 0 and 1, Undo and Redo, drop out without the style; later rows keep their
    // numbers.
    if (i < kMenuCut - kMenuUndo && !HasFlag(pdf::edit_style::kUndo)) continue;
    std::u16string label = GetProvider() ? GetProvider()->LoadMenuString(i) : std::u16string();
    if (label.empty()) label = commands[i].label;
    items.push_back({.command = i + kMenuUndo, .label = std::move(label), .enabled = commands[i].enabled});
  }
  system.SetCursor(pdf::cursor::kArrow);
  const CJXQ_Matrix to_page = GetWindowMatrix() * attached->view->view_matrix.InverseOrIdentity();
  RunMenuCommand(system.TrackPopupMenu(items, attached->view->page, to_page.Transform(point)), word,
                 suggestions);
  return true;
}

void CPWL_Edit::RunMenuCommand(int command, const CJXQ_Edit::Range& word,
                               const std::vector<std::u16string>& suggestions) {
  switch (command) {
    case kMenuUndo:
      // The host's history comes first; the control undoes a step itself only if the host reports
      // that it did not.
      if (!GetSystemHandler()->GetHost().UndoLastStep()) Undo();
      return;
    case kMenuRedo:
      if (!GetSystemHandler()->GetHost().RedoLastStep()) Redo();
      return;
    case kMenuCut:
      return CutText();
    case kMenuCopy:
      return CopyText();
    case kMenuPaste:
      return PasteText();
    case kMenuDelete:
      return Clear();
    case kMenuSelectAll:
      return SelectAll();
    default:
      break;
  }
  // Command 9 gives 9 - 8 = 1, the second suggestion. A command below 8, such as 0, wraps round to
  // a huge number here, so the next line tests `command` itself.
  const size_t suggestion = static_cast<size_t>(command) - kMenuWords;
  if (command < kMenuWords || suggestion >= std::min(suggestions.size(), kMaxSuggestions)) return;
  GetEdit().SetSel(word.begin, word.end);
  ReplaceSelection(suggestions[suggestion]);
}
