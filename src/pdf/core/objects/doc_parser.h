#pragma once

// What a document asks of the parser of its file.

#include <cstdint>
#include <memory>
#include <optional>

#include "pdf/core/objects/fwd.h"

namespace pdf {

enum class ObjectType : uint8_t;

inline constexpr uint32_t kAllPermissions = 0xFFFFFFFF;

// Why a document may lack objects that its file holds.
enum class ReadingLoss {
  None,
  File,    // it has changed since it was opened, or can no longer be read
  Limits,  // objects were refused that ask for too much work or memory
};

}  // namespace pdf

// Tells what a numbered object is, and where it lies in the file. Positions count from "%PDF"; they are 0 for
// what the object does not have, and for objects in object streams.
struct CJXQPDF_ParseContext {
  bool type_only = false;  // asks for the type alone: the object is neither returned nor kept
  bool no_stream = false;  // asks for a stream's dictionary in its place

  std::optional<pdf::ObjectType> type{};
  int64_t dictionary_start = 0, dictionary_end = 0;
  int64_t data_start = 0, data_end = 0;
};

class IJXQPDF_DocParser {
 public:
  virtual ~IJXQPDF_DocParser() = default;

  // Returns 0 where the trailer has no such reference.
  virtual uint32_t GetRootObjNum() const = 0;
  virtual uint32_t GetInfoObjNum() const = 0;
  virtual uint32_t GetLastObjNum() const = 0;
  virtual const CJXQPDF_Array* GetIDArray() const = 0;
  virtual const CJXQPDF_Dictionary* GetEncryptDict() const = 0;
  virtual int GetFileVersion() const = 0;  // 17 for PDF 1.7
  virtual int64_t GetFileSize() const = 0;
  virtual bool HasObjectStreams() const = 0;

  // `check_revision` clears the bits that revision 2 of the standard security handler does not define.
  virtual uint32_t GetPermissions(bool check_revision) const = 0;
  virtual bool IsOwner() const = 0;

  // Encrypts a copy of an object as the file was, to be written under `number` and generation 0.
  virtual void EncryptForWriting(CJXQPDF_Object& copy, uint32_t number) const = 0;

  virtual pdf::ReadingLoss GetLoss() const = 0;

  // The caller of these two holds the document's lock.
  virtual std::unique_ptr<CJXQPDF_Object> ParseIndirectObject(CJXQPDF_IndirectObjects& holder,
                                                              uint32_t number,
                                                              CJXQPDF_ParseContext* context = nullptr) = 0;
  // Forgets the decoded data, if the number is that of an object stream.
  virtual void ReleaseObjectStream(uint32_t number) = 0;
};
