/*
 * Opens a PDF file and then loads its objects one by one as they are asked for. StartParse reads
 * the header, loads the cross-reference sections, and falls back to a rebuild if they or the
 * document they lead to are damaged. From then on ParseIndirectObject looks a number up in table_
 * and reads the object from its offset, decrypting it, or from a cached object stream. All loading
 * draws on parse_allowance_. ForgetObjects must run whenever the table or the key changes, since
 * loaded objects depend on both.
 */
#include "pdf/core/file/file_parser.h"

#include <algorithm>
#include <new>

#include "base/ascii.h"
#include "base/limits.h"
#include "base/scope_exit.h"
#include "base/streams.h"
#include "pdf/core/file/encrypted_parts.h"
#include "pdf/core/file/object_stream.h"
#include "pdf/core/objects/document.h"

using pdf::ParseStatus;

namespace {

constexpr std::string_view kSignature = "%PDF";
constexpr size_t kLastHeaderOffset = 1024;
constexpr size_t kHeaderSize = 9;  // "%PDF-1.7\n"

// The bits of "P" that the standard reserves, by the value they must have; and those it adds after
// revision 2.
constexpr uint32_t kReservedClear = 0x00000003;
constexpr uint32_t kReservedSet = 0xFFFFF0C0;
constexpr uint32_t kLaterPermissions = 0x00000F00;

int DigitValue(char digit) { return base::IsAsciiDigit(digit) ? digit - '0' : 0; }

}  // namespace

CJXQPDF_Parser::CJXQPDF_Parser() = default;
CJXQPDF_Parser::~CJXQPDF_Parser() { CloseParser(); }

ParseStatus CJXQPDF_Parser::StartParse(std::shared_ptr<IJXQ_FileRead> file, bool reparse) {
  // A reparse keeps the document object itself, only unloaded, so pointers to it stay valid.
  CloseParser(reparse);
  if (!file) return ParseStatus::NoFile;
  try {
    if (const ParseStatus status = ReadHeader(std::move(file)); status != ParseStatus::Success) return status;
    if (!document_) document_ = std::make_unique<CJXQPDF_Document>(*this);

    ParseStatus status = LoadThroughCrossRef();
    // Only damage leads to a rebuild; a wrong password or an unknown encryption is reported at
    // once.
    if (status == ParseStatus::FormatError) status = RebuildCrossRef();
    if (status == ParseStatus::Success) ExemptClearMetadata();
    return status;
  } catch (const std::bad_alloc&) {
    return ParseStatus::FormatError;
  }
}

void CJXQPDF_Parser::CloseParser(bool reparse) {
  if (document_) document_->Unload();  // while its caches can still load objects
  if (!reparse) document_.reset();
  ReleaseEncryptHandler();
  table_ = pdf::CrossReferenceTable();
  scanned_table_.reset();
  trailer_.reset();
  older_trailers_.clear();
  was_rebuilt_ = false;
  ForgetObjects();
  syntax_.InitParser(nullptr, 0);
}

ParseStatus CJXQPDF_Parser::ReadHeader(std::shared_ptr<IJXQ_FileRead> file) {
  syntax_.InitParser(file, 0);
  const std::string_view start = syntax_.PeekAt(0, kLastHeaderOffset + kHeaderSize);
  // A file that has a size but yields no bytes cannot be read. An empty one goes on to NoHeader.
  if (start.empty() && syntax_.GetSize() > 0) return ParseStatus::NoFile;
  const size_t offset = start.find(kSignature);
  // This also catches a missing signature, as npos is greater than any offset.
  if (offset > kLastHeaderOffset) return ParseStatus::NoHeader;
  if (start.size() < offset + kHeaderSize) return ParseStatus::FormatError;

  // "%PDF-1.7" gives 10 * 1 + 7 = 17. A character that is no digit counts as 0.
  file_version_ = 10 * DigitValue(start[offset + 5]) + DigitValue(start[offset + 7]);
  // Offsets in the file count from the header, so bytes in front of it are skipped from here on.
  if (offset > 0) syntax_.InitParser(std::move(file), static_cast<int64_t>(offset));
  return ParseStatus::Success;
}

ParseStatus CJXQPDF_Parser::LoadThroughCrossRef() {
  std::optional<pdf::CrossReference> cross_reference = pdf::LoadAllCrossRef(syntax_, *document_);
  if (!cross_reference) return ParseStatus::FormatError;
  table_ = std::move(cross_reference->table);
  trailer_ = std::move(cross_reference->trailer);
  older_trailers_ = std::move(cross_reference->older_trailers);
  // Also sets the allowance by this file's size; when the parser was closed, that size was not yet
  // known.
  ForgetObjects();

  if (const ParseStatus status = SetEncryptHandler(); status != ParseStatus::Success) return status;
  // A document without pages counts as damaged, so that a rebuild is tried.
  return document_->LoadDocument() && document_->GetPageCount() > 0 ? ParseStatus::Success
                                                                    : ParseStatus::FormatError;
}

// What was loaded through other tables, or without the key, is wrong now.
void CJXQPDF_Parser::ForgetObjects() {
  if (document_) document_->Unload();
  object_streams_.clear();
  object_stream_bytes_ = 0;
  has_refused_objects_ = false;
  parse_allowance_ =
      base::limits::kObjectTextBytes + base::limits::kObjectTextPerFileByte * syntax_.GetSize();
}

// Gives 0, which is no object's number, if the entry is missing or is not a reference.
uint32_t CJXQPDF_Parser::TrailerReference(std::string_view key) const {
  const auto* reference = pdf::As<CJXQPDF_Reference>(trailer_ ? trailer_->GetObjectFor(key) : nullptr);
  return reference ? reference->GetRefObjNum() : 0;
}

const CJXQPDF_Array* CJXQPDF_Parser::GetIDArray() const {
  return trailer_ ? trailer_->GetArrayFor("ID") : nullptr;
}

ParseStatus CJXQPDF_Parser::SetEncryptHandler() {
  ReleaseEncryptHandler();
  // Runs on every return, after the handlers are set. Looking up "Encrypt" may have loaded objects
  // without the key, and these must not stay.
  const base::ScopeExit start_afresh([this] { ForgetObjects(); });
  const CJXQPDF_Dictionary* encrypt = trailer_->GetDictFor("Encrypt");
  if (!encrypt) return ParseStatus::Success;
  // Both are stored in the clear, so they must not be loaded again once there is a key.
  encrypt_dictionary_ = encrypt->CloneDict(true);
  if (const CJXQPDF_Array* id = GetIDArray()) trailer_->SetFor("ID", id->CloneArray(true));

  const std::string_view filter = encrypt_dictionary_->GetConstStringFor("Filter");
  const bool by_password = filter == "Standard";
  if (!by_password && filter != "Adobe.PubSec") return ParseStatus::UnknownEncryption;
  auto handler = by_password ? CreateStandardSecurityHandler() : CreatePubKeySecurityHandler();
  // The first part of "ID" goes into the handler's setup; without an "ID" it is empty.
  if (!handler->Initialize(credentials_, *encrypt_dictionary_,
                           GetIDArray() ? GetIDArray()->GetConstStringAt(0) : std::string_view())) {
    return by_password ? ParseStatus::WrongPassword : ParseStatus::WrongCertificate;
  }
  security_handler_ = std::move(handler);
  crypto_handler_ = security_handler_->CreateCryptoHandler();
  return crypto_handler_ ? ParseStatus::Success : ParseStatus::UnknownEncryption;
}

void CJXQPDF_Parser::ReleaseEncryptHandler() {
  crypto_handler_.reset();
  security_handler_.reset();
  encrypt_dictionary_.reset();
  clear_metadata_number_ = 0;
}

void CJXQPDF_Parser::ExemptClearMetadata() {
  // Needs the document's root, so it can run only after a successful load. Metadata that is not a
  // reference has no number to exempt.
  if (!security_handler_ || security_handler_->EncryptsMetadata()) return;
  const auto* metadata = pdf::As<CJXQPDF_Reference>(document_->GetRoot()->GetObjectFor("Metadata"));
  if (metadata) clear_metadata_number_ = metadata->GetRefObjNum();
}

uint32_t CJXQPDF_Parser::GetPermissions(bool check_revision) const {
  if (!security_handler_) return pdf::kAllPermissions;
  uint32_t permissions = security_handler_->GetPermissionBits();
  if (!security_handler_->AsStandardHandler()) return permissions;

  // Bits 0x00000F04 become 0xFFFFFFC4, and for revision 2, which does not know the later
  // permissions, 0xFFFFF0C4.
  permissions = (permissions & ~kReservedClear) | kReservedSet;
  if (check_revision && encrypt_dictionary_->GetIntegerFor("R") == 2) permissions &= ~kLaterPermissions;
  return permissions;
}

bool CJXQPDF_Parser::IsOwner() const { return !security_handler_ || security_handler_->HasOwnerRights(); }

bool CJXQPDF_Parser::HasObjectStreams() const {
  return std::ranges::any_of(table_.UsedNumbers(), [&](uint32_t number) {
    return table_.Find(number).kind == pdf::ObjectLocation::Kind::InObjectStream;
  });
}

void CJXQPDF_Parser::EncryptForWriting(CJXQPDF_Object& copy, uint32_t number) const {
  if (!crypto_handler_) return;
  // Works in place, hence on a copy: the loaded object must stay readable. The object has to be
  // written with generation 0, because decryption uses the generation in its header.
  pdf::ConvertEncryptedParts(copy, number == clear_metadata_number_, [&](base::ByteSpan bytes) {
    return crypto_handler_->EncryptObject(number, 0, bytes);
  });
}

pdf::ObjectPtr CJXQPDF_Parser::ParseIndirectObject(CJXQPDF_IndirectObjects& holder, uint32_t number,
                                                   CJXQPDF_ParseContext* context) {
  // Clears results of an earlier call but keeps the two requests.
  if (context) *context = {.type_only = context->type_only, .no_stream = context->no_stream};
  const pdf::ObjectLocation location = table_.Find(number);
  if (!location) return nullptr;
  // A refused object keeps its entry in the table, and the flag lets GetLoss report that something
  // is absent.
  has_refused_objects_ |= parse_allowance_ <= 0;
  if (parse_allowance_ <= 0) return nullptr;

  pdf::ObjectPtr object;
  if (location.kind == pdf::ObjectLocation::Kind::InObjectStream) {
    const std::shared_ptr<const pdf::ObjectStream> stream = GetObjectStream(location.object_stream);
    // Loading the stream may itself have used up the allowance, so it is tested again.
    has_refused_objects_ |= parse_allowance_ <= 0 || (stream && !stream->IsDecoded());
    if (!stream || parse_allowance_ <= 0) return nullptr;
    // No decryption here: the stream that holds the object was decrypted as a whole when it was
    // loaded.
    object = stream->ParseObject(number, holder, parse_allowance_);
    has_refused_objects_ |= parse_allowance_ <= 0;  // it was cut off
  } else if (location.offset > 0) {
    object = ParseIndirectObjectAt(holder, location.offset, number, context);
  }
  if (!object) table_.Set(number, {.kind = pdf::ObjectLocation::Kind::Free});  // not to be tried again
  if (!object || !context) return object;
  context->type = object->GetType();
  // With type_only the object is read for its type and then dropped.
  return context->type_only ? nullptr : std::move(object);
}

std::optional<pdf::ObjectHeader> CJXQPDF_Parser::SeekToObject(int64_t offset, uint32_t number) {
  syntax_.SetPosition(offset);
  const std::optional<pdf::ObjectHeader> header = syntax_.GetObjectHeader();
  // The generation is not compared, only the number.
  return header && header->number == number ? header : std::nullopt;
}

pdf::ObjectPtr CJXQPDF_Parser::ParseIndirectObjectAt(CJXQPDF_IndirectObjects& holder, int64_t offset,
                                                     uint32_t number, CJXQPDF_ParseContext* context) {
  // Loading moves the shared syntax_, so whoever was reading before gets the position back on
  // every return.
  const base::ScopeExit go_back([this, position = syntax_.GetPosition()] { syntax_.SetPosition(position); });
  std::optional<pdf::ObjectHeader> header = SeekToObject(offset, number);
  if (!header) {
    // The table's offset was wrong, so the object is searched for by its number.
    if (const std::optional<int64_t> found = SearchMisplacedObject(number))
      header = SeekToObject(*found, number);
  }
  if (!header) return nullptr;

  const int64_t start = syntax_.GetPosition();
  pdf::ObjectPtr object = syntax_.GetObject(&holder, context);
  const size_t data_size = object && object->IsStream() ? object->AsStream()->GetRawSize() : 0;
  // Only the text counts, not the stream's data: 5200 bytes read with 5000 of data cost 200.
  parse_allowance_ -= syntax_.GetPosition() - start - static_cast<int64_t>(data_size);
  if (!object) return nullptr;

  object->SetGenNum(header->generation);
  // The encryption dictionary is stored in the clear, and decrypting it would garble it.
  if (crypto_handler_ && number != TrailerReference("Encrypt")) {
    pdf::ConvertEncryptedParts(*object, number == clear_metadata_number_, [&](base::ByteSpan bytes) {
      return crypto_handler_->DecryptObject(number, header->generation, bytes);
    });
  }
  return object;
}

std::shared_ptr<const pdf::ObjectStream> CJXQPDF_Parser::GetObjectStream(uint32_t number) {
  if (const auto known = object_streams_.find(number); known != object_streams_.end()) return known->second;
  const auto* stream = pdf::As<CJXQPDF_Stream>(document_->GetIndirectObject(number));
  if (!stream) return nullptr;

  auto decoded = std::make_shared<const pdf::ObjectStream>(*stream);
  // The whole cache is emptied once it is over the limit, before the new stream is added, so it
  // may exceed the limit by one stream. Callers hold a shared pointer, so a stream in use survives
  // this.
  if (object_stream_bytes_ > base::limits::kObjectStreamCacheBytes) {
    object_streams_.clear();
    object_stream_bytes_ = 0;
  }
  object_stream_bytes_ += decoded->GetMemorySize();
  return object_streams_[number] = std::move(decoded);
}

pdf::ReadingLoss CJXQPDF_Parser::GetLoss() const {
  // A file that could not be read in full outranks objects refused by limits.
  if (!syntax_.IsFileIntact()) return pdf::ReadingLoss::File;
  return has_refused_objects_ ? pdf::ReadingLoss::Limits : pdf::ReadingLoss::None;
}

void CJXQPDF_Parser::ReleaseObjectStream(uint32_t number) {
  if (const auto released = object_streams_.extract(number)) {
    // Keeps the total in step with the cache, which would otherwise be emptied too early.
    object_stream_bytes_ -= released.mapped()->GetMemorySize();
  }
}
