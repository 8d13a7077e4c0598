/*
 * Describes the predefined CMaps by name: which character collection their CIDs belong to, what
 * their codes are and which bytes open a two-byte code. The data are constants, one row for each
 * pair of writing directions. The mappings themselves are not here.
 */
#pragma once

#include <cstdint>
#include <string_view>

#include "pdf/font/cmaps/cid_charset.h"

// What the character codes of a CMap are.
enum class CMapCoding : uint8_t {
  // The value of a CMap that nothing has described. The registry does not keep such a CMap, so a
  // row with this coding would be loaded anew at each request.
  kUnknown = 0,
  kGB = 1,
  kBig5 = 2,
  // Covers mixed lengths, as in "90ms-RKSJ", as well as the pure two-byte "H" and "V", so the
  // coding alone does not tell how long a code is.
  kJIS = 3,
  kKorean = 4,
  kUCS2 = 5,
  kIdentity = 6,  // the CID
  kUTF16 = 7,
};

namespace pdf {

// A pair of CMaps that a font may name, without their "-H" or "-V".
struct PredefinedCMap {
  // Both ends belong to the range: "EUC" has one of 0x8E to 0x8E, which is the single byte 0x8E. A
  // row with one range leaves the second at 0 and 0.
  struct ByteRange {
    uint8_t first = 0, last = 0;
  };

  // "H" and "V" have no hyphen to cut at, so they stand here as whole names in rows of their own.
  std::string_view name;
  CIDCharset charset;
  CMapCoding coding;
  ByteRange lead_bytes[2] = {};  // that start a code of two bytes; none: all codes have two
};

// Rows are filled by position, so the order of the fields must stay. In "EUC" the bytes 41 A4 A2
// are two codes, 0x41 and 0xA4A2, as 0xA4 lies within 0xA1 to 0xFE; in "UniJIS-UCS2", which names
// no lead bytes, 00 41 is one.
inline constexpr PredefinedCMap kPredefinedCMaps[] = {
    {"GB-EUC", CIDCharset::kGB1, CMapCoding::kGB, {{0xA1, 0xFE}}},
    {"GBpc-EUC", CIDCharset::kGB1, CMapCoding::kGB, {{0xA1, 0xFC}}},
    {"GBK-EUC", CIDCharset::kGB1, CMapCoding::kGB, {{0x81, 0xFE}}},
    {"GBKp-EUC", CIDCharset::kGB1, CMapCoding::kGB, {{0x81, 0xFE}}},
    {"GBK2K-EUC", CIDCharset::kGB1, CMapCoding::kGB, {{0x81, 0xFE}}},
    {"GBK2K", CIDCharset::kGB1, CMapCoding::kGB, {{0x81, 0xFE}}},
    {"UniGB-UCS2", CIDCharset::kGB1, CMapCoding::kUCS2},
    {"UniGB-UTF16", CIDCharset::kGB1, CMapCoding::kUTF16},
    {"B5pc", CIDCharset::kCNS1, CMapCoding::kBig5, {{0xA1, 0xFC}}},
    {"HKscs-B5", CIDCharset::kCNS1, CMapCoding::kBig5, {{0x88, 0xFE}}},
    {"ETen-B5", CIDCharset::kCNS1, CMapCoding::kBig5, {{0xA1, 0xFE}}},
    {"ETenms-B5", CIDCharset::kCNS1, CMapCoding::kBig5, {{0xA1, 0xFE}}},
    {"UniCNS-UCS2", CIDCharset::kCNS1, CMapCoding::kUCS2},
    {"UniCNS-UTF16", CIDCharset::kCNS1, CMapCoding::kUTF16},
    {"83pv-RKSJ", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {"90ms-RKSJ", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {"90msp-RKSJ", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {"90pv-RKSJ", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {"Add-RKSJ", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {"EUC", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x8E, 0x8E}, {0xA1, 0xFE}}},
    {"H", CIDCharset::kJapan1, CMapCoding::kJIS},
    {"V", CIDCharset::kJapan1, CMapCoding::kJIS},
    {"Ext-RKSJ", CIDCharset::kJapan1, CMapCoding::kJIS, {{0x81, 0x9F}, {0xE0, 0xFC}}},
    {"UniJIS-UCS2", CIDCharset::kJapan1, CMapCoding::kUCS2},
    {"UniJIS-UCS2-HW", CIDCharset::kJapan1, CMapCoding::kUCS2},
    {"UniJIS-UTF16", CIDCharset::kJapan1, CMapCoding::kUTF16},
    {"KSC-EUC", CIDCharset::kKorea1, CMapCoding::kKorean, {{0xA1, 0xFE}}},
    {"KSCms-UHC", CIDCharset::kKorea1, CMapCoding::kKorean, {{0x81, 0xFE}}},
    {"KSCms-UHC-HW", CIDCharset::kKorea1, CMapCoding::kKorean, {{0x81, 0xFE}}},
    {"KSCpc-EUC", CIDCharset::kKorea1, CMapCoding::kKorean, {{0xA1, 0xFD}}},
    {"UniKS-UCS2", CIDCharset::kKorea1, CMapCoding::kUCS2},
    {"UniKS-UTF16", CIDCharset::kKorea1, CMapCoding::kUTF16},
    {"JXQPDF-UCS2", CIDCharset::kUnicode, CMapCoding::kUCS2},
};

}  // namespace pdf
