// The classes of the PDF engine that point at each other.
#pragma once

namespace vexa {

class TQXGenericDevice;
class TQXGenericPSDevice;
class TQXPDFFile;
class PDFFileWithFonts;
class TQXPDFDevice;
class TQXPDFDeviceWorkBuffer;
class TQXDCStack;
class TQXGenericDeviceObjects;
struct TQXDCStackVar;
struct TQXWriterStackVar;
struct InputWords;

class TQXCustomPDFType;
class TQXPDFString;
class TQXPDFNumArray;
class TQXPDFName;
class TQXPDFStream;
class TQXPDFCatalog;
class TQXPDFPages;
class TQXPDFPage;
class TQXPDFLink;
class TQXPDFNames;
class TQXPDFNamedDest;
class TQXPDFOutline;
class TQXPDFOutlineNode;
class TQXPDFInfo;
class TQXDeviceInfoBlock;
class TQXXMPString;
class TQXPDFStructTreeRoot;
class TQXPDFStructElement;
class TVEXALayoutElement;
class TVEXAEmbeddedFile;
class TVEXAEmbeddedFiles;
class TVEXAFileSpec;
class TVEXAEncryptInfo;
class TQXPDFDocMDP;
class TQXPDFCertificate;
class TQXPDFColorSpaceStream;
class TQXPDFOutputIntents;
class TQXPDFPatternStream;

class TQXPDFResource;
class TQXPDFFont;
class TQXFontDescriptor;
class TQXPDFFontStream;
class TQX_TTF_CMAP;
class TQXPDFWArray;
class TQXCIDToGID;
class TQXCMapString;
class TVEXA_Type3;

}  // namespace vexa
