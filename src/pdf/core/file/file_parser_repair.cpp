// Opening a file whose cross-reference data are of no use.

#include <algorithm>
#include <unordered_set>

#include "base/limits.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/file/object_stream.h"
#include "pdf/core/objects/document.h"

using pdf::ParseStatus;

namespace {

uint32_t HighestReference(const CJXQPDF_Object& object, uint32_t limit) {
  uint32_t highest = 0;
  if (const CJXQPDF_Reference* reference = object.AsReference()) {
    if (reference->GetRefObjNum() < limit) highest = reference->GetRefObjNum();
  } else if (const CJXQPDF_Array* array = object.AsArray()) {
    for (const pdf::ObjectPtr& element : *array)
      highest = std::max(highest, HighestReference(*element, limit));
  } else if (const CJXQPDF_Dictionary* dictionary = object.GetDict()) {
    for (const auto& [key, value] : *dictionary) highest = std::max(highest, HighestReference(*value, limit));
  }
  return highest;
}

struct Survivors {
  uint32_t catalog = 0;
  uint32_t info = 0;
  std::vector<CJXQPDF_Dictionary*> pages;
  uint32_t highest_reference = 0;
};

// References to `limit` and above don't count.
Survivors FindSurvivors(CJXQPDF_Document& document, const std::vector<uint32_t>& numbers, uint32_t limit) {
  Survivors survivors;
  for (const uint32_t number : numbers) {
    const bool was_loaded = document.GetLoadedObject(number);
    const CJXQPDF_Object* const object = document.GetIndirectObject(number);
    if (object)
      survivors.highest_reference = std::max(survivors.highest_reference, HighestReference(*object, limit));
    auto* dictionary = pdf::As<CJXQPDF_Dictionary>(object);
    if (!dictionary) {
      if (!was_loaded) document.DeleteIndirectObject(number);  // decrypted streams would fill the memory
      continue;
    }
    const std::string_view type = dictionary->GetConstStringFor("Type");
    if (type == "Catalog") {
      survivors.catalog = number;
    } else if (type == "Page") {
      survivors.pages.push_back(dictionary);
    } else if (type.empty() && (dictionary->KeyExist("Creator") || dictionary->KeyExist("Producer"))) {
      survivors.info = number;
    }
  }
  return survivors;
}

CJXQPDF_Dictionary& HighestAncestor(CJXQPDF_Dictionary& page) {
  CJXQPDF_Dictionary* node = &page;
  for (int depth = 0; depth < base::limits::kMaxPageCountDepth; ++depth) {
    CJXQPDF_Dictionary* parent = node->GetDictObjectFor("Parent");
    if (!parent || parent->GetObjNum() == 0 || !parent->GetArrayFor("Kids")) break;
    node = parent;
  }
  return *node;
}

// Many writers put the top of the page tree at the end of the file, where it is the first thing to be cut
// off. The branches that are left get a new root, in the order of their pages' numbers.
void JoinPageBranches(CJXQPDF_Document& document, CJXQPDF_Dictionary& catalog,
                      const std::vector<CJXQPDF_Dictionary*>& pages) {
  std::vector<CJXQPDF_Dictionary*> branches;
  std::unordered_set<const CJXQPDF_Dictionary*> seen;
  for (CJXQPDF_Dictionary* page : pages) {
    CJXQPDF_Dictionary* branch = &HighestAncestor(*page);
    if (seen.insert(branch).second) branches.push_back(branch);
  }

  CJXQPDF_Dictionary* root = document.AddIndirectObject(NewPdfDictionary());
  root->SetNameFor("Type", "Pages");
  CJXQPDF_Array* kids = root->SetFor("Kids", NewPdfArray());
  for (CJXQPDF_Dictionary* branch : branches) {
    kids->AddReference(&document, branch->GetObjNum());
    branch->SetReferenceFor("Parent", &document, root->GetObjNum());
  }
  catalog.SetReferenceFor("Pages", &document, root->GetObjNum());
}

}  // namespace

ParseStatus CJXQPDF_Parser::RebuildCrossRef() {
  ReleaseEncryptHandler();
  table_ = pdf::CrossReferenceTable();
  ForgetObjects();
  was_rebuilt_ = true;

  pdf::FileScan scan = pdf::ScanFile(syntax_, *document_);
  table_ = std::move(scan.table);
  MergeTrailers(scan);
  older_trailers_.clear();
  if (!scan.trailers.empty()) scan.trailers.pop_back();  // the newest
  older_trailers_.assign(std::move_iterator(scan.trailers.rbegin()),
                         std::move_iterator(scan.trailers.rend()));
  if (const ParseStatus status = SetEncryptHandler(); status != ParseStatus::Success) return status;
  ListCompressedObjects(scan.object_streams);
  table_.ReserveNumbers(trailer_->GetIntegerFor("Size"));
  document_->Unload();

  const bool has_pages = document_->LoadDocument() && document_->GetPageCount() > 0;
  return has_pages || RecoverCatalog() ? ParseStatus::Success : ParseStatus::FormatError;
}

// Later trailers win, unless their catalog is nowhere.
void CJXQPDF_Parser::MergeTrailers(const pdf::FileScan& scan) {
  trailer_ = NewPdfDictionary();
  for (const std::unique_ptr<CJXQPDF_Dictionary>& trailer : scan.trailers) {
    if (const CJXQPDF_Object* root = trailer->GetObjectFor("Root"); root && !trailer_->empty()) {
      if (!root->IsReference()) continue;
      if (!table_.Find(root->AsReference()->GetRefObjNum()) && scan.object_streams.empty()) continue;
    }
    for (const auto& [key, value] : *trailer) trailer_->SetFor(key, value->Clone());
  }
  if (scan.trailers.empty() && scan.encryption_dictionary != 0) {
    trailer_->SetReferenceFor("Encrypt", document_.get(), scan.encryption_dictionary);
  }
}

// Of an object in the file and one in an object stream, the one further back is the newer.
void CJXQPDF_Parser::ListCompressedObjects(const std::vector<uint32_t>& object_streams) {
  std::unordered_set<uint32_t> listed;
  for (auto number = object_streams.rbegin(); number != object_streams.rend(); ++number) {
    const pdf::ObjectLocation stream_location = table_.Find(*number);
    if (stream_location.kind != pdf::ObjectLocation::Kind::InFile || !listed.insert(*number).second) continue;
    const std::shared_ptr<const pdf::ObjectStream> stream = GetObjectStream(*number);
    if (!stream) continue;
    for (const pdf::ObjectStream::Member& member : stream->GetMembers()) {
      const pdf::ObjectLocation rival = table_.Find(member.number);
      if (rival.offset >= stream_location.offset && !rival.is_broken) continue;
      table_.Set(member.number, {.kind = pdf::ObjectLocation::Kind::InObjectStream,
                                 .object_stream = *number,
                                 .offset = stream_location.offset});
    }
  }
}

// The trailer leads to no pages: looks at every object for a catalog, and failing that for the pages.
bool CJXQPDF_Parser::RecoverCatalog() {
  CJXQPDF_Document& document = *document_;
  // References further up are damaged themselves, and a saved file has a table of all numbers.
  constexpr uint32_t kMostLostObjects = 100'000;
  const uint32_t limit = std::min(table_.GetNumberLimit(), table_.GetLastObjNum() + kMostLostObjects);
  const Survivors survivors = FindSurvivors(document, table_.UsedNumbers(), limit);
  // New objects must not take the numbers of lost ones, to which references still lead.
  if (survivors.highest_reference > document.GetLastObjNum())
    document.ReplaceIndirectObject(survivors.highest_reference, NewPdfNull());
  if (survivors.catalog != 0) trailer_->SetReferenceFor("Root", &document, survivors.catalog);
  if (survivors.info != 0 && GetInfoObjNum() == 0)
    trailer_->SetReferenceFor("Info", &document, survivors.info);
  const bool has_catalog = document.LoadDocument();
  if (survivors.pages.empty() || (has_catalog && document.GetPageCount() > 0)) return has_catalog;

  CJXQPDF_Dictionary* catalog = document.GetRoot();
  if (!has_catalog) {
    catalog = document.AddIndirectObject(NewPdfDictionary());
    catalog->SetNameFor("Type", "Catalog");
    trailer_->SetReferenceFor("Root", &document, catalog->GetObjNum());
  }
  JoinPageBranches(document, *catalog, survivors.pages);
  return document.LoadDocument();
}

// The tables were good enough to open the file, but this object is not where they say.
std::optional<int64_t> CJXQPDF_Parser::SearchMisplacedObject(uint32_t number) {
  if (was_rebuilt_) return std::nullopt;
  if (!scanned_table_) {
    CJXQPDF_IndirectObjects no_objects;
    scanned_table_ = pdf::ScanFile(syntax_, no_objects).table;
  }
  const pdf::ObjectLocation location = scanned_table_->Find(number);
  return location ? std::optional(location.offset) : std::nullopt;
}
