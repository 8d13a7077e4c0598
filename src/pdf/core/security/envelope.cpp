#include "pdf/core/security/envelope.h"

#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/pkcs12.h>
#include <openssl/provider.h>

#include "base/openssl.h"

namespace pdf {
namespace {

using base::Own;

template <class T, class Result = void>
using Owner = std::unique_ptr<T, Result (*)(T*)>;
using Bio = Owner<BIO, int>;

// For its lifetime this thread uses our own algorithms, among them the RC2 of old PKCS#12 files.
class AlgorithmScope {
 public:
  AlgorithmScope() {
    [[maybe_unused]] static const OSSL_PROVIDER* const legacy =
        OSSL_PROVIDER_load(base::OpenSslContext(), "legacy");
    previous_ = OSSL_LIB_CTX_set0_default(base::OpenSslContext());
  }
  AlgorithmScope(const AlgorithmScope&) = delete;
  AlgorithmScope& operator=(const AlgorithmScope&) = delete;
  ~AlgorithmScope() {
    ERR_clear_error();
    OSSL_LIB_CTX_set0_default(previous_);
  }

 private:
  OSSL_LIB_CTX* previous_;
};

Bio OwnBio(BIO* bio) { return Own(bio, BIO_free); }
Bio OpenFile(const std::string& path) { return OwnBio(BIO_new_file(path.c_str(), "rb")); }
Bio ReadFrom(std::string_view bytes) { return OwnBio(BIO_new_mem_buf(bytes.data(), bytes.size())); }
Bio NewBuffer() { return OwnBio(BIO_new(BIO_s_secmem())); }

std::string_view ContentOf(const Bio& buffer) {
  char* data = nullptr;
  const long size = BIO_get_mem_data(buffer.get(), &data);
  return {data, static_cast<size_t>(size)};
}

Owner<X509> OwnCertificate(X509* certificate) { return Own(certificate, X509_free); }

struct Identity {
  Owner<X509> certificate;
  Owner<EVP_PKEY> key;
};

// What cannot be read is null.
Identity ReadPkcs12(const CertificateFile& file) {
  X509* certificate = nullptr;
  EVP_PKEY* key = nullptr;
  if (const Bio input = OpenFile(file.path)) {
    const auto store = Own(d2i_PKCS12_bio(input.get(), nullptr), PKCS12_free);
    if (store) PKCS12_parse(store.get(), file.password.c_str(), &key, &certificate, nullptr);
  }
  return {OwnCertificate(certificate), Own(key, EVP_PKEY_free)};
}

Owner<X509> ReadCertificate(const CertificateFile& file) {
  if (const Bio der = OpenFile(file.path)) {
    if (X509* certificate = d2i_X509_bio(der.get(), nullptr)) return OwnCertificate(certificate);
  }
  if (const Bio pem = OpenFile(file.path)) {
    pem_password_cb* const never_ask = [](char*, int, int, void*) { return -1; };
    X509* certificate = PEM_read_bio_X509(pem.get(), nullptr, never_ask, nullptr);
    if (certificate) return OwnCertificate(certificate);
  }
  return ReadPkcs12(file).certificate;
}

}  // namespace

std::optional<std::string> OpenFirstEnvelope(std::span<const std::string> envelopes,
                                             const CertificateFile& file,
                                             bool (*is_wanted)(std::string_view)) {
  const AlgorithmScope scope;
  const Identity identity = ReadPkcs12(file);
  if (!identity.certificate || !identity.key) return std::nullopt;

  for (const std::string& bytes : envelopes) {
    const Bio input = ReadFrom(bytes), output = NewBuffer();
    if (!input || !output) continue;
    const auto envelope = Own(d2i_PKCS7_bio(input.get(), nullptr), PKCS7_free);
    if (envelope &&
        PKCS7_decrypt(envelope.get(), identity.key.get(), identity.certificate.get(), output.get(),
                      PKCS7_BINARY) == 1 &&
        is_wanted(ContentOf(output))) {
      return std::string(ContentOf(output));
    }
  }
  return std::nullopt;
}

std::optional<std::string> SealEnvelope(std::string_view content,
                                        std::span<const CertificateFile> recipients) {
  const AlgorithmScope scope;
  std::vector<Owner<X509>> certificates;
  const auto stack = Own(
      sk_X509_new_null(), +[](STACK_OF(X509) * list) { sk_X509_free(list); });
  for (const CertificateFile& recipient : recipients) {
    X509* const certificate = certificates.emplace_back(ReadCertificate(recipient)).get();
    if (!stack || !certificate || sk_X509_push(stack.get(), certificate) <= 0) return std::nullopt;
  }

  const Bio input = ReadFrom(content), output = NewBuffer();
  if (!input || !output) return std::nullopt;
  const auto envelope =
      Own(PKCS7_encrypt(stack.get(), input.get(), EVP_aes_256_cbc(), PKCS7_BINARY), PKCS7_free);
  if (!envelope || i2d_PKCS7_bio(output.get(), envelope.get()) != 1) return std::nullopt;
  return std::string(ContentOf(output));
}

}  // namespace pdf
