#pragma once

// Opens a PDF file, repairing it where needed, and owns its document, which it then serves with objects.
//
//   CJXQPDF_Parser parser;
//   parser.SetPassword(password);
//   if (parser.StartParse(CreateFileReadFromPath(path)) == pdf::ParseStatus::Success)
//   Use(*parser.GetDocument());

#include <memory>
#include <optional>
#include <unordered_map>

#include "pdf/core/file/cross_reference.h"
#include "pdf/core/file/syntax_parser.h"
#include "pdf/core/objects/doc_parser.h"
#include "pdf/core/security/security_handler.h"

namespace pdf {

class ObjectStream;

enum class ParseStatus {
  Success = 0,
  NoFile = 1,
  FormatError = 2,
  WrongPassword = 3,
  UnknownEncryption = 4,
  WrongCertificate = 5,
  NoHeader = 6,
};

}  // namespace pdf

class CJXQPDF_Parser final : public IJXQPDF_DocParser {
 public:
  CJXQPDF_Parser();
  ~CJXQPDF_Parser() override;

  // The password must be set before StartParse.
  void SetPassword(std::string_view password) { credentials_.password = password; }
  pdf::Credentials& GetCredentials() { return credentials_; }

  // With `reparse` the document object stays, emptied and loaded anew.
  pdf::ParseStatus StartParse(std::shared_ptr<IJXQ_FileRead> file, bool reparse = false);
  void CloseParser(bool reparse = false);

  CJXQPDF_Document* GetDocument() const { return document_.get(); }
  // The newest trailer; null before a file is open.
  const CJXQPDF_Dictionary* GetTrailer() const { return trailer_.get(); }
  // Returns the trailers of earlier updates, the newest first.
  std::span<const std::unique_ptr<CJXQPDF_Dictionary>> GetOlderTrailers() const { return older_trailers_; }
  CJXQPDF_SecurityHandler* GetSecurityHandler() const { return security_handler_.get(); }
  bool WasRebuilt() const { return was_rebuilt_; }

  uint32_t GetRootObjNum() const override { return TrailerReference("Root"); }
  uint32_t GetInfoObjNum() const override { return TrailerReference("Info"); }
  uint32_t GetLastObjNum() const override { return table_.GetLastObjNum(); }
  pdf::ObjectLocation::Kind GetObjectType(uint32_t number) const { return table_.Find(number).kind; }
  const CJXQPDF_Array* GetIDArray() const override;
  const CJXQPDF_Dictionary* GetEncryptDict() const override { return encrypt_dictionary_.get(); }
  int GetFileVersion() const override { return file_version_; }
  int64_t GetFileSize() const override { return syntax_.GetSize(); }
  bool HasObjectStreams() const override;
  uint32_t GetPermissions(bool check_revision) const override;
  bool IsOwner() const override;
  void EncryptForWriting(CJXQPDF_Object& copy, uint32_t number) const override;
  pdf::ObjectPtr ParseIndirectObject(CJXQPDF_IndirectObjects& holder, uint32_t number,
                                     CJXQPDF_ParseContext* context = nullptr) override;
  void ReleaseObjectStream(uint32_t number) override;
  pdf::ReadingLoss GetLoss() const override;

 private:
  pdf::ParseStatus ReadHeader(std::shared_ptr<IJXQ_FileRead> file);
  pdf::ParseStatus LoadThroughCrossRef();
  void ForgetObjects();
  uint32_t TrailerReference(std::string_view key) const;
  pdf::ParseStatus SetEncryptHandler();
  void ReleaseEncryptHandler();
  void ExemptClearMetadata();

  std::optional<pdf::ObjectHeader> SeekToObject(int64_t offset, uint32_t number);
  pdf::ObjectPtr ParseIndirectObjectAt(CJXQPDF_IndirectObjects& holder, int64_t offset, uint32_t number,
                                       CJXQPDF_ParseContext* context);
  std::shared_ptr<const pdf::ObjectStream> GetObjectStream(uint32_t number);

  // This is defined in file_parser_repair.cpp.
  pdf::ParseStatus RebuildCrossRef();
  void MergeTrailers(const pdf::FileScan& scan);
  void ListCompressedObjects(const std::vector<uint32_t>& object_streams);
  bool RecoverCatalog();
  std::optional<int64_t> SearchMisplacedObject(uint32_t number);

  pdf::Credentials credentials_;
  CJXQPDF_SyntaxParser syntax_;
  int file_version_ = 0;
  pdf::CrossReferenceTable table_;
  std::unique_ptr<CJXQPDF_Dictionary> trailer_;
  std::vector<std::unique_ptr<CJXQPDF_Dictionary>> older_trailers_;
  bool was_rebuilt_ = false;
  std::optional<pdf::CrossReferenceTable> scanned_table_;  // made when an offset proves wrong

  std::unordered_map<uint32_t, std::shared_ptr<const pdf::ObjectStream>> object_streams_;
  size_t object_stream_bytes_ = 0;
  // Bytes of object text that may yet be parsed: objects can overlap, or be blown up from a few bytes.
  int64_t parse_allowance_ = 0;
  bool has_refused_objects_ = false;

  std::unique_ptr<CJXQPDF_Dictionary> encrypt_dictionary_;
  std::unique_ptr<CJXQPDF_SecurityHandler> security_handler_;
  std::unique_ptr<CJXQPDF_CryptoHandler> crypto_handler_;
  uint32_t clear_metadata_number_ = 0;

  std::unique_ptr<CJXQPDF_Document> document_;
};
