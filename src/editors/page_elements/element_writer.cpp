#include "editors/page_elements/element_writer.h"

#include <algorithm>
#include <unordered_set>

#include "editors/page_elements/content_survey.h"
#include "pdf/core/file/char_type.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/filters/flate.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/content/content_session.h"
#include "pdf/page/page.h"
#include "pdf/writing/content_text.h"

namespace editors {

// The streams of a page, and all their text in one.
struct ElementWriter::Content {
  struct Part {
    pdf::ObjectPtr reference;
    size_t start = 0, end = 0;  // in the text
  };
  std::string_view TextOf(const Part& part) const {
    return std::string_view(text).substr(part.start, part.end - part.start);
  }

  std::string text;
  std::vector<Part> parts;
};

namespace {

// Up to here every page may have resources of its own, which name only what it shows.
constexpr size_t kMaxEntriesToRepeat = 200;

size_t CountEntries(const CJXQPDF_Dictionary& resources) {
  size_t count = resources.size();
  for (const auto& [key, value] : resources) {
    if (const CJXQPDF_Dictionary* const entries = value->AsDictionary()) count += entries->size();
  }
  return count;
}

bool HasOnly(std::string_view text, std::initializer_list<std::string_view> words) {
  pdf::TextCursor cursor(text);
  bool has_any = false;
  for (pdf::Token token = pdf::ReadToken(cursor); token.kind != pdf::TokenKind::None;
       token = pdf::ReadToken(cursor)) {
    if (std::ranges::find(words, token.text) == words.end()) return false;
    has_any = true;
  }
  return has_any;
}

std::string Repeat(std::string_view word, int times) {
  std::string text;
  for (int i = 0; i < times; ++i) text += word;
  return text;
}

}  // namespace

// Viewers stop at data that they cannot inflate, so nothing behind it would show. What can be read takes its
// place.
void ElementWriter::Mend(CJXQPDF_Stream& stream) {
  const CJXQPDF_Dictionary& dictionary = *stream.GetDict();
  if (dictionary.GetConstStringFor("Filter") != "FlateDecode" || dictionary.KeyExist("DecodeParms")) return;
  CJXQPDF_StreamReader stored;
  if (!stored.LoadAllData(&stream, {.raw = true})) return;
  std::optional<base::Bytes> mended = pdf::MendFlate(stored.GetData());
  if (!mended) return;
  stream.SetData(std::move(*mended));
  stream.GetDict()->SetNameFor("Filter", "FlateDecode");
  stream.MarkChanged();
}

std::optional<ElementWriter::Content> ElementWriter::ReadContent(const CJXQPDF_Object* contents) const {
  Content content;
  pdf::ContentSession session(document_);
  std::unordered_set<const CJXQPDF_Stream*> seen;
  bool is_too_much = false;
  const auto add = [&](const CJXQPDF_Object& entry) {
    CJXQPDF_Stream* const stream = pdf::As<CJXQPDF_Stream>(entry.GetDirect());
    if (!stream || is_too_much) return;
    const size_t start = content.text.size();
    const std::optional<std::string_view> text = session.ReadPageContent(stream);
    is_too_much = !text;
    if (!text) return;
    content.text += *text;
    if (seen.insert(stream).second) Mend(*stream);
    content.parts.push_back({NewPdfReference(&document_, stream->GetObjNum()), start, content.text.size()});
    content.text += '\n';
  };
  const CJXQPDF_Object* const direct = contents ? contents->GetDirect() : nullptr;
  if (const CJXQPDF_Array* const streams = ToArray(direct)) {
    for (const pdf::ObjectPtr& entry : *streams) add(*entry);
  } else if (direct) {
    add(*direct);
  }
  if (is_too_much) return std::nullopt;
  return content;
}

pdf::ObjectPtr ElementWriter::StreamOf(const std::string& text) {
  constexpr size_t kWorthCompressing = 300;
  const auto [entry, is_new] = streams_.try_emplace(text);
  if (is_new) {
    CJXQPDF_Stream* const stream = document_.AddIndirectObject(NewPdfStream());
    const base::ByteSpan bytes = base::AsBytes(text);
    if (text.size() > kWorthCompressing) {
      stream->SetData(FlateEncode(bytes));
      stream->GetDict()->SetNameFor("Filter", "FlateDecode");
    } else {
      stream->SetData(base::ToBytes(bytes));
    }
    stream->MarkChanged();
    entry->second = stream->GetObjNum();
  }
  return NewPdfReference(&document_, entry->second);
}

// Streams without a cut stay the same objects. What only served to part the page's content from the elements
// goes with the last of them.
void ElementWriter::CutOut(Content& content, const std::vector<TextRange>& cuts, bool stays_parted) {
  std::vector<Content::Part> kept;
  for (Content::Part& part : content.parts) {
    std::string rest;
    size_t from = part.start;
    for (const TextRange& cut : cuts) {
      if (cut.end <= from || cut.start >= part.end) continue;
      if (cut.start > from) rest += content.text.substr(from, cut.start - from);
      from = std::min(cut.end, part.end);
    }
    if (from == part.start) {
      kept.push_back(std::move(part));
      continue;
    }
    rest += content.text.substr(from, part.end - from);
    if (std::ranges::all_of(rest, [](char byte) { return pdf::IsWhiteSpace(byte); })) continue;
    kept.push_back({StreamOf(rest), part.start, part.end});
  }
  content.parts = std::move(kept);
  if (stays_parted) return;
  const auto opener = std::ranges::find_if(
      content.parts, [&](const Content::Part& part) { return HasOnly(content.TextOf(part), {"q"}); });
  if (opener != content.parts.end() && opener + 1 != content.parts.end() &&
      HasOnly(content.TextOf(content.parts.back()), {"ET", "EMC", "Q"})) {
    content.parts.pop_back();
    content.parts.erase(opener);
  }
}

std::vector<std::string> ElementWriter::ChangeResources(CJXQPDF_Dictionary& page, PageEntries& entries,
                                                        const std::vector<std::string>& dropped,
                                                        const std::vector<PlacedForm>& added) {
  CJXQPDF_Dictionary* const old =
      pdf::As<CJXQPDF_Dictionary>(CJXQPDF_Page::GetInheritableAttr(&page, "Resources"));
  std::string key = std::to_string(reinterpret_cast<uintptr_t>(old));
  for (const std::string& name : dropped) key += " " + name;
  if (!old || CountEntries(*old) <= kMaxEntriesToRepeat) {
    for (const PlacedForm& element : added) key += " " + std::to_string(element.form->GetObjNum());
  }
  Resources& resources = resources_[key];
  if (!resources.dictionary) {
    resources.dictionary = document_.AddIndirectObject(old ? old->CloneDict() : NewPdfDictionary());
    const CJXQPDF_Dictionary* const shown = old ? old->GetDictFor("XObject") : nullptr;
    CJXQPDF_Dictionary& names =
        *resources.dictionary->SetFor("XObject", shown ? shown->CloneDict() : NewPdfDictionary());
    for (const std::string& name : dropped) names.RemoveFor(name);
    resources.dictionary->MarkChanged();
  }
  CJXQPDF_Dictionary& names = *resources.dictionary->GetOrCreateDictFor("XObject");
  std::vector<std::string> given;
  for (const PlacedForm& element : added) {
    std::string& name = resources.names[element.form];
    if (name.empty()) {
      std::string& usual = usual_names_[element.form];
      if (usual.empty() || names.KeyExist(usual)) usual = MakeUniqueResourceName(names, "XObject");
      name = usual;
      names.SetReferenceFor(name, &document_, element.form->GetObjNum());
    }
    given.push_back(name);
  }
  if (names.empty()) resources.dictionary->RemoveFor("XObject");
  entries.resources = NewPdfReference(&document_, resources.dictionary->GetObjNum());
  return given;
}

std::string ElementWriter::MarkFor(const PlacedForm& element) const {
  const std::unique_ptr<CJXQPDF_Dictionary> properties = NewPdfDictionary();
  if (!element.text.empty()) properties->SetUnicodeTextFor("Contents", element.text);
  properties->SetNameFor("Subtype", kind_.subtypes[0]);
  properties->SetNameFor("Type", "Pagination");
  std::string text = "/Artifact ";
  WritePdfObject(text, properties.get());
  return text + " BDC\n";
}

PageEntries ElementWriter::Write(CJXQPDF_Dictionary& page, const std::vector<PlacedForm>& added,
                                 bool keeps_old) {
  PageEntries entries = PageEntries::Of(page);
  std::optional<Content> read = ReadContent(entries.contents.get());
  if (!read) {
    has_refused_ = true;
    return entries;
  }
  Content& content = *read;
  const CJXQPDF_Dictionary* const resources =
      pdf::As<CJXQPDF_Dictionary>(CJXQPDF_Page::GetInheritableAttr(&page, "Resources"));
  const ContentSurvey survey = SurveyContent(content.text, resources, kind_);
  if (survey.is_too_deep) {
    has_refused_ = true;
    return entries;
  }
  std::vector<std::string> dropped;
  std::vector<TextRange> cuts;
  if (!keeps_old) {
    cuts = survey.elements;
    std::ranges::set_difference(survey.element_names, survey.other_names, std::back_inserter(dropped));
  }
  if (added.empty() && cuts.empty()) return entries;
  // Such as a string that is never closed.
  pdf::TextCursor rest(std::string_view(content.text).substr(survey.end));
  if (pdf::ReadToken(rest).kind != pdf::TokenKind::None) cuts.push_back({survey.end, content.text.size()});
  if (!cuts.empty()) CutOut(content, cuts, /*stays_parted=*/!added.empty() && !kind_.lies_behind);

  const std::vector<std::string> names = ChangeResources(page, entries, dropped, added);
  pdf::ContentText shown(pdf::NumberFormat::Exact);
  for (size_t i = 0; i < added.size(); ++i) {
    shown.Raw(MarkFor(added[i])).Operator("q").WriteMatrix(added[i].matrix);
    shown.Name(names[i]).Operator("Do").Operator("Q").Operator("EMC");
  }

  std::unique_ptr<CJXQPDF_Array> streams = NewPdfArray();
  if (!added.empty() && kind_.lies_behind) streams->Add(StreamOf(shown.text()));
  const bool is_parted = added.empty() || kind_.lies_behind || survey.IsSelfContained();
  const int saves = 1 + survey.missing_saves;
  if (!is_parted) streams->Add(StreamOf(Repeat("q\n", saves)));
  for (Content::Part& part : content.parts) streams->Add(std::move(part.reference));
  if (!is_parted) {
    const int restores = saves - survey.missing_saves + survey.open_saves;
    streams->Add(StreamOf((survey.in_text ? "ET\n" : "") + Repeat("EMC\n", survey.open_marks) +
                          Repeat("Q\n", restores)));
  }
  if (!added.empty() && !kind_.lies_behind) streams->Add(StreamOf(shown.text()));

  if (streams->size() == 1) {
    entries.contents = streams->TakeAt(0);
  } else {
    entries.contents = streams->empty() ? nullptr : std::move(streams);
  }
  return entries;
}

}  // namespace editors
