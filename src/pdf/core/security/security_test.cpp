/*
 * Checks the security handlers and object ciphers against what qpdf and openssl produce, and
 * against data encrypted here. Password tests open whole files through the parser or hand a
 * dictionary straight to the handler. Cipher tests send text through one handler and back, and
 * certificate tests work out the expected file key apart from the handler. Both tools have to be
 * where RunCommand finds them.
 */
#include <gmock/gmock.h>

#include "base/file_stream.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/core/security/object_cipher.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using base::AsBytes;
using base::AsText;
using pdf::ParseStatus;
using namespace std::string_literals;

constexpr std::string_view kContent = "0 0 m 100 100 l S % longer than one block of AES";

TEST(PasswordSecurity, OpensWhatQpdfEncrypts) {
  test::PdfBuilder pdf;
  pdf.AddPage(kContent, "/Note(a secret)");
  const test::ScratchFolder folder;
  test::WriteFile(folder.Path("plain.pdf"), pdf.Build());

  const std::string long_user = std::string(31, 'u') + "z";  // ends like the padding
  struct Attempt {
    std::string user, given;
    bool opens, as_owner;
  };
  // Rows with the same user password must stand together, since the file is locked again only when
  // that password changes from one row to the next.
  const Attempt attempts[] = {{"gëheim", "gëheim", true, false},   {"gëheim", "geheim", false, false},
                              {long_user, long_user, true, false}, {long_user, "owner", true, true},
                              {long_user, "", false, false},       {"", "", true, false},
                              {"", "wrong", false, false},         {"", "owner", true, true}};
  for (const char* kind :
       {"40", "128 --use-aes=n", "128 --use-aes=n --force-V4", "128 --use-aes=y",
        "128 --use-aes=y --cleartext-metadata", "256 --force-R5", "256", "256 --cleartext-metadata"}) {
    // Starts empty for each kind, which differs from any password, so the first attempt locks the
    // file anew. Eight attempts take three runs of qpdf.
    std::optional<std::string> locked_for;
    for (const Attempt& attempt : attempts) {
      SCOPED_TRACE(kind + ", user '"s + attempt.user + "', given '" + attempt.given + "'");
      if (locked_for != attempt.user) {
        locked_for = attempt.user;
        test::RunCommand("qpdf --allow-weak-crypto --encrypt '" + attempt.user + "' owner " + kind + " -- " +
                         folder.Path("plain.pdf") + " " + folder.Path("locked.pdf"));
      }
      CJXQPDF_Parser parser;
      parser.SetPassword(attempt.given);
      ASSERT_EQ(parser.StartParse(CreateFileReadFromPath(folder.Path("locked.pdf"))),
                attempt.opens ? ParseStatus::Success : ParseStatus::WrongPassword);
      if (!attempt.opens) continue;
      EXPECT_EQ(parser.IsOwner(), attempt.as_owner);
      const CJXQPDF_Dictionary* page = parser.GetDocument()->GetPage(0);
      EXPECT_EQ(page->GetConstStringFor("Note"), "a secret");
      EXPECT_EQ(CJXQPDF_StreamReader(page->GetStreamFor("Contents")).GetText(), kContent);
    }
  }
}

TEST(PasswordSecurity, RefusesSenselessSettings) {
  // Lengths are in bits: 264 would be a key of 33 bytes. The last two cases differ only in "CF",
  // which has to be there even if it is empty. Identity filters encrypt nothing, so the last one
  // opens without a password and without "O" and "U".
  const std::pair<const char*, bool> cases[] = {
      {"/V 2/R 3/Length 0/U(0123456789abcdef)", false},
      {"/V 2/R 3/Length 264", false},
      {"/V 5/R 6/O(short)/U(short)/StmF/F/StrF/F/CF<</F<</CFM/AESV3>>>>", false},
      {"/V 4/R 4/StmF/Identity/StrF/Identity", false},
      {"/V 4/R 4/StmF/Identity/StrF/Identity/CF<<>>", true},
  };
  for (const auto& [entries, opens] : cases) {
    pdf::Credentials credentials;
    EXPECT_EQ(CreateStandardSecurityHandler()->Initialize(credentials,
                                                          *test::ParseDictionary("<<"s + entries + ">>"), ""),
              opens)
        << entries;
  }
}

TEST(ObjectCipher, WorksInPiecesOfAnySize) {
  for (const pdf::Cipher cipher : {pdf::Cipher::Rc4, pdf::Cipher::Aes}) {
    CJXQPDF_StandardCryptoHandler handler;
    ASSERT_TRUE(handler.Initialize({cipher, AsBytes("0123456789abcdef")}));
    // Nothing, one byte less than an AES block, a whole block, and one byte less than three. With
    // size 0 no chunk is passed at all, just the end.
    for (const size_t size : {0, 15, 16, 47}) {
      for (const size_t piece : {1, 15, 16, 17, 100}) {
        base::Bytes encrypted, output;
        const auto encryption = handler.BeginEncrypt(7, 1);
        for (size_t at = 0; at < size; at += piece) {
          // kContent goes on behind `size`, so the last piece is cut here: of 47 bytes in pieces
          // of 16, the third has 15.
          encryption->EncryptChunk(AsBytes(kContent.substr(at, std::min(piece, size - at))), encrypted);
        }
        encryption->EndEncrypt(encrypted);
        const auto decryption = handler.BeginDecrypt(7, 1);
        for (size_t at = 0; at < encrypted.size(); at += piece) {
          decryption->DecryptChunk(AsBytes(AsText(encrypted).substr(at, piece)), output);
        }
        decryption->EndDecrypt(output);
        EXPECT_EQ(AsText(output), kContent.substr(0, size));
      }
    }
  }
}

TEST(ObjectCipher, AesDropsIncompleteBlocksAndNeverRepeatsItself) {
  CJXQPDF_StandardCryptoHandler handler;
  ASSERT_TRUE(handler.Initialize({pdf::Cipher::Aes, AsBytes(kContent).first(32)}));
  const base::Bytes encrypted = handler.EncryptObject(1, 0, AsBytes(kContent));
  EXPECT_NE(encrypted, handler.EncryptObject(1, 0, AsBytes(kContent)));
  // Bytes kept, and characters that come out. The first 16 bytes are the initialization vector, so
  // 31 bytes hold no whole block of text. Of 40, one block remains and 8 bytes are dropped; that
  // block ends in a blank, which cannot be padding.
  const std::pair<size_t, size_t> sizes[] = {{0, 0}, {16, 0}, {31, 0}, {40, 16}};
  for (const auto& [kept, decrypted] : sizes) {
    EXPECT_EQ(AsText(handler.DecryptObject(1, 0, std::span(encrypted).first(kept))),
              kContent.substr(0, decrypted));
  }
}

// What some writers make. The first text ends as if it had padding.
TEST(ObjectCipher, AesKeepsTextWithoutPadding) {
  CJXQPDF_StandardCryptoHandler handler;
  ASSERT_TRUE(handler.Initialize({pdf::Cipher::Aes, AsBytes(kContent).first(32)}));
  // Each has 16 characters. Real padding of length 2 would be two bytes of 2, but an "s" stands
  // before the one here; a zero is no padding length either.
  for (const std::string& text : {"sixteen letters\x02"s, "sixteen letters!"s, "sixteen letters\0"s}) {
    base::Bytes encrypted = handler.EncryptObject(1, 0, AsBytes(text));
    encrypted.resize(32);  // without the block of padding
    EXPECT_EQ(AsText(handler.DecryptObject(1, 0, encrypted)), text);
  }
}

// Three people, each with a certificate and with PKCS#12 files of the new and the old kind.
class CertificateSecurity : public testing::Test {
 protected:
  void SetUp() override {
    // All three certificates share one private key, so a test that refuses c.p12 shows that the
    // certificate counts and not just the key. Without `exit 1` a failure for a or b would go
    // unnoticed, as a loop's status is that of its last round.
    ASSERT_EQ(
        Run("openssl genrsa -out key 1024 && for n in a b c; do"
            " openssl req -x509 -key key -subj /CN=$n -out $n.pem &&"
            " openssl pkcs12 -export -inkey key -in $n.pem -passout pass:$n -out $n.p12 || exit 1; done &&"
            " openssl pkcs12 -export -legacy -inkey key -in b.pem -passout pass:b -out old.p12")
            .status,
        0);
  }

  test::CommandResult Run(const std::string& command) {
    return test::RunCommand("cd " + folder_.Path("") + " && " + command);
  }

  static std::unique_ptr<CJXQPDF_Dictionary> Settings(const std::string& filter_entries) {
    return test::ParseDictionary("<</V 4/StmF/DefaultCryptFilter/CF<</DefaultCryptFilter<<" + filter_entries +
                                 ">>>>>>");
  }

  test::ScratchFolder folder_;
};

TEST_F(CertificateSecurity, OpensOnlyForRecipients) {
  const std::string seed = "twenty bytes of seed";
  // An envelope holds 20 bytes of seed and then the permissions, high byte first: 00 00 0F 04 is
  // 0xF04.
  test::WriteFile(folder_.Path("content"), seed + "\x00\x00\x0F\x04"s);
  const auto encrypt = Settings("/CFM/AESV3/EncryptMetadata false/Recipients[]");
  std::string hashed = seed;
  for (const char* recipient : {"-aes256 a.pem", "-des3 b.pem"}) {
    const std::string envelope =
        Run("openssl smime -encrypt -binary -outform DER -in content "s + recipient).output;
    encrypt->GetDictFor("CF")
        ->GetDictFor("DefaultCryptFilter")
        ->GetArrayFor("Recipients")
        ->Add(NewPdfString(envelope));
    hashed += envelope;
  }
  // The key is the SHA-256 of the seed, the envelopes in the order of the array, and four bytes of
  // FF because the metadata is not encrypted.
  test::WriteFile(folder_.Path("hashed"), hashed + "\xFF\xFF\xFF\xFF");
  const std::string key = Run("openssl sha256 -binary hashed").output;

  const std::tuple<const char*, const char*, bool> cases[] = {
      {"a.p12", "a", true},  {"b.p12", "b", true},      {"old.p12", "b", true},
      {"c.p12", "c", false}, {"a.p12", "wrong", false}, {"", "", false}};
  for (const auto& [file, password, opens] : cases) {
    SCOPED_TRACE(file);
    pdf::Credentials credentials;
    credentials.password = seed;  // must open nothing
    if (*file) credentials.certificate = {folder_.Path(file), password};
    const auto handler = CreatePubKeySecurityHandler();
    ASSERT_EQ(handler->Initialize(credentials, *encrypt, ""), opens);
    if (!opens) continue;
    EXPECT_EQ(AsText(handler->GetCipherAndKey().key), key);
    EXPECT_EQ(handler->GetPermissionBits(), 0xF04u);
  }
}

TEST_F(CertificateSecurity, NewEnvelopeOpensForItsMakerAndItsRecipients) {
  const auto encrypt = Settings("/CFM/AESV2");
  const auto key_for = [&](pdf::Credentials& credentials) {
    const auto handler = CreatePubKeySecurityHandler();
    // The key is copied, since the span points into a handler that goes when the lambda returns.
    return handler->Initialize(credentials, *encrypt, "") ? base::ToBytes(handler->GetCipherAndKey().key)
                                                          : base::Bytes();
  };
  pdf::Credentials maker, reader;
  EXPECT_THAT(key_for(maker), testing::IsEmpty()) << "nobody to encrypt for";

  maker.recipients = {{folder_.Path("a.pem"), ""}, {folder_.Path("old.p12"), "b"}};
  maker.certificate_permissions = 0x12345678;
  const base::Bytes key = key_for(maker);
  ASSERT_EQ(key.size(), 16u);
  // The maker has no certificate to open the envelope with; the seed kept in its credentials gives
  // the key again.
  EXPECT_EQ(key_for(maker), key);
  reader.certificate = {folder_.Path("b.p12"), "b"};
  // This works only after the maker's turn, which has put the envelope into `encrypt`. It was made
  // for the certificate in old.p12, which b.p12 holds too.
  EXPECT_EQ(key_for(reader), key);
  EXPECT_EQ(reader.certificate_permissions, 0x12345678u);
}

}  // namespace
