#include "pdf/page/content/content_parser.h"

#include <new>

#include "base/limits.h"
#include "base/pause.h"
#include "pdf/page/page.h"

namespace {

constexpr size_t kObjectsPerStep = 100;

// The rectangle, if that is all that the clip is.
std::optional<CJXQ_FloatRect> AsPlainRect(const CJXQPDF_ClipPath& clip) {
  if (clip.IsNull() || clip->paths.size() != 1 || !clip->text_groups.empty()) return std::nullopt;
  return clip->paths.Top().path.AsRect();
}

// Many pages are wrapped in one rectangle that cuts nothing off. A shading keeps it: that is its shape.
void DropIdleClips(const CJXQPDF_PageObjects& owner) {
  CJXQPDF_ClipPath clip;
  std::optional<CJXQ_FloatRect> rect;
  for (const auto& object : owner.GetObjects()) {
    if (object->clip_path != clip) {
      clip = object->clip_path;
      rect = AsPlainRect(clip);
    }
    if (!rect || object->IsShading() || !object->IsMeasured()) continue;
    if (rect->ContainsRect(object->GetPaintedBox())) object->clip_path.Release();
  }
}

}  // namespace

void CJXQPDF_ContentParser::StartPage(CJXQPDF_Page& page, const CJXQPDF_ContentParseOptions& options) {
  const bool can_start = status_ == Status::Ready && page.GetDocument() && page.GetDict();
  status_ = can_start ? Status::ToBeContinued : Status::Done;
  owner_ = &page;
  options_ = options;
}

void CJXQPDF_ContentParser::StartForm(CJXQPDF_Form& form, const pdf::FormParseSetup& setup) {
  const bool can_start = status_ == Status::Ready && form.GetDocument() && form.GetFormStream();
  status_ = can_start ? Status::ToBeContinued : Status::Done;
  owner_ = form_ = &form;
  form_setup_ = setup;
  if (setup.options) options_ = *setup.options;
}

void CJXQPDF_ContentParser::Continue(IJXQ_Pause* pause) {
  if (status_ != Status::ToBeContinued) return;
  const base::BudgetScope budget(Session().work());
  try {
    if (form_) {
      ParseForm();
    } else {
      while (GatherNextStream() || ParsePageStep()) {
        if (base::ShouldPause(pause)) return;
      }
    }
  } catch (const std::bad_alloc&) {
    Session().NoteLostContent();
    if (form_setup_.session) throw;  // the whole page ends, not just this form on it
    completely_parsed_ = false;
  }
  Finish();
}

pdf::ContentSession& CJXQPDF_ContentParser::Session() {
  if (form_setup_.session) return *form_setup_.session;
  if (!own_session_ && form_) {
    const auto charge = std::make_shared<pdf::ContentCharge>(*form_->GetDocument());
    form_->charge = charge;
    own_session_.emplace(*owner_->GetDocument(), charge.get());
  }
  return own_session_ ? *own_session_ : own_session_.emplace(*owner_->GetDocument());
}

// Streams are joined, since an operator may stand in another one than its operands.
bool CJXQPDF_ContentParser::GatherNextStream() {
  if (interpreter_ || !completely_parsed_) return false;
  const CJXQPDF_Object* contents = owner_->GetDict()->GetDirectObjectFor("Contents");
  const CJXQPDF_Array* parts = ToArray(contents);
  if (parts && next_stream_ >= parts->size()) return false;

  const CJXQPDF_Stream* stream =
      parts ? parts->GetStreamAt(next_stream_++) : pdf::As<CJXQPDF_Stream>(contents);
  const std::optional<std::string_view> text = Session().ReadPageContent(stream);
  completely_parsed_ = text.has_value();
  if (!text) return false;
  if (!parts || parts->size() == 1) {
    content_ = *text;
  } else {
    // A line end, so that a comment at the end of one stream does not swallow the start of the next.
    content_ = joined_streams_.append(*text).append("\n");
  }
  return parts != nullptr;
}

bool CJXQPDF_ContentParser::ParsePageStep() {
  if (!interpreter_) {
    interpreter_.emplace(*owner_, Session(), options_);
    interpreter_->PreparePage(content_);
  }
  return interpreter_->Parse(kObjectsPerStep);
}

void CJXQPDF_ContentParser::ParseForm() {
  interpreter_.emplace(*owner_, Session(), options_);
  interpreter_->PrepareForm(*form_, form_setup_);
  interpreter_->ParseForm(*form_->GetFormStream());
  if (form_setup_.glyph) *form_setup_.glyph = interpreter_->GetGlyphMetrics();
}

void CJXQPDF_ContentParser::Finish() {
  if (options_.text_only || (interpreter_ && !interpreter_->IsCompletelyParsed())) completely_parsed_ = false;
  DropIdleClips(*owner_);
  status_ = Status::Done;
}
