/*
 * Drives the layout of a form from start to end, with pauses between content areas. BeginLayout
 * prepares the pages and creates the layouter, ContinueLayout calls LayOutArea until the content
 * is done and then lets the pages finish and commit. `progress_` and `content_` together tell the
 * stage: 0 means not started, a layouter means running, progress without one means finished.
 * Changes of the form mark the layout as pending unless the layout itself makes them.
 */
#include "xfa/pages/layout_processor.h"

#include "xfa/model/document.h"
#include "xfa/pages/form_pages.h"

// Lays the content out area by area, and gives each part to the pages.
class CXFA_LayoutProcessor final : public IXFA_DocLayout {
 public:
  // `items_` must be declared before `pages_`, which keeps a reference to it. The document needs
  // its notify handler by now.
  explicit CXFA_LayoutProcessor(XfaDocument& document)
      : document_(document), items_(*document.GetFormNotify()), pages_(document, items_) {}

  Start BeginLayout(bool force) override;
  int ContinueLayout(IJXQ_Pause* pause) override;
  bool RelayoutChanged() override;

  int GetPageCount() const override { return pages_.GetPageCount(); }
  IXFA_LayoutPage* GetPageAt(int index) const override { return pages_.GetPageAt(index); }
  CXFA_LayoutItem* GetLayoutItemOf(const CXFA_Node& node) const override { return node.GetLayoutItem(); }
  bool IsCutShort() const override { return is_cut_short_; }
  bool IsLayoutPending() const override { return is_pending_; }

  // The layout's own changes of the form ask for no other.
  void MarkContainerChanged(CXFA_Node&) override { is_pending_ |= !is_working_; }
  void MarkAllChanged() override { is_pending_ |= !is_working_; }
  void RunWhenIdle(std::function<void()> change) override;

 private:
  static constexpr unsigned kMaxAreas = 100'000;

  LayoutResult LayOutArea();
  void Finish();

  XfaDocument& document_;
  LayoutItemStore items_;
  CXFA_PageManager pages_;
  std::unique_ptr<CXFA_NodeLayouter> content_;  // while a layout runs
  CXFA_Node* root_subform_ = nullptr;
  unsigned progress_ = 0;  // 0 before a start
  int idle_areas_ = 0;     // that got no content, one after another
  bool is_cut_short_ = false;
  bool is_pending_ = true;
  bool is_working_ = false;
  std::vector<std::function<void()>> waiting_;
};

std::unique_ptr<IXFA_DocLayout> MakeLayoutProcessor(XfaDocument& document) {
  return std::make_unique<CXFA_LayoutProcessor>(document);
}

namespace {

// Frames alone do not count.
bool ShowsAnything(const CXFA_LayoutItem& item) {
  const CXFA_Node& node = item.GetFormNode();
  if (node.Is(XfaElement::kField) || node.Is(XfaElement::kDraw)) return true;
  for (CXFA_LayoutItem* child = item.GetFirstChild(); child; child = child->GetNextSibling()) {
    if (ShowsAnything(*child)) return true;
  }
  return false;
}

// Sets a flag for the time of a call.
class LayoutWorkScope {
 public:
  // Restores the earlier value rather than false, so an inner scope does not end an outer one.
  explicit LayoutWorkScope(bool& flag) : flag_(flag), before_(std::exchange(flag, true)) {}
  ~LayoutWorkScope() { flag_ = before_; }
  LayoutWorkScope(const LayoutWorkScope&) = delete;

 private:
  bool& flag_;
  const bool before_;
};

}  // namespace

void CXFA_LayoutProcessor::RunWhenIdle(std::function<void()> change) {
  // A paused layout still has its layouter, so changes wait between calls of ContinueLayout too.
  if (!content_ && !is_working_) return change();
  waiting_.push_back(std::move(change));
}

IXFA_DocLayout::Start CXFA_LayoutProcessor::BeginLayout(bool force) {
  if (!force && !is_pending_) return Start::kNothingToDo;
  if (is_working_) return Start::kFailed;  // a script that runs within a layout
  const LayoutWorkScope working(is_working_);
  // Drops a paused layout. With progress back at 0, ContinueLayout returns -1 if this start fails.
  content_.reset();
  progress_ = 0;
  idle_areas_ = 0;
  const CXFA_Node* const form = document_.GetPacket(u"form");
  root_subform_ = form ? form->FindChildByElement(XfaElement::kSubform) : nullptr;
  if (!root_subform_) return Start::kFailed;
  items_.BeginLayout();
  if (!pages_.PrepareLayout(*root_subform_) || !pages_.OpenFirstPage(*root_subform_)) return Start::kFailed;
  // Made last, since a layouter is the sign of a running layout.
  content_ = std::make_unique<CXFA_NodeLayouter>(*root_subform_, items_, &pages_);
  progress_ = 1;
  return Start::kStarted;
}

LayoutResult CXFA_LayoutProcessor::LayOutArea() {
  // Content that is higher than every page would go from one to the next for ever.
  constexpr int kMaxIdleAreas = 8;
  // Once stuck, the rest goes into one area without a height limit. Nine areas in a row that show
  // nothing bring the count to 9, so the tenth call is the unlimited one.
  const bool is_stuck = idle_areas_ > kMaxIdleAreas || progress_ > kMaxAreas || pages_.IsFull();
  const float height = is_stuck ? xfa::kNoLimit : pages_.GetContentAreaHeight();
  const LayoutResult result = content_->Layout(!is_stuck, height, height);
  CXFA_ContentLayoutItem* const item = content_->TakeItem();
  idle_areas_ = item && ShowsAnything(*item) ? 0 : idle_areas_ + 1;
  if (item) {
    item->box.x = root_subform_->GetPointsOrZero(XfaAttribute::kX);
    item->box.y = root_subform_->GetPointsOrZero(XfaAttribute::kY);
  }
  pages_.PlaceContentItem(item, result);
  return result;
}

int CXFA_LayoutProcessor::ContinueLayout(IJXQ_Pause* pause) {
  // Order matters: a finished layout also has no layouter, but its progress is above 0.
  if (progress_ == 0) return -1;
  if (!content_) return 100;
  {
    const LayoutWorkScope working(is_working_);
    while (LayOutArea() != LayoutResult::kDone) {
      ++progress_;
      // Progress starts at 1, so pausing after the first, second and third area gives 50, 66 and
      // 75. The value stays below 100, which is kept for the end.
      if (pause && pause->NeedToPauseNow()) return static_cast<int>((progress_ - 1) * 100ull / progress_);
    }
    pages_.FinishLastPages();
    // Has to be read before the commit, which resets the page choice.
    is_cut_short_ = progress_ > kMaxAreas || pages_.HasRefused();
    pages_.CommitLayoutResult();
    content_.reset();
    is_pending_ = false;
  }
  // Runs after the scope has ended and the layouter is gone, so these changes can mark the form as
  // pending again. The list is emptied first, and changes requested meanwhile run at once.
  for (const auto& change : std::exchange(waiting_, {})) change();
  return 100;
}

bool CXFA_LayoutProcessor::RelayoutChanged() {
  if (!is_pending_) return true;
  // Starts from the beginning even if a layout is paused, and runs through without a pause.
  return BeginLayout(true) == Start::kStarted && ContinueLayout(nullptr) == 100;
}
