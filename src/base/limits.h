#pragma once

// Every bound on what a file may ask of the engine: depths, counts, sizes and budgets of work.
// Include it in sources only, so that a new bound does not rebuild the world.

#include <cstddef>
#include <cstdint>

namespace base::limits {

// ---- Work in general ----

// Budgets of work count in about nanoseconds. Content grows with its file, and so do the budgets; what a tiny
// file blows up gets no more than their fixed part.
inline constexpr int64_t kWorkPerFileByte = 2'000;
inline constexpr int64_t kObjectMemoryPerFileByte = 64;
// Each byte that fonts, colour tables and functions keep in memory costs this: a few bytes of a file can make
// a million.
inline constexpr int64_t kWorkPerKeptByte = 30;

// ---- Text and XML ----

inline constexpr int kMaxFormatWidth = 0x20000;  // of a printf conversion; also its precision
inline constexpr int kMaxXmlDepth = 256;
inline constexpr size_t kMaxXmlReferenceLength = 32;  // beyond that, "&" is an ordinary character
inline constexpr int64_t kMaxMemoryStreamSize = int64_t{1} << 32;

// ---- Objects and file structure ----

inline constexpr int kMaxObjectNesting = 64;
inline constexpr int kMaxReferenceChain = 32;  // references that name references
inline constexpr size_t kMaxNestedLoads = 32;  // objects needed to load an object
inline constexpr int kMaxCloneDepth = 512;     // nesting when references are followed
inline constexpr size_t kMaxWordBytes = 256;
inline constexpr size_t kMaxSyntaxWindowBytes = 64 << 20;  // and so the longest string
inline constexpr uint32_t kMaxObjectNumber = 8'388'607;    // unless the file could hold more objects
inline constexpr size_t kObjectStreamCacheBytes = 128 << 20;
inline constexpr int64_t kObjectTextBytes = 16 << 20;  // parsed per document, and for each byte of its file:
inline constexpr int64_t kObjectTextPerFileByte = 32;
inline constexpr int kMaxPageCount = 1'048'574;
inline constexpr int kMaxPageCountDepth = 128;
inline constexpr int kMaxPageSearchDepth = 1024;
inline constexpr int64_t kPageTreeSteps = 1 << 23;
inline constexpr int kMaxNameTreeDepth = 32;
inline constexpr int kMaxNumberTreeDepth = 64;
inline constexpr int kMaxFieldChainDepth = 64;

// ---- Filters, codecs and encryption ----

inline constexpr size_t kMaxDecodedStreamBytes = size_t{256}
                                                 << 20;  // images are read by rows and may be larger
inline constexpr size_t kMaxDenseBytes = 16 << 20;  // of a font, table or function, and for each byte stored:
inline constexpr size_t kDenseBytesPerStoredByte = 24;
inline constexpr size_t kMaxRunLengthBytes = 0x13FFFFF;
inline constexpr size_t kMaxFiltersPerStream = 32;
inline constexpr uint64_t kMaxCodecRowBytes = 16 << 20;
inline constexpr int kMaxFaxSide = 65535;
inline constexpr size_t kMaxJpegWorkingBytes = size_t{512} << 20;  // progressive files are kept whole
inline constexpr int kMaxJpegScans = 200;
inline constexpr uint64_t kMaxJpxSamples = 300'000'000;  // and for each byte of data:
inline constexpr uint64_t kJpxSamplesPerByte = 100;
inline constexpr uint64_t kJpxSamplesAtOnce = 50'000'000;  // each takes four bytes and more at work
inline constexpr uint64_t kMaxJpxTileComponents = 50'000;
inline constexpr uint32_t kMaxJbig2Side = 1 << 20;
inline constexpr uint32_t kMaxJbig2Symbols = 1 << 20;
inline constexpr uint64_t kMaxJbig2Bytes = 256 << 20;  // of all bitmaps that one image makes
// Work is counted in decoded pixels: an allowance for every image, and more for each pixel of it.
inline constexpr uint64_t kJbig2BaseWork = 60'000'000;
inline constexpr uint64_t kJbig2WorkPerPixel = 4;

// ---- Content streams and page objects ----

inline constexpr int kMaxInheritanceSteps = 999;  // from a page up the page tree
inline constexpr size_t kMaxOpenForms = 30;       // forms inside forms
inline constexpr int kMaxOperandNesting = 64;
inline constexpr size_t kMaxOperandArrayElements = 1 << 20;  // of all arrays before one operator
inline constexpr size_t kMaxSavedStates = 1 << 16;           // careless producers leave thousands of "q" open
inline constexpr size_t kMaxOpenMarks = 256;
inline constexpr size_t kMaxClipTexts = 1024;  // the end of a group counts as one
inline constexpr int kMaxUndecodableInlineImages = 32;
inline constexpr size_t kMaxGatheredImageSize = size_t{256} << 20;
// These are for a page with all its forms: bytes of content, counted each time they are read; and bytes of
// memory that its objects take, roughly. That is more than a million objects.
inline constexpr int64_t kContentBytesPerPage = int64_t{256} << 20;
inline constexpr int64_t kObjectMemoryPerPage = int64_t{512} << 20;
inline constexpr int64_t kContentWork = 1'000'000'000;  // computing the colours that operators set
// The same for all appearances, glyphs, pattern cells and soft masks that a document has in memory at a time.
inline constexpr int64_t kResourceContentBytes = int64_t{64} << 20;
inline constexpr int64_t kResourceObjectMemory = int64_t{256} << 20;
inline constexpr size_t kRepeatedContentsWeight = 15;  // extra, for a stream that "Contents" names again

// ---- Functions, colour and images ----

inline constexpr int kMaxFunctionDepth = 64;     // stitching chains, and blocks of a calculator program
inline constexpr int kMaxFunctionValues = 256;   // inputs, and outputs
inline constexpr int kMaxSubFunctions = 16'384;  // in all, under one function
inline constexpr int64_t kMaxFunctionBytes = 64 << 20;  // samples and programs in all, under one function
inline constexpr size_t kMaxCalculatorWords = 1 << 16;
inline constexpr size_t kMaxColorSpaceDepth = 16;
inline constexpr int kMaxImageSide = 0x1FFFF;
inline constexpr int64_t kMaxImagePixels = int64_t{1} << 30;
inline constexpr uint64_t kMaxKeptImageBytes = 210'000'000;  // larger images are decoded anew for each use
inline constexpr size_t kMaxPageImageCacheBytes = 256 << 20;
inline constexpr int64_t kMaxPictureFileBytes = int64_t{1} << 29;

// ---- Fonts and CMaps ----
constexpr int kMaxUseCMapDepth = 8;
constexpr size_t kMaxCodeSpaceRanges = 256;
constexpr int64_t kMaxCMapWrites = 1 << 24;      // codes that one embedded CMap may assign, repeats included
constexpr int64_t kMaxToUnicodeUnits = 1 << 21;  // UTF-16 units in one ToUnicode map
constexpr size_t kMaxFallbackFaces = 100;        // per CID font
constexpr size_t kMaxCidMetricRanges = 1 << 18;
constexpr int kMaxType3Nesting = 4;           // glyph streams being parsed within each other
constexpr int64_t kMaxGsubRecords = 1 << 18;  // read in search of the vertical features
constexpr size_t kMaxVerticalSubtables = 64;

// ---- Bitmaps and paths ----

inline constexpr size_t kMaxBitmapBytes = size_t{1} << 30;
// Pixels along one side of the part of a scaled picture that is produced.
inline constexpr int kMaxScaledLength = 1 << 20;
// Device pixels; points beyond are drawn in to here.
inline constexpr float kMaxPathCoordinate = 4e6f;
inline constexpr size_t kMaxPathVertices = size_t{1} << 23;  // what goes beyond is not drawn
// So many are made at a time: a path with more is drawn in bands.
inline constexpr size_t kMaxPathDashes = size_t{1} << 21;
inline constexpr size_t kMaxPathCells = size_t{1} << 23;

// ---- Page rendering ----

inline constexpr int kMaxRenderLevel = 64;  // forms, groups, masks, glyphs and pattern cells in each other
inline constexpr size_t kMaxType3FontsInUse = 8;  // glyphs drawn within each other
inline constexpr int kMaxVisibilityExpressionDepth = 32;

// This is for one rendering at 72 dpi; a finer one gets more, unless its device is small. The work is for
// nested content, groups and patterns; the layers' own objects get as much again.
inline constexpr int64_t kRenderWork = 2'000'000'000;
inline constexpr int64_t kPixelsOfUsualPage = 500'000;
inline constexpr int64_t kRenderWorkPerPixel = 200;  // of the device, for large sheets at 72 dpi
inline constexpr int64_t kMaxRenderWorkForPixels = 4'000'000'000;
// Buffers for groups, masks and patterns take this much at a time, or several of the device's size.
inline constexpr int64_t kRenderBufferBytes = 256 << 20;
inline constexpr int64_t kMaxDeviceSizedBuffers = 6;

inline constexpr int kMaxOverlappingCells = 32;  // of a tiling pattern, along one axis
inline constexpr int kMaxLatticeRow = 1 << 20;   // vertices
inline constexpr int kMaxGlyphImageSide = 2048;
inline constexpr size_t kMaxGlyphCacheBytes = 4 << 20;  // for each face or Type 3 font

// ---- Annotations and page text ----

inline constexpr int kMaxBorderWaves = 50'000;  // of one annotation; lines that need more are drawn straight
inline constexpr size_t kMadeAppearanceBytes = 16 << 20;  // for those annotations of a page that have none

// Texts, lines and paths that a merge of page text looks at in search of neighbours: thirty times what the
// most crowded real pages need.
inline constexpr int64_t kBoxLooks = 30'000'000;

// ---- Layout recognition ----

inline constexpr int64_t kLayoutWorkPerPage = 200'000'000;  // about that many visits of an element
inline constexpr int64_t kTrialJoinsPerPage = 15'000'000;   // pieces of bands that are joined for a trial
// Pieces of lines that are read as one text for a trial.
inline constexpr int64_t kGroupedItemsPerPage = 100'000'000;
inline constexpr size_t kMaxGridRows = 64;  // more than a page holds; each is cut off by itself
inline constexpr int kMaxStructureDepth = 256;
inline constexpr int kMaxTableRows = 65'536;  // also lines of one text block
// A key-colour picture has cells as large as the type: this is an A4 page in cells of 0.18 units.
inline constexpr int64_t kMaxKeyBitmapPixels = 1 << 24;
inline constexpr int64_t kMaxPixelsOfCutLayers = 1 << 26;  // of all layers that one picture is cut into
inline constexpr int64_t kKeyPixelsPerWorkUnit = 32;
inline constexpr int kMaxElementPictureSide = 33'264;
inline constexpr int64_t kMaxElementPicturePixels = 1 << 24;
inline constexpr size_t kMaxKeptPictureBytes = size_t{32} << 20;  // of all elements of a page
inline constexpr int kMaxRepeatedVisits = 10'000;                 // of one element in one pass over the tree
inline constexpr size_t kMaxDigestedBytes = size_t{256} << 20;

// ---- XFA forms ----

inline constexpr size_t kMaxXfaNodes = 10'000'000;  // of one form, removed ones included
inline constexpr int kMaxXfaDepth = 512;
inline constexpr int kMaxXfaInstances = 100'000;  // that one request may add

// ---- Orientation ----

// This is for one page of a scan. Pages that use it up are followed by others like them, so each halves it
// for the rest. When a small file has taken a minute, a page that is left gets no more than usual pages need.
inline constexpr int64_t kPageScanWork = 5'000'000'000;
inline constexpr int kMaxPageScanHalvings = 10;
inline constexpr int64_t kUnhurriedScanTime = 60'000'000'000;
inline constexpr int kHurriedPageScanHalvings = 5;

inline constexpr int kMaxNetworkBlobs = 4096;
inline constexpr int64_t kMaxNetworkBlobValues = 1 << 24;
inline constexpr int kMaxNetworkKernelSize = 15;

}  // namespace base::limits
