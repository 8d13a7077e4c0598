#include "pdf/core/security/object_cipher.h"

#include <algorithm>

#include "base/aes_cbc.h"
#include "base/digests.h"

namespace {

using base::kAesBlockSize;
using pdf::Cipher;
using pdf::FileKey;

class NoDecryption final : public pdf::Decryption {
 public:
  void DecryptChunk(base::ByteSpan source, base::Bytes& output) override { base::Append(output, source); }
  void EndDecrypt(base::Bytes&) override {}
};

class Rc4Decryption final : public pdf::Decryption {
 public:
  explicit Rc4Decryption(const FileKey& key) { Rc4Setup(context_, key.Bytes()); }
  ~Rc4Decryption() override { base::Wipe(context_.permutation); }

  void DecryptChunk(base::ByteSpan source, base::Bytes& output) override {
    base::Append(output, source);
    Rc4Crypt(context_, std::span(output).last(source.size()));
  }
  void EndDecrypt(base::Bytes&) override {}

 private:
  Rc4Context context_;
};

// The first block is the chaining vector and the last one ends in padding, so a block is held back
// until data follows it.
class AesDecryption final : public pdf::Decryption {
 public:
  explicit AesDecryption(const FileKey& key) {
    AesSetKey(context_, key.Bytes(), base::CipherDirection::Decrypt);
  }

  void DecryptChunk(base::ByteSpan source, base::Bytes& output) override {
    source = Hold(source);
    if (source.empty()) return;
    if (has_vector_) {
      AppendDecrypted(block_, output);
    } else {
      AesSetIV(context_, block_);
      has_vector_ = true;
    }
    const size_t followed = (source.size() - 1) / kAesBlockSize * kAesBlockSize;
    AppendDecrypted(source.first(followed), output);
    held_ = 0;
    Hold(source.subspan(followed));
  }

  void EndDecrypt(base::Bytes& output) override {
    if (!has_vector_ || held_ < kAesBlockSize) return;
    held_ = 0;
    AppendDecrypted(block_, output);
    // Some writers leave the padding out. Then the last block is text.
    const size_t padding = output.back();
    if (padding == 0 || padding > kAesBlockSize) return;
    if (std::ranges::all_of(std::span(output).last(padding), [&](uint8_t byte) { return byte == padding; }))
      output.resize(output.size() - padding);
  }

 private:
  // Returns what the block has no room for.
  base::ByteSpan Hold(base::ByteSpan source) {
    const size_t count = std::min(source.size(), kAesBlockSize - held_);
    std::ranges::copy(source.first(count), block_.begin() + held_);
    held_ += count;
    return source.subspan(count);
  }

  void AppendDecrypted(base::ByteSpan blocks, base::Bytes& output) {
    output.resize(output.size() + blocks.size());
    AesDecryptBuffer(context_, std::span(output).last(blocks.size()), blocks);
  }

  RijndaelContext context_;
  std::array<uint8_t, kAesBlockSize> block_;
  size_t held_ = 0;
  bool has_vector_ = false;
};

// Starts with a random chaining vector.
class AesEncryption final : public pdf::Encryption {
 public:
  explicit AesEncryption(const FileKey& key) {
    AesSetKey(context_, key.Bytes(), base::CipherDirection::Encrypt);
  }
  ~AesEncryption() override { base::Wipe(held_); }

  void EncryptChunk(base::ByteSpan source, base::Bytes& output) override {
    if (!has_vector_) WriteVector(output);
    const size_t start = output.size();
    base::Append(output, held_);
    base::Append(output, source);
    const size_t whole = start + (output.size() - start) / kAesBlockSize * kAesBlockSize;
    held_.assign(output.begin() + whole, output.end());
    output.resize(whole);
    const base::MutableByteSpan blocks = std::span(output).subspan(start);
    AesEncryptBuffer(context_, blocks, blocks);
  }

  void EndEncrypt(base::Bytes& output) override {
    const size_t padding = kAesBlockSize - held_.size();
    EncryptChunk(base::Bytes(padding, padding), output);
  }

 private:
  void WriteVector(base::Bytes& output) {
    std::array<uint8_t, kAesBlockSize> vector;
    base::FillWithSecureRandom(vector);
    AesSetIV(context_, vector);
    base::Append(output, vector);
    has_vector_ = true;
  }

  RijndaelContext context_;
  base::Bytes held_;  // less than a block
  bool has_vector_ = false;
};

// With a cipher that is its own inverse, or with none.
class SymmetricEncryption final : public pdf::Encryption {
 public:
  explicit SymmetricEncryption(std::unique_ptr<pdf::Decryption> inverse) : inverse_(std::move(inverse)) {}

  void EncryptChunk(base::ByteSpan source, base::Bytes& output) override {
    inverse_->DecryptChunk(source, output);
  }
  void EndEncrypt(base::Bytes& output) override { inverse_->EndDecrypt(output); }

 private:
  const std::unique_ptr<pdf::Decryption> inverse_;
};

}  // namespace

bool CJXQPDF_StandardCryptoHandler::Initialize(const pdf::CipherAndKey& cipher_and_key) {
  const auto [cipher, key] = cipher_and_key;
  if (cipher != Cipher::None && (key.size() < FileKey::kLeastSize || key.size() > FileKey::kGreatestSize))
    return false;
  cipher_ = cipher;
  key_ = FileKey(key, key.size());
  return true;
}

std::unique_ptr<pdf::Decryption> CJXQPDF_StandardCryptoHandler::BeginDecrypt(uint32_t object_number,
                                                                             uint32_t generation) const {
  if (cipher_ == Cipher::Aes) return std::make_unique<AesDecryption>(ObjectKey(object_number, generation));
  if (cipher_ == Cipher::Rc4) return std::make_unique<Rc4Decryption>(ObjectKey(object_number, generation));
  return std::make_unique<NoDecryption>();
}

std::unique_ptr<pdf::Encryption> CJXQPDF_StandardCryptoHandler::BeginEncrypt(uint32_t object_number,
                                                                             uint32_t generation) const {
  if (cipher_ == Cipher::Aes) return std::make_unique<AesEncryption>(ObjectKey(object_number, generation));
  return std::make_unique<SymmetricEncryption>(BeginDecrypt(object_number, generation));
}

size_t CJXQPDF_StandardCryptoHandler::GetDecryptedSize(size_t source_size) const {
  return cipher_ == Cipher::Aes ? source_size - std::min(source_size, kAesBlockSize) : source_size;
}

size_t CJXQPDF_StandardCryptoHandler::GetEncryptedSize(size_t source_size) const {
  return cipher_ == Cipher::Aes ? source_size + 2 * kAesBlockSize : source_size;
}

// ISO 32000-1, Algorithm 1.
FileKey CJXQPDF_StandardCryptoHandler::ObjectKey(uint32_t object_number, uint32_t generation) const {
  const bool is_aes = cipher_ == Cipher::Aes;
  if (is_aes && key_.Size() == FileKey::kGreatestSize) return key_;

  const uint8_t identity[] = {static_cast<uint8_t>(object_number), static_cast<uint8_t>(object_number >> 8),
                              static_cast<uint8_t>(object_number >> 16), static_cast<uint8_t>(generation),
                              static_cast<uint8_t>(generation >> 8)};
  const Md5Context::Value digest =
      Md5Context().Update(key_.Bytes()).Update(identity).Update(base::AsBytes(is_aes ? "sAlT" : "")).Finish();
  return FileKey(digest, is_aes ? digest.size() : std::min(key_.Size() + sizeof identity, digest.size()));
}
