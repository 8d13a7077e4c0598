/*
 * Writes the objects that can be reached from a new trailer, and a table of where they lie.
 * FileWriter first walks the references from the trailer and sorts numbers into live, lost and
 * unwritten; only then can it write, since objects must not name what is left out and new numbers
 * must not collide with old ones. Text gathers in text_ and goes out through Flush, while the data
 * of most streams are copied directly to the output. The first failure stays in failed_ and stops
 * further output. WriteDocument holds the document's lock throughout and also asks whether the
 * source could be read completely; SaveDocument adds the file around it.
 */
#include "host/file_writer.h"

#include <algorithm>
#include <cerrno>
#include <cinttypes>
#include <climits>
#include <cstdio>
#include <cstring>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>
#include <vector>

#include "base/file_stream.h"
#include "host/outdated_entries.h"
#include "host/painted_resources.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/filters/flate.h"
#include "pdf/core/objects/doc_parser.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/core/objects/removed_objects.h"
#include "pdf/core/objects/stream_reader.h"

namespace host {
namespace {

// Ten times the major version plus the minor one: WriteHeader makes "1.7" of 17.
constexpr int kDefaultVersion = 17;
constexpr size_t kFlushSize = 1 << 16;
constexpr int64_t kLargestOffset = 9'999'999'999;  // a table has ten digits for it

class FileWriter {
 public:
  // The parser is null for a document that came from no file. packs_ is computed from parser_, so
  // parser_ must stay declared before it: members are initialized in the order of their
  // declaration.
  FileWriter(CJXQPDF_Document& document, IJXQ_StreamWrite& output)
      : document_(document),
        parser_(document.GetParser()),
        packs_(parser_ && parser_->HasObjectStreams()),
        output_(output),
        painted_(document),
        outdated_(document),
        removed_(document.GetService<pdf::RemovedObjects>()) {}

  bool Write() {
    if (!document_.GetRoot()) return false;
    WriteHeader();
    const std::unique_ptr<CJXQPDF_Dictionary> trailer = MakeTrailer();
    // What is not written must be known before the lists that name it are.
    DiscoverAll(*trailer);
    // After a failure the remaining objects are skipped. The steps below still run, but Try lets
    // nothing more out.
    for (const CJXQPDF_Object* const object : queue_) {
      if (!failed_) WriteLiveObject(*object);
    }
    // The last pack may hold fewer objects than a full one. It must go out before the table, which
    // needs the stream's offset and the places of its objects.
    WriteObjectStream();
    WriteEncryptionDictionary(*trailer);
    WriteTableAndTrailer(*trailer);
    Flush();
    return !failed_;
  }
  int GetError() const { return error_; }  // errno, if it tells why

 private:
  void WriteHeader() {
    const int version =
        parser_ && parser_->GetFileVersion() >= 10 ? parser_->GetFileVersion() : kDefaultVersion;
    text_ += "%PDF-" + std::to_string(version / 10) + "." + std::to_string(version % 10);
    text_ += "\n%\xE2\xE3\xCF\xD3\n";  // tells other programs that this is no text file
  }

  std::unique_ptr<CJXQPDF_Dictionary> MakeTrailer() const {
    auto trailer = NewPdfDictionary();
    trailer->SetFor("Root", document_.GetRoot()->ReferenceOrClone(&document_));
    if (document_.GetInfo()) trailer->SetFor("Info", document_.GetInfo()->ReferenceOrClone(&document_));
    // An encrypted file depends on it: up to revision 4 of the standard handler, the key is
    // derived from the first identifier too, so the old passwords fit only if it stays the same.
    if (!document_.GetFileIdentifiers()[0].empty()) {
      CJXQPDF_Array* id = trailer->SetFor("ID", NewPdfArray());
      for (const std::string& identifier : document_.GetFileIdentifiers())
        id->Add(NewPdfString(identifier, true));
    }
    return trailer;
  }

  // The popup of a deleted annotation still names it, and with it the file that was attached. Fields stay:
  // they hold values without any widget.
  bool IsTakenOff(const CJXQPDF_Object& object) const {
    const CJXQPDF_Dictionary* const dictionary = object.AsDictionary();
    return dictionary && removed_.IsDetached(object) && dictionary->GetConstStringFor("Subtype") != "Widget";
  }

  void DiscoverAll(const CJXQPDF_Dictionary& trailer) {
    Discover(trailer);
    // Goes by index, since Discover appends to the queue while it is being walked. Each time the
    // end is reached, the postponed resources that contents turned out to name are followed; they
    // may lengthen the queue, and then the loop goes on.
    for (size_t i = 0; i < queue_.size(); ++i) {
      Discover(*queue_[i]);
      if (i + 1 < queue_.size()) continue;
      for (const CJXQPDF_Object* const reference : painted_.TakeNamed()) Discover(*reference);
    }
    // A number postponed in one dictionary may have been reached by another way, or named by a
    // content later. It is live then, and references to it must stay.
    for (const auto& [number, offset] : offsets_) unwritten_.erase(number);
  }

  // Recurses only through direct values; the target of a reference is queued and visited later. So
  // cycles such as Parent and Kids come to an end, and the depth is that of the nesting within one
  // object.
  void Discover(const CJXQPDF_Object& object) {
    if (const CJXQPDF_Reference* reference = object.AsReference()) {
      const CJXQPDF_Object* target = document_.GetIndirectObject(reference->GetRefObjNum());
      if (!target || IsTakenOff(*target)) {
        // The reference itself is still written as it is. Its number is kept so that no new object
        // takes it and becomes the target by accident.
        lost_.insert(reference->GetRefObjNum());
      } else if (offsets_.emplace(target->GetObjNum(), 0).second) {
        // The offset 0 entered above only marks the number as live, so that a second reference
        // does not queue the object again. WriteObject puts the real offset in its place.
        queue_.push_back(target);
      }
    } else if (const CJXQPDF_Array* array = object.AsArray()) {
      for (const pdf::ObjectPtr& element : *array) Discover(*element);
    } else if (const CJXQPDF_Dictionary* dictionary = object.GetDict()) {
      painted_.Visit(object);
      if (dictionary->GetConstStringFor("Type") == "Page") NoteContents(*dictionary);
      for (const auto& [key, value] : *dictionary) {
        // What only such an entry leads to is not reached. WriteLiveObject takes the entries
        // themselves out.
        if (outdated_.Contains(*dictionary, key)) continue;
        if (painted_.Postpone(*dictionary, *value)) {
          // Provisional: DiscoverAll strikes the number off again if the object is reached after
          // all.
          unwritten_.insert(value->AsReference()->GetRefObjNum());
        } else {
          Discover(*value);
        }
      }
    }
  }

  // Contents is one stream or an array of them. A part that is no stream adds a null pointer,
  // which matches no lookup.
  void NoteContents(const CJXQPDF_Dictionary& page) {
    const CJXQPDF_Object* const contents = page.GetDirectObjectFor("Contents");
    if (!contents) return;
    if (contents->IsStream()) page_contents_.insert(contents->AsStream());
    if (const CJXQPDF_Array* const parts = contents->AsArray()) {
      for (const pdf::ObjectPtr& part : *parts)
        if (const CJXQPDF_Object* const stream = part->GetDirect()) page_contents_.insert(stream->AsStream());
    }
  }

  // Other programs stop at damage, or refuse the page. They get what we could read.
  std::optional<base::Bytes> MendedContent(const CJXQPDF_Stream& stream) const {
    constexpr size_t kLargest = 32 << 20;
    const CJXQPDF_Dictionary& dictionary = *stream.GetDict();
    // Streams are looked up by address, so a copy made for encryption is never mended: its bytes
    // are no Flate data any more. The limit of 32 MiB is there because mending keeps the data in
    // memory. Without a result, WriteStream copies the stored bytes.
    if (!page_contents_.contains(&stream) || stream.GetRawSize() > kLargest ||
        dictionary.GetConstStringFor("Filter") != "FlateDecode" || dictionary.KeyExist("DecodeParms"))
      return std::nullopt;
    CJXQPDF_StreamReader stored;
    if (!stored.LoadAllData(&stream, {.raw = true})) return std::nullopt;
    return pdf::MendFlate(stored.GetData());
  }

  // Some programs paint black where resources name an object that isn't there.
  void LeaveOutUnwritten(CJXQPDF_Object& copy) const {
    // Works on a copy and removes dictionary entries only. References that are elements of an
    // array stay, since taking one out would shift those behind it.
    if (unwritten_.empty()) return;
    if (CJXQPDF_Array* const array = copy.AsArray()) {
      for (const pdf::ObjectPtr& element : *array) LeaveOutUnwritten(*element);
    }
    // A reference must not be followed here, or the edit would reach the document's own object
    // instead of the copy.
    CJXQPDF_Dictionary* const dictionary = copy.IsReference() ? nullptr : copy.GetDict();
    if (!dictionary) return;
    // Collected first, since removing an entry while iterating over the dictionary could
    // invalidate the iterator.
    std::vector<std::string> names;
    for (const auto& [key, value] : *dictionary) {
      const CJXQPDF_Reference* const reference = value->AsReference();
      if (reference && unwritten_.contains(reference->GetRefObjNum())) names.push_back(key);
      LeaveOutUnwritten(*value);
    }
    for (const std::string& name : names) dictionary->RemoveFor(name);
  }

  void WriteLiveObject(const CJXQPDF_Object& object) {
    // Null if there is nothing to leave out, and then the object itself serves. The number is
    // taken from the original below, not from the copy.
    const pdf::ObjectPtr rest = outdated_.CopyWithout(object);
    const CJXQPDF_Object& saved = rest ? *rest : object;
    // A stream cannot lie in an object stream. What is packed is not encrypted by itself: the
    // object stream around it is encrypted as a whole.
    if (packs_ && !object.IsStream()) {
      Pack(object.GetObjNum(), saved);
      return;
    }
    if (!parser_ || !parser_->GetEncryptDict()) {
      WriteObject(object.GetObjNum(), saved);
      return;
    }
    // Encryption changes strings and data in place, and the open document must go on with the
    // plain ones.
    const pdf::ObjectPtr copy = CopyToEncrypt(saved);
    if (!copy) {
      failed_ = true;
      return;
    }
    parser_->EncryptForWriting(*copy, object.GetObjNum());
    WriteObject(object.GetObjNum(), *copy);
  }

  // The index holds pairs of number and offset, counted from the first object. If object 12 takes
  // 9 bytes with its line break and 15 follows, the index is "12 0 15 9 ", and First becomes its
  // length, 10.
  void Pack(uint32_t number, const CJXQPDF_Object& object) {
    constexpr size_t kObjectsInStream = 200;
    pack_index_ += std::to_string(number) + " " + std::to_string(pack_text_.size()) + " ";
    AppendObject(pack_text_, object);
    pack_text_ += "\n";
    pack_.push_back(number);
    // So 450 objects give streams of 200, 200 and 50.
    if (pack_.size() == kObjectsInStream) WriteObjectStream();
  }

  void WriteObjectStream() {
    if (pack_.empty()) return;
    const uint32_t number = TakeFreeNumber();
    // The table finds packed objects by this alone; their entries in offsets_ stay 0.
    for (size_t i = 0; i < pack_.size(); ++i) packed_[pack_[i]] = {number, i};
    auto dictionary = NewPdfDictionary();
    dictionary->SetNameFor("Type", "ObjStm");
    dictionary->SetIntegerFor("N", static_cast<int>(pack_.size()));
    dictionary->SetIntegerFor("First", static_cast<int>(pack_index_.size()));
    dictionary->SetNameFor("Filter", "FlateDecode");
    const auto stream =
        NewPdfStream(FlateEncode(base::AsBytes(pack_index_ + pack_text_)), std::move(dictionary));
    // There is a parser here, since the pack is filled only if packs_ is set.
    parser_->EncryptForWriting(*stream, number);
    WriteObject(number, *stream);
    pack_.clear();
    pack_index_.clear();
    pack_text_.clear();
  }

  // Gives the lowest number not yet in use, and none twice: with 1 to 3 live and 5 lost, it gives
  // 4 and then 6. It depends on complete sets, so DiscoverAll must have run. Unwritten numbers are
  // passed over too, since arrays may still name them.
  uint32_t TakeFreeNumber() {
    do {
      ++taken_number_;
    } while (offsets_.contains(taken_number_) || lost_.contains(taken_number_) ||
             unwritten_.contains(taken_number_));
    return taken_number_;
  }

  static pdf::ObjectPtr CopyToEncrypt(const CJXQPDF_Object& object) {
    if (!object.IsStream()) return object.Clone();
    CJXQPDF_StreamReader reader;
    // The stored bytes, without undoing the filters, since the cloned dictionary still names them.
    // Unlike in WriteStream, all the data are in memory here.
    if (!reader.LoadAllData(object.AsStream(), {.raw = true})) return nullptr;
    return NewPdfStream(reader.DetachData(), object.GetDict()->CloneDict());
  }

  void WriteEncryptionDictionary(CJXQPDF_Dictionary& trailer) {
    if (!parser_ || !parser_->GetEncryptDict()) return;
    const uint32_t number = TakeFreeNumber();
    // Written without encryption, as a reader needs it before it has a key. The trailer gets its
    // reference now, before the table step writes the trailer out.
    WriteObject(number, *parser_->GetEncryptDict());
    trailer.SetReferenceFor("Encrypt", nullptr, number);
  }

  void WriteObject(uint32_t number, const CJXQPDF_Object& object) {
    // Must come before the object's first byte is added, since the table has to point at the
    // number.
    offsets_[number] = Position();
    text_ += std::to_string(number) + " 0 obj\n";
    if (const CJXQPDF_Stream* stream = object.AsStream()) {
      WriteStream(*stream);
    } else {
      AppendObject(text_, object);
    }
    text_ += "\nendobj\n";
    if (text_.size() >= kFlushSize) Flush();
  }

  void AppendObject(std::string& text, const CJXQPDF_Object& object) const {
    // Cloned so that leaving out entries does not change the open document.
    const pdf::ObjectPtr copy = object.Clone();
    LeaveOutUnwritten(*copy);
    WritePdfObject(text, copy.get(), pdf::Reals::Exact);
  }

  // An attachment can be larger than the memory, so its data go straight from one file to the other. The
  // length is the true one, whatever has become of the entry.
  void WriteStream(const CJXQPDF_Stream& stream) {
    const std::unique_ptr<CJXQPDF_Dictionary> dictionary = stream.GetDict()->CloneDict();
    LeaveOutUnwritten(*dictionary);
    const std::optional<base::Bytes> mended = MendedContent(stream);
    const size_t size = mended ? mended->size() : stream.GetRawSize();
    dictionary->SetIntegerFor("Length", static_cast<int>(std::min<size_t>(size, INT_MAX)));
    WritePdfObject(text_, dictionary.get(), pdf::Reals::Exact);
    text_ += "stream\r\n";
    if (mended) {
      text_.append(mended->begin(), mended->end());
      text_ += "\r\nendstream";
      return;
    }
    // The copy goes past text_ directly to the output. Without this, the data would land before
    // their own dictionary.
    Flush();
    Try([&] { return CJXQPDF_StreamReader::CopyRawData(stream, output_); });
    // The copied bytes never were in text_, so they are counted here, or all later offsets would
    // be too small.
    flushed_ += static_cast<int64_t>(stream.GetRawSize());
    text_ += "\r\nendstream";
  }

  void WriteTableAndTrailer(CJXQPDF_Dictionary& trailer) {
    const int64_t table_offset = Position();
    // Objects lie before the table, so checking its offset covers theirs.
    failed_ |= table_offset > kLargestOffset;
    const uint32_t table_number = packs_ ? TakeFreeNumber() : 0;
    // The table stream is an object too and must list itself, so its offset is entered before the
    // rows are built. WriteObject enters the same value again.
    if (packs_) offsets_[table_number] = table_offset;
    // Numbers of objects that the document had lost before are not given again: references still lead there.
    uint32_t last = offsets_.rbegin()->first;
    // Takes the highest lost number that is not beyond the document's last one. With live objects
    // up to 5, lost 8 and 4000000, and a last number of 10, the result is 8; a stray huge
    // reference does not blow up the table.
    if (const auto lost = lost_.upper_bound(document_.GetLastObjNum()); lost != lost_.begin())
      last = std::max(last, *std::prev(lost));
    const uint32_t size = last + 1;
    trailer.SetIntegerFor("Size", static_cast<int>(size));
    if (packs_) {
      WriteTableStream(trailer, table_number, size);
    } else {
      WriteTable(size);
      text_ += "trailer\n";
      WritePdfObject(text_, &trailer);
    }
    text_ += "\nstartxref\n" + std::to_string(table_offset) + "\n%%EOF\n";
  }

  void WriteTable(uint32_t size) {
    text_ += "xref\n0 " + std::to_string(size) + "\n";
    for (uint32_t number = 0; number < size; ++number) {
      // With the last generation, a free number is never used again and need not be in the free list.
      char entry[32] = "0000000000 65535 f \n";
      if (const auto live = offsets_.find(number); live != offsets_.end()) {
        // Each entry must have exactly 20 bytes, because readers compute its place: offset 1234
        // becomes "0000001234 00000 n ", with the line break as the last byte.
        std::snprintf(entry, sizeof entry, "%010" PRId64 " 00000 n \n", live->second);
      }
      text_ += entry;
      if (text_.size() >= kFlushSize) Flush();
    }
  }

  // ISO 32000-1, 7.5.8: the table is the only one that can say where packed objects are.
  void WriteTableStream(const CJXQPDF_Dictionary& trailer, uint32_t number, uint32_t size) {
    base::Bytes table;
    // Puts the highest byte first: 258 in two bytes becomes 1, 2.
    const auto add = [&](uint64_t value, int bytes) {
      while (bytes-- > 0) table.push_back(static_cast<uint8_t>(value >> (8 * bytes)));
    };
    for (uint32_t i = 0; i < size; ++i) {
      const auto packed = packed_.find(i);
      const auto live = offsets_.find(i);
      const bool is_packed = packed != packed_.end(), is_live = live != offsets_.end();
      // Packed is asked first, since packed objects are in offsets_ as well, with 0. A row has a
      // type, then the offset or the number of the object stream, then the index in it.
      add(is_packed ? 2 : is_live ? 1 : 0, 1);
      add(is_packed ? packed->second.stream : is_live ? live->second : 0, 5);
      add(is_packed ? packed->second.index : is_live ? 0 : 65535, 2);
    }
    auto dictionary = trailer.CloneDict();
    dictionary->SetNameFor("Type", "XRef");
    // Must agree with the widths given to add above. Five bytes hold more than kLargestOffset, and
    // two are plenty for an index below 200.
    for (const int width : {1, 5, 2}) dictionary->GetOrCreateArrayFor("W")->AddInteger(width);
    dictionary->SetNameFor("Filter", "FlateDecode");
    // Not encrypted, even in an encrypted document: readers need the table to find the encryption
    // dictionary.
    WriteObject(number, *NewPdfStream(FlateEncode(table), std::move(dictionary)));
  }

  // Does nothing after a failure, so error_ keeps the reason of the first one. errno is cleared
  // before, or an old value could be taken for the reason.
  void Try(const auto& transfer) {
    if (failed_) return;
    errno = 0;
    failed_ = !transfer();
    error_ = errno;
  }

  int64_t Position() const { return flushed_ + std::ssize(text_); }

  void Flush() {
    // Counted and cleared even if the output refuses it, so text does not pile up after a failure.
    Try([&] { return output_.WriteText(text_); });
    flushed_ += std::ssize(text_);
    text_.clear();
  }

  CJXQPDF_Document& document_;
  const IJXQPDF_DocParser* const parser_;
  const bool packs_;  // as the file had it: without object streams, some files are twice as large
  IJXQ_StreamWrite& output_;
  PaintedResources painted_;
  const OutdatedEntries outdated_;
  const pdf::RemovedObjects& removed_;

  std::unordered_set<const CJXQPDF_Stream*> page_contents_;
  // Objects in the order in which they were found, which is also the order of writing. The
  // document owns them.
  std::vector<const CJXQPDF_Object*> queue_;
  // Its keys are the live numbers; a value is 0 until the object is written.
  std::map<uint32_t, int64_t> offsets_;
  std::set<uint32_t> lost_;       // numbers that references name in vain
  std::set<uint32_t> unwritten_;  // what no content shows any longer
  struct PackedPlace {
    uint32_t stream = 0;
    size_t index = 0;
  };
  std::map<uint32_t, PackedPlace> packed_;
  std::vector<uint32_t> pack_;  // the numbers of what waits for its object stream
  std::string pack_index_, pack_text_;
  uint32_t taken_number_ = 0;

  std::string text_;
  // Bytes that have left text_ or were copied past it; Position adds what still waits.
  int64_t flushed_ = 0;
  bool failed_ = false;
  int error_ = 0;
};

// After all has been read: what is missing then is missing in the new file too.
SavingResult ExplainLoss(const CJXQPDF_Document& document) {
  const IJXQPDF_DocParser* const parser = document.GetParser();
  // Without a parser there is no file that could have failed.
  switch (parser ? parser->GetLoss() : pdf::ReadingLoss::None) {
    case pdf::ReadingLoss::File:
      return {"not written, since the opened file has changed meanwhile or can no longer be read"};
    case pdf::ReadingLoss::Limits:
      return {"not written, since parts of the document ask for too much work or memory"};
    case pdf::ReadingLoss::None:
      break;
  }
  return {};
}

SavingResult CannotBeWritten(int error) {
  return {error == 0 ? "cannot be written" : std::string("cannot be written: ") + std::strerror(error)};
}

}  // namespace

SavingResult WriteDocument(CJXQPDF_Document& document, IJXQ_StreamWrite& output) {
  const std::scoped_lock lock(document.GetMutex());
  FileWriter writer(document, output);
  const bool is_written = writer.Write();
  // A loss goes before the writer's own result. Objects that could not be read look like missing
  // ones, so Write may succeed without them; and if it failed, this is the better reason. `!loss`
  // means that there is a reason.
  if (SavingResult loss = ExplainLoss(document); !loss) return loss;
  return is_written ? SavingResult() : CannotBeWritten(writer.GetError());
}

SavingResult SaveDocument(CJXQPDF_Document& document, const std::string& path) {
  base::ReplacingFile file(path);
  if (!file.IsOpen()) return CannotBeWritten(errno);
  if (SavingResult written = WriteDocument(document, file.Stream()); !written) return written;
  // Buffered bytes can still fail to go out, so the flush comes before Commit. All earlier returns
  // skip Commit and leave no new file at the path.
  return file.Stream().Flush() && file.Commit() ? SavingResult() : CannotBeWritten(errno);
}

}  // namespace host
