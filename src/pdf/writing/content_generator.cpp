#include "pdf/writing/content_generator.h"

#include <algorithm>
#include <functional>
#include <map>
#include <new>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/limits.h"
#include "pdf/core/filters/flate_writer.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/content/content_session.h"
#include "pdf/page/form_object.h"
#include "pdf/page/page.h"
#include "pdf/writing/form_rebinding.h"
#include "pdf/writing/page_object_writer.h"
#include "pdf/writing/replaced_content.h"

namespace {

using Mode = pdf::ResourceNames::Mode;

constexpr size_t kBatchSize = 5 << 20;

// Hands the owner's content to `take` in batches. False if that refuses one, or the text gets too long:
// every object repeats its state, so it can be far longer than what was parsed.
bool WriteObjects(CJXQPDF_PageObjects& owner, Mode mode, const std::function<bool(std::string_view)>& take) {
  pdf::ContentText content;
  pdf::PageObjectWriter writer(owner, mode, content);
  base::WorkBudget budget(base::limits::kContentBytesPerPage);
  const auto flush = [&] {
    budget.Spend(std::ssize(content.text()));
    const bool taken = !budget.IsExhausted() && take(content.text());
    content.Clear();
    return taken;
  };
  for (const auto& object : owner.GetObjects()) {
    writer.Write(*object);
    if (content.text().size() >= kBatchSize && !flush()) return false;
  }
  writer.Finish();
  return flush();
}

std::optional<base::Bytes> CompressObjects(CJXQPDF_PageObjects& owner) {
  CJXQPDF_FlateWriter flate;
  const auto compress = [&](std::string_view text) { return flate.Write(base::AsBytes(text)); };
  if (!flate.Init() || !WriteObjects(owner, Mode::Register, compress) || !flate.Finish()) return std::nullopt;
  return flate.TakeOutput();
}

// A list that was never parsed may be written only where there is no content that it would replace.
bool HoldsAllContent(const CJXQPDF_PageObjects& owner) {
  if (owner.GetParseState() != pdf::ParseState::NotParsed) return owner.IsCompletelyParsed();
  const auto* form = dynamic_cast<const CJXQPDF_Form*>(&owner);
  if (!form) return !owner.GetDict()->GetDirectObjectFor("Contents");
  return form->GetFormStream()->GetRawSize() == 0 || form->stored_fingerprint;
}

void StoreCompressed(CJXQPDF_Stream& stream, base::Bytes data) {
  stream.SetData(std::move(data));
  stream.GetDict()->SetNameFor("Filter", "FlateDecode");
  stream.MarkChanged();
}

// Names added to borrowed resources would be missing on the other pages that show the form.
void GiveOwnResources(CJXQPDF_Form& form) {
  CJXQPDF_Dictionary* own = form.GetDict()->GetDictFor("Resources");
  if (!own && form.GetResources())
    own = form.GetDict()->SetFor("Resources", form.GetResources()->CloneDict());
  form.SetResources(own);
}

// Tells which forms other pages may show too.
class FormsOfOtherPages {
 public:
  FormsOfOtherPages(CJXQPDF_Document& document, const CJXQPDF_Dictionary* page) {
    for (int i = 0; i < document.GetPageCount(); ++i) {
      CJXQPDF_Dictionary* const other = document.GetPage(i);
      const CJXQPDF_Object* const resources =
          other && other != page ? CJXQPDF_Page::GetInheritableAttr(other, "Resources") : nullptr;
      if (resources) open_.push_back(resources->GetDict());
    }
    while (!open_.empty()) {
      const CJXQPDF_Dictionary* const resources = open_.back();
      open_.pop_back();
      if (resources) AddFormsOf(*resources);
    }
  }

  bool Contains(const CJXQPDF_Stream& form) const { return forms_.contains(form.GetDict()); }

 private:
  void AddFormsOf(const CJXQPDF_Dictionary& resources) {
    const CJXQPDF_Dictionary* const entries = resources.GetDictFor("XObject");
    if (!entries || !lists_.insert(entries).second) return;
    for (const auto& [name, value] : *entries) {
      const CJXQPDF_Dictionary* const form = value->GetDict();
      if (form && form->GetConstStringFor("Subtype") == "Form" && forms_.insert(form).second)
        open_.push_back(form->GetDictFor("Resources"));
    }
  }

  std::unordered_set<const CJXQPDF_Dictionary*> forms_, lists_;
  std::vector<const CJXQPDF_Dictionary*> open_;  // resources still to be searched
};

// The new data of the forms that have changed. They are stored together at the end: a form may be shown
// several times, and each use is compared with the stream as it was.
class FormUpdates {
 public:
  FormUpdates(CJXQPDF_Document& document, const CJXQPDF_PageObjects& owner)
      : document_(document), owner_(owner), session_(document), outer_session_(document) {
    outer_session_.SkipInnerForms();
  }

  bool AddChangedFormsOf(const CJXQPDF_PageObjects& owner) {
    for (const auto& object : owner.GetObjects()) {
      if (!IsWritableForm(*object) || owner.IsObjectInIndex(object.get())) continue;
      CJXQPDF_FormObject& shown = *object->AsForm();
      if (!AddChangedFormsOf(*shown.form)) return false;
      if (HoldsAllContent(*shown.form) && HasChanged(shown)) {
        LeaveToOthers(shown);
        if (!Add(*shown.form)) return false;
      }
      if (compared_text_.IsExhausted()) return false;
    }
    return true;
  }

  bool Add(CJXQPDF_Form& form) {
    GiveOwnResources(form);
    std::optional<base::Bytes> data = CompressObjects(form);
    if (data) updates_.push_back({&form, std::move(*data)});
    return data.has_value();
  }

  void Store() {
    for (auto& [form, data] : updates_) StoreCompressed(*form->GetFormStream(), std::move(data));
    for (const auto& [form, data] : updates_) {
      form->GetDocument()->GetService<pdf::ReplacedContent>().AddResources(document_, form->GetResources());
      form->stored_fingerprint = FingerprintOf(*form) ^ FingerprintOf(*form->GetFormStream());
    }
  }

 private:
  struct Update {
    CJXQPDF_Form* form;
    base::Bytes data;
  };
  // Where the owner shows one form, and what its objects are there. Thousands of uses may have to be
  // compared.
  class Uses {
   public:
    void Add(const CJXQPDF_FormObject& use) { unasked_.push_back(&use); }
    void Set(const CJXQPDF_FormObject& use, size_t objects) {
      Remove(use);
      objects_[&use] = objects;
      ++counts_[objects];
    }
    void Remove(const CJXQPDF_FormObject& use) {
      const auto known = objects_.extract(&use);
      if (known && --counts_[known.mapped()] == 0) counts_.erase(known.mapped());
    }
    size_t ObjectsOf(const CJXQPDF_FormObject& use) const { return objects_.at(&use); }
    template <class Fingerprint>
    bool AreAlike(Fingerprint fingerprint_of) {
      for (const CJXQPDF_FormObject* const use : std::exchange(unasked_, {})) {
        if (!objects_.contains(use)) Set(*use, fingerprint_of(*use->form));
      }
      return counts_.size() == 1;
    }

   private:
    std::vector<const CJXQPDF_FormObject*> unasked_;
    std::unordered_map<const CJXQPDF_FormObject*, size_t> objects_;
    std::unordered_map<size_t, int> counts_;
  };

  static bool IsWritableForm(const CJXQPDF_PageObject& object) {
    return object.IsForm() && object.GetSourceStream() && object.AsForm()->form->GetDocument();
  }

  void AddUsesOf(const CJXQPDF_PageObjects& owner) {
    for (const auto& object : owner.GetObjects()) {
      if (!IsWritableForm(*object)) continue;
      uses_[object->GetSourceStream()].Add(*object->AsForm());
      AddUsesOf(*object->AsForm()->form);
    }
  }

  // Equal for forms whose objects would be written alike.
  size_t FingerprintOf(CJXQPDF_Form& form) {
    size_t fingerprint = 0;
    WriteObjects(form, Mode::Describe, [&](std::string_view text) {
      fingerprint = fingerprint * 31 + std::hash<std::string_view>{}(text);
      compared_text_.Spend(std::ssize(text));
      return true;
    });
    return fingerprint;
  }

  static size_t FingerprintOf(const CJXQPDF_Stream& stream) {
    const CJXQPDF_StreamReader reader(&stream, {.raw = true});
    return std::hash<std::string_view>{}(reader.GetText());
  }

  // A stream, and what its objects are where the form is shown that was looked at last. Most others inherit
  // the same from there.
  struct Stored {
    size_t data;
    const CJXQPDF_Dictionary *resources = nullptr, *page_resources = nullptr;
    CJXQPDF_GraphicStates inherited = {};
    std::optional<size_t> outer = {}, all = {};  // without the content of the forms within, and with it
  };

  // Editors do not say what they have changed, so the stream is parsed once more to see. It may also have
  // been written from other objects, while an undo item kept these.
  bool HasChanged(CJXQPDF_FormObject& shown) {
    CJXQPDF_Form& form = *shown.form;
    const size_t objects = FingerprintOf(form);
    uses_[form.GetFormStream()].Set(shown, objects);
    Stored& stored = FindStored(form);
    if (!form.stored_fingerprint) {
      // Forms within count only by their size, and for a few clips. Who parsed them here would parse the
      // innermost ones once for each form around them.
      if (!stored.outer) stored.outer = ParseStored(form, outer_session_);
      if (stored.outer != objects && !stored.all) stored.all = ParseStored(form, session_);
      form.stored_fingerprint = (stored.outer == objects ? *stored.outer : *stored.all) ^ stored.data;
    }
    return (objects ^ stored.data) != form.stored_fingerprint;
  }

  Stored& FindStored(const CJXQPDF_Form& form) {
    const CJXQPDF_Stream& stream = *form.GetFormStream();
    auto known = stored_.find(&stream);
    if (known == stored_.end()) known = stored_.emplace(&stream, Stored{.data = FingerprintOf(stream)}).first;
    Stored& stored = known->second;
    const auto records_of = [](const CJXQPDF_GraphicStates& states) {
      return std::tie(states.clip_path, states.stroke_style, states.color_state, states.text_state,
                      states.general_state);
    };
    if (stored.resources != form.GetResources() || stored.page_resources != form.GetPageResources() ||
        records_of(stored.inherited) != records_of(form.GetInheritedStates()))
      stored = {stored.data, form.GetResources(), form.GetPageResources(), form.GetInheritedStates()};
    return stored;
  }

  size_t ParseStored(const CJXQPDF_Form& form, pdf::ContentSession& session) {
    CJXQPDF_Form stored(form.GetDocument(), form.GetFormStream(),
                        {.page = form.GetPageResources(), .parent = form.GetResources()});
    stored.ParseContent({.parent_states = &form.GetInheritedStates(), .session = &session});
    return FingerprintOf(stored);
  }

  // Gives a changed form a stream of its own if the present one is also shown elsewhere with other objects.
  void LeaveToOthers(CJXQPDF_FormObject& shown) {
    if (!of_other_pages_) {  // the first form that has changed
      of_other_pages_.emplace(document_, owner_.GetDict());
      AddUsesOf(owner_);
    }
    CJXQPDF_Stream& shared = *shown.GetSourceStream();
    Uses& uses = uses_[&shared];
    const bool are_alike = uses.AreAlike([this](CJXQPDF_Form& form) { return FingerprintOf(form); });
    if (are_alike && !of_other_pages_->Contains(shared)) return;
    CJXQPDF_Stream*& own = copies_[{&shared, uses.ObjectsOf(shown)}];
    if (!own) own = static_cast<CJXQPDF_Stream*>(document_.AddIndirectObject(shared.Clone()));
    uses.Remove(shown);
    pdf::RebindForm(shown, *own);
  }

  CJXQPDF_Document& document_;
  const CJXQPDF_PageObjects& owner_;
  std::optional<FormsOfOtherPages> of_other_pages_;
  std::unordered_map<const CJXQPDF_Stream*, Uses> uses_;
  std::map<std::pair<const CJXQPDF_Stream*, size_t>, CJXQPDF_Stream*> copies_;  // by what they will show
  std::unordered_map<const CJXQPDF_Stream*, Stored> stored_;
  pdf::ContentSession session_, outer_session_;
  base::WorkBudget compared_text_{3 * base::limits::kContentBytesPerPage};  // a form is described thrice
  std::vector<Update> updates_;
};

// What a file names as "Contents" may also be a form or a glyph that is in use, so it stays in memory. It is
// not saved once nothing leads to it.
bool IsGeneratedContent(const CJXQPDF_Stream& stream) {
  return stream.IsChanged() && std::ranges::all_of(*stream.GetDict(), [](const auto& entry) {
           return entry.key == "Length" || entry.key == "Filter";
         });
}

bool ReplacePageContents(CJXQPDF_PageObjects& page, bool delete_old) {
  std::optional<base::Bytes> data = CompressObjects(page);
  if (!data) return false;
  CJXQPDF_Document& document = *page.GetDocument();
  CJXQPDF_Dictionary& dictionary = *page.GetDict();
  const CJXQPDF_Stream* old = dictionary.GetStreamFor("Contents");

  CJXQPDF_Stream& stream = *document.AddIndirectObject(NewPdfStream());
  StoreCompressed(stream, std::move(*data));
  auto& replaced = document.GetService<pdf::ReplacedContent>();
  replaced.AddResources(document, page.GetResources());
  replaced.AddPage(dictionary);
  dictionary.SetReferenceFor("Contents", &document, stream.GetObjNum());
  dictionary.MarkChanged();
  if (delete_old && old && IsGeneratedContent(*old) && !replaced.IsKept(old->GetObjNum()))
    document.DeleteIndirectObject(old->GetObjNum());
  return true;
}

}  // namespace

CJXQPDF_ContentGenerator::CJXQPDF_ContentGenerator(CJXQPDF_PageObjects* owner)
    : document_(owner ? owner->GetDocument() : nullptr), owner_(document_ ? owner : nullptr) {}

bool CJXQPDF_ContentGenerator::GenerateContent(bool delete_old) try {
  if (!owner_ || !owner_->GetDict() || !HoldsAllContent(*owner_)) return false;
  FormUpdates forms(*document_, *owner_);
  if (!forms.AddChangedFormsOf(*owner_)) return false;
  auto* form = dynamic_cast<CJXQPDF_Form*>(owner_);
  if (!(form ? forms.Add(*form) : ReplacePageContents(*owner_, delete_old))) return false;
  forms.Store();
  return true;
} catch (const std::bad_alloc&) {
  return false;
}

std::optional<base::Bytes> CJXQPDF_ContentGenerator::GenerateFormContent(CJXQPDF_PageObjects& form) {
  if (!form.GetDocument()) return std::nullopt;
  FormUpdates forms(*form.GetDocument(), form);
  if (!forms.AddChangedFormsOf(form)) return std::nullopt;
  std::optional<base::Bytes> data = CompressObjects(form);
  if (data) forms.Store();
  return data;
}

std::string CJXQPDF_ContentGenerator::GetContentText() {
  if (!owner_ || !owner_->GetDict()) return {};
  FormUpdates forms(*document_, *owner_);
  if (!forms.AddChangedFormsOf(*owner_)) return {};
  std::string all;
  const auto append = [&](std::string_view text) {
    all += text;
    return true;
  };
  if (!WriteObjects(*owner_, Mode::Register, append)) return {};
  forms.Store();
  return all;
}

// ---- Resources ----

std::string CJXQPDF_ContentGenerator::FindResourceName(const CJXQPDF_PageObjects* owner,
                                                       std::string_view type, const CJXQPDF_Object& object) {
  if (!owner) return {};
  for (const CJXQPDF_Dictionary* resources : {owner->GetResources(), owner->GetPageResources()}) {
    if (const CJXQPDF_Dictionary* entries = resources ? resources->GetDictFor(type) : nullptr) {
      return pdf::FindNameOf(entries, object);
    }
  }
  return {};
}

std::string CJXQPDF_ContentGenerator::RealizeResource(CJXQPDF_PageObjects& owner,
                                                      const CJXQPDF_Object& object, std::string_view type) {
  return owner.GetDocument() ? pdf::RegisterResource(owner, object, type) : std::string();
}

bool CJXQPDF_ContentGenerator::EnsureResource(const CJXQPDF_Object& object, std::string_view type) {
  return owner_ && FindResourceName(owner_, type, object).empty() &&
         !RealizeResource(*owner_, object, type).empty();
}

std::string CJXQPDF_ContentGenerator::AddResourceFirstFreeName(CJXQPDF_Dictionary& resources,
                                                               const CJXQPDF_Object& object,
                                                               std::string_view type) {
  if (!owner_) return {};
  CJXQPDF_Dictionary& entries = pdf::EntriesForChange(resources, type);
  for (size_t number = 1;; ++number) {
    std::string name = std::string("JXQ").append(type.substr(0, 1)).append(std::to_string(number));
    if (entries.KeyExist(name)) continue;
    entries.SetReferenceFor(name, document_, pdf::NumberOfResource(*document_, object));
    return name;
  }
}

bool CJXQPDF_ContentGenerator::RemoveResourceOf(const CJXQPDF_Object& object, std::string_view type) {
  if (!owner_ || !owner_->GetResources() || object.GetObjNum() == 0) return false;
  const std::string name = pdf::FindNameOf(owner_->GetResources()->GetDictFor(type), object);
  return !name.empty() && pdf::EntriesForChange(pdf::ResourcesForChange(*owner_), type).RemoveFor(name);
}

void CJXQPDF_ContentGenerator::UpdateFormBBox(CJXQPDF_FormObject& object) {
  if (!object.GetSourceStream() || object.form->CountObjects() == 0) return;
  CJXQPDF_Dictionary& dictionary = *object.form->GetDict();
  const CJXQ_Matrix to_form = dictionary.GetMatrixFor("Matrix").InverseOrIdentity();
  dictionary.SetRectFor("BBox", to_form.TransformRect(object.form->CalcBoundingBox()));
  object.CalcBoundingBox();
  object.GetSourceStream()->MarkChanged();
}

std::string CJXQPDF_ContentGenerator::FormatModDate() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[64];
  const std::string date(text, std::strftime(text, sizeof text, "D:%Y%m%d%H%M%S%z", &local));
  const size_t minutes = date.size() - 2;  // of the offset, as in "+0100"
  return date.substr(0, minutes) + "'" + date.substr(minutes) + "'";
}
