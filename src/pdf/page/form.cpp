/*
 * Turns a content stream into page objects, at most once, and can copy the result. The constructor
 * settles only the dictionary, the resources and the transparency; objects appear when
 * ParseContent runs a parser to its end. Clone copies those objects and the parse state.
 */
#include "pdf/page/form.h"

#include "pdf/core/objects/object.h"
#include "pdf/page/content/content_parser.h"

CJXQPDF_Form::CJXQPDF_Form(CJXQPDF_Document* document, CJXQPDF_Stream* stream,
                           const pdf::FormResources& resources)
    : stream_(stream) {
  document_ = document;
  dictionary_ = stream ? stream->GetDict() : nullptr;
  page_resources_ = resources.page;
  resources_ = dictionary_ ? dictionary_->GetDictFor("Resources") : nullptr;
  // The form's own resources win, then the parent's, then the page's; the result can be null.
  if (!resources_) resources_ = resources.parent ? resources.parent : resources.page;
  LoadTransparencyInfo();
}

void CJXQPDF_Form::ParseContent(const pdf::FormParseSetup& setup) {
  if (parse_state_ != pdf::ParseState::NotParsed) return;
  if (setup.parent_states) inherited_states_ = *setup.parent_states;
  auto parser = std::make_unique<CJXQPDF_ContentParser>();
  parser->StartForm(*this, setup);
  BeginParsing(std::move(parser));
  ContinueParse();
}

std::unique_ptr<CJXQPDF_Form> CJXQPDF_Form::Clone() const {
  // Passing resources_ as the parent gives the copy the same resources when the dictionary has
  // none.
  auto copy = std::make_unique<CJXQPDF_Form>(
      document_, stream_, pdf::FormResources{.page = page_resources_, .parent = resources_});
  for (const auto& object : GetObjects()) {
    copy->AppendObject(object->Clone()).content_marks = object->content_marks;
  }
  copy->inherited_states_ = inherited_states_;
  copy->charge = charge;
  copy->stored_fingerprint = stored_fingerprint;
  // Parsing the copy would show everything twice.
  copy->parse_state_ = parse_state_;
  copy->completely_parsed_ = completely_parsed_;
  copy->has_lost_content_ = has_lost_content_;
  if (IsBackgroundAlphaNeeded()) copy->SetBackgroundAlphaNeeded();
  return copy;
}
