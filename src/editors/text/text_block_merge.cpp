// Merges blocks of text into one.

#include <algorithm>
#include <cmath>

#include "editors/manager/edit_manager.h"
#include "editors/section/text_converter.h"
#include "editors/section/word_order.h"
#include "editors/text/text_editor.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"
#include "pdf/text/merge/paragraph_split.h"

using TextEditor = CJXQPDF_TextEditor;
using TextHandle = CJXQPDF_TextEditHandle;

namespace {

float DifferenceOfAngles(float a, float b) {
  const float difference = std::fabs(a - b);
  return difference > 359 ? 360 - difference : difference;
}

bool TextBlockTopBefore(const std::shared_ptr<CJXQPDF_EditHandle>& a,
                        const std::shared_ptr<CJXQPDF_EditHandle>& b) {
  return a->GetObjectRect().top - b->GetObjectRect().top >= editors::kTolerance;
}

}  // namespace

TextEditor::MergeResult TextEditor::MergeTextBlocks(std::vector<HandlePtr> handles, bool keep_order,
                                                    HandlePtr& merged) {
  std::erase_if(handles, [](const HandlePtr& handle) { return !AsTextHandle(handle.get()); });
  if (handles.size() < 2) return MergeResult::TooFew;
  CPDFSDK_ViewPage* const page = handles[0]->page;
  const int rotation = static_cast<int>(page->PageViewGetRotationDegrees());
  const bool lies_on_its_side = rotation != 0 && rotation != 180;
  constexpr float kLargestTurn = 0.1f, kLeastOverlap = 0.1f;
  for (size_t i = 0; i < handles.size(); ++i) {
    const CJXQ_FloatRect rect = handles[i]->GetBoundingRect(/*with_owner=*/false);
    for (size_t j = i + 1; j < handles.size(); ++j) {
      if (DifferenceOfAngles(handles[i]->GetRotation(), handles[j]->GetRotation()) > kLargestTurn) {
        return MergeResult::TurnedDifferently;
      }
      const CJXQ_FloatRect other = handles[j]->GetBoundingRect(/*with_owner=*/false);
      if (lies_on_its_side ? rect.HorizontalOverlapAtLeast(other, kLeastOverlap)
                           : rect.VerticalOverlapAtLeast(other, kLeastOverlap)) {
        return MergeResult::SideBySide;
      }
    }
  }
  if (!keep_order) std::ranges::stable_sort(handles, TextBlockTopBefore);

  const std::shared_ptr<TextHandle> whole = NewTextHandle(page);
  merged = whole;
  TextBoxBlock record;
  Section::Objects objects;
  for (const HandlePtr& handle : handles) {
    if (!SelectHandle(handle.get(), /*notify=*/true)) continue;
    TextHandle& part = static_cast<TextHandle&>(*handle);
    TextBoxBlock part_record;
    Section::Objects part_objects;
    if (!converter().ConvertSectionToObjects(*part.section, part_record, part_objects) ||
        part_record.rect.IsEmpty()) {
      continue;  // it stays as it is
    }
    std::ranges::move(part_objects, std::back_inserter(objects));
    if (keep_order) {
      // The next block begins a new paragraph, even after a full line.
      record.flags = editors::kJoinedBlocks;
      const float least_distance = pdf::LeastLineDistance(part_record);
      for (size_t i = 0; i < part_record.lines.size(); ++i) {
        if (i + 1 == part_record.lines.size() || editors::EndsParagraph(part_record, i, least_distance))
          record.line_indices.insert(static_cast<int>(record.lines.size() + i));
      }
    }
    const bool goes_first = !keep_order && !record.lines.empty() && part_record.rect.top > record.rect.top;
    record.lines.insert(goes_first ? record.lines.begin() : record.lines.end(),
                        std::make_move_iterator(part_record.lines.begin()),
                        std::make_move_iterator(part_record.lines.end()));
    record.rect.UnionNonEmpty(part_record.rect);
    BeginTrack(handle.get());
    SetEditDirtyFlags(part, editors::handle_flag::kDeleted);
  }

  if (objects.empty() && WithSection(handles[0].get())) {
    // The new block replaces the first one.
    const Section& first = *static_cast<TextHandle&>(*handles[0]).section;
    whole->section = converter().CreateSectionEdit(*page, first.GetRect());
    if (whole->section) {
      whole->section->SetObserver(this);
      whole->section->SetPlateRect(first.GetEdit().GetPlateRect(), /*refresh=*/false);
      whole->section->NotifyChanged();
    }
  } else {
    whole->SetTextBoxRecord(std::move(record));
  }
  if (GetManager()) {
    EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
    whole->SetLayer(order.HighestLayer(page) + 1);
    order.AddAndSort(whole);
    order.InsertObjectsForLayer(*whole, std::move(objects));
  }
  return MergeResult::Merged;
}
