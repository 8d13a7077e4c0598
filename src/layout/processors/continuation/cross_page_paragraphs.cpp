/*
 * Carries paragraph keys from one page to the next through the history in the document memory. Run
 * first scores the paragraphs that open this page against the summaries kept for the page before,
 * and the best match takes over the old key. Then it stores summaries of this page's last lines
 * for the next page. The order matters: a paragraph that fills the page is both head and tail, and
 * its summary must hold the key it has just taken over.
 */
#include "layout/processors/continuation/cross_page_paragraphs.h"

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/continuation/continuation_score.h"
#include "layout/processors/continuation/edge_line_rules.h"
#include "layout/processors/continuation/edge_paragraphs.h"
#include "layout/processors/continuation/page_furniture.h"
#include "layout/processors/continuation/text_marks.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/page.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool HasOnePage(const CJXQDFLR_RecognizeContext& context) {
  const CJXQPDF_Document* document = context.page.GetDocument();
  return document && document->GetPageCount() == 1;
}

bool HasUnsuitableShape(const Element& root, const CJXQDFLR_Rect& page) {
  // A portrait page of 595 by 842 passes, since 1190 is not below 842. A page of 960 by 540 is
  // wider than 1.25 * 540 = 675 and passes only as a spread of two pages.
  return 2 * page.Width() < page.Height() ||
         (page.Width() > 1.25f * page.Height() && !IsTwoPageSpread(root, page));
}

// The chain of a paragraph may already lead to the next column: all its parts on the page get the new key.
void ReplaceKey(const Element& root, int old_key, int key) {
  for (const StructureType type : {StructureType::kParagraph, StructureType::kListItem}) {
    for (Element* paragraph : CollectDescendants(root, type)) {
      if (GetCrossKey(*paragraph) == old_key) SetCrossKey(*paragraph, key);
    }
  }
}

// The best pair, and of pairs that are about as good the first.
void JoinWithLastPage(const Element& root, const JXQDFLR_CrossPageRecord& last_page,
                      std::vector<CJXQDFLR_ParaLineArray>& heads) {
  // After a pair with 0.60, one with 0.64 is ignored because it stays below 0.66, while 0.67 takes
  // its place.
  constexpr float kLeastScore = 0.56f, kAboutAsGood = 0.06f;
  float best = 0;
  int key = 0;
  Element* joined = nullptr;
  for (const JXQDFLR_CrossPageParagraph& summary : last_page.paragraphs) {
    const CJXQDFLR_ParaLine tail(summary);
    for (const CJXQDFLR_ParaLineArray& head : heads) {
      const float score = ScoreAcrossPages(tail, head);
      if (score <= kLeastScore || score < best + kAboutAsGood) continue;
      best = score;
      key = summary.key;
      joined = &head.element;
    }
  }
  if (!joined) return;
  // Read before the new key overwrites it, because ReplaceKey finds the other parts of the chain
  // by the old one.
  const int old_key = GetCrossKey(*joined);
  SetCrossKey(*joined, key);
  if (old_key > 0) ReplaceKey(root, old_key, key);
}

JXQDFLR_CrossPageParagraph Summarize(const CJXQDFLR_ParaLine& tail) {
  Element& paragraph = *tail.element->GetOwner();
  // A key below 1 stands for none. A paragraph that is already in a chain keeps its key, so a
  // chain can run over several pages.
  if (GetCrossKey(paragraph) < 1) SetCrossKey(paragraph, NextCrossParagraphId());
  return {.key = GetCrossKey(paragraph),
          .box = tail.box,
          .text = GetParagraphText(paragraph),
          .type = tail.type,
          .font_size = tail.font_end,
          .weight = tail.last_weight,
          .indent = tail.end_indent,
          .ragged = RaggednessAbove(tail),
          .color = tail.last_color};
}

}  // namespace

Status CJXQDFLR_CrossPageParaProcessor::Run(IJXQDFLR_CallBack*) {
  const DocumentMemory* memory = context().options.memory;
  Element* root = context().result_root;
  const CJXQDFLR_Rect page = context().GetPageRect();
  if (!memory || !memory->history || !root || root->IsLeaf() || HasOnePage(context()) ||
      HasUnsuitableShape(*root, page)) {
    return kFinished;
  }

  JXQDFLR_CrossPageHistory& history = *memory->history;
  const int page_index = context().GetPageIndex();
  EdgeParagraphs edges = CollectEdgeParagraphs(*root);
  if (const JXQDFLR_CrossPageRecord* last_page = page_index > 0 ? history.FindPage(page_index - 1) : nullptr)
    JoinWithLastPage(*root, *last_page, edges.heads);

  if (history.records.empty()) history.records.emplace_back().page_index = page_index;
  JXQDFLR_CrossPageRecord& record = history.records.back();
  // If the last record belongs to another page, it is left as it is and the tails are not stored.
  if (record.page_index != page_index) return kFinished;
  // A second run on the same page replaces its summaries instead of adding to them.
  record.paragraphs.clear();
  for (const CJXQDFLR_ParaLine& tail : edges.tails) record.paragraphs.push_back(Summarize(tail));
  return kFinished;
}

}  // namespace layout
