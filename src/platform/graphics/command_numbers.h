// The numbers of command records (command_records.h). Stored metafiles hold them, so none may change.
#pragma once

#include <cstdint>

namespace vexa {

// The kinds of picture data that RegisterImage and JpegPicture name.
enum ImageData : int32_t {
  kJpegRgb = 2,
  kFaxGroup4 = 3,
  kFaxGroup3OneDimension = 4,
  kFaxGroup3TwoDimensions = 5,
  kJpegCmyk = 6,
  kJpegGray = 7,
  kSamplesRgb = 8,
  kSamplesCmyk = 9,
  kSamplesGray = 10,
  kPictureFile = 11,  // PNG, GIF or BMP
};

}  // namespace vexa

namespace vexa::record {

// Below 2000 the rectangle is in logical units; from there on it is taken as it stands. Below 3000 the
// payload is a text, from there on bytes.
enum Command : int32_t {
  Link = 501,              // the target
  Destination = 502,       // its name
  Outline = 503,           // "destination=title", on the current level
  OutlineDown = 504,       // the same, one level down
  OutlineUp = 505,         // the same, one level up
  DrawForm = 506,          // the name of the form
  NamedDestination = 507,  // a destination that other files can find
  ImageCloneName = 512,
  HiddenText = 513,
  SaveState = 520,
  RestoreState = 521,
  ImageName = 522,  // for the next image
  // Second numbers of Link to OutlineUp, and of the three outline commands with titles in UTF-8.
  SecondLink = 551,
  SecondOutlineUp = 555,
  Utf8Outline = 556,
  Utf8OutlineDown = 557,
  Utf8OutlineUp = 558,
  NonAsianText = 603,
  ExactTextOn = 604,
  ExactTextOff = 605,
  FromWordProcessor = 606,
  OverrideCharset = 607,
  WordByWord = 608,
  PreselectCjk = 609,
  DetectExactText = 610,
  PlaceImage = 2001,     // the name of an image that RegisterImage or ImageName made
  LayoutElement = 2002,  // "name=role#attributes"; left is its number
  OutlinedText = 2003,   // a colour, or nothing to end it
  NextImageAlpha = 2004,
  NextImageIsMask = 2005,
  PlaceImageFile = 2006,
  RepeatedDrawing = 2007,  // its number: what follows is kept, or drawn again; a rectangle moves it
  EndRepeatedDrawing = 2008,
  UnmappedLink = 2501,   // also swallows the Link that follows it for older readers
  RegisterImage = 3001,  // left: its number, top: the kind of data, right and bottom: its size
  JpegPicture = 3005,    // a head with its kind and size, and its bytes
  AttachmentName = 3009,
  Attachment = 3010,
  UnicodeAttachment = 3011,
  EndChapter = 3012,
  StructureElement = 3013,
  BeginMark = 3014,
  EndMark = 3015,
  StartDocument = 3016,
  StartChapter = 3017,
  BeginInnerMark = 3018,
  EndInnerMark = 3019,
  MemoryRaster = 3020,
  PlacePng = 3021,
  PlaceJpeg = 3022,
  Type3FontsOn = 3023,
  Type3FontsOff = 3024,
};

// What the device with form fields executes after the commands above.
enum FieldCommand : int32_t {
  NumberedFormElement = 510,  // a field's dictionary, which gets a name of its own
  FormElement = 511,
  CheckBox = 515,
  StandardFieldFont = 516,
  FieldAlignment = 517,
  FieldSetting = 518,
  TextField = 519,
  // These three share their numbers with SaveState, RestoreState and ImageName: both are executed.
  DefineScript = 520,  // "name=script"
  SelectScript = 521,  // "event=name"
  ExactText = 522,     // left: on or off
  PageEntries = 524,   // more text for the page's dictionary
  FieldFont = 530,
  FieldCharset = 531,
  UnmappedTextField = 2519,
};

// The flags of the long form.
enum StructureFlag : uint32_t {
  NoProperties = 1,
  FlatChapter = 2,
  Artifact = 4,
  FindOrCreate = 8,
};

}  // namespace vexa::record
