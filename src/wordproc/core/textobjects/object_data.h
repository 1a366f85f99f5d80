// What an RTF reader collects of a picture, an OLE object or a drawing, and hands to the embedded object.
#pragma once

#include <cstdint>
#include <string>

namespace vexa {

enum TQXRTFPictType : uint8_t {
  qxreadPictUndefined,
  qxreadQuorile,  // the binary save form of an object
  qxreadPictBMPFile,
  qxreadPictEMF,
  qxreadPictPNG,
  qxreadPictJPEG,
  qxreadPictMAC,
  qxreadPictWMetafile,
  qxreadPictPMMetafile,
  qxreadPictDBitmap,
  qxreadPictWBitmap,
  qxreadShape,
};

struct TQXReadPictData {
  void Clear();  // the data keeps its capacity for the next picture

  bool pReading = false;
  bool HasBinData = false;
  std::string pData;
  std::string qxextradata;  // hexadecimal text
  std::u16string name;      // of data that lies outside the document
  TQXRTFPictType pType = qxreadPictUndefined;
  int bPixels = 1, planes = 1, WWidthBytes = 0;  // of a bitmap
  int mMetafile = 0, pMetafile = 1;              // mapping mode and kind of a metafile
  int w = 0, h = 0;                              // pixels, or the units of the metafile
  bool HasWH = false;
  int pGoalWidth = 0, pGoalHeight = 0;                 // twips
  int pScaleWidth = 0, pScaleHeight = 0;               // percent
  int pCropL = 0, pCropT = 0, pCropR = 0, pCropB = 0;  // twips
  int fRotation = 0;
  int pUnits = 0, pTag = 0;
  std::u16string pUID;
  bool MetaHasBMP = false, pHasProps = false, qxDrawAsBitmap = false;
  // For the text object that will show the picture.
  int qxFloatMode = 0, qxFloatX = 0, qxFloatY = 0, qxWrapMode = 0, qxModeMode = 0, qxFrameMode = 0;
};

struct TQXReadOleData {
  void Clear() { *this = {}; }

  std::u16string objclassname, objname, objtime;
  int objw = 0, objh = 0;
  std::string objdata;
};

// A drawing object of the older kind: place and size in twips, colours by their three parts.
struct TQXRTFDoProp {
  int dpx = 0, dpy = 0, dpxsize = 0, dpysize = 0;
  int dpfillfgcr = 0, dpfillfgcg = 0, dpfillfgcb = 0;
  int dpfillbgcr = 0, dpfillbgcg = 0, dpfillbgcb = 0;
  int dpfillpat = 0;
  int dplinew = 0, dplinecor = 0, dplinecog = 0, dplinecob = 0;
};

}  // namespace vexa
