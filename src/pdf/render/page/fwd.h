/*
 * Names the page rendering types for headers that need no more than pointers or references to
 * them.
 */
#pragma once

class CJXQPDF_DocRenderData;
class CJXQPDF_ImageRenderer;
class CJXQPDF_IncrementalRender;
class CJXQPDF_OCContext;
class CJXQPDF_RenderContext;
class CJXQPDF_RenderStatus;
class CJXQPDF_Type3GlyphCache;
class IJXQPDF_OCContext;
struct CJXQPDF_RenderLayer;
struct CJXQPDF_RenderOptions;
struct CJXQPDF_TransferTables;

namespace pdf {
class LayerCanvas;
struct RenderRun;
}  // namespace pdf
