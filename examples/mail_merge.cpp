// mail_merge [OUT.pdf]
//
// An RTF letter and a list of addresses become one PDF of letters. The letter is loaded once; for each
// address its fields are filled and its pages printed.
#include <cstdio>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "vexa/convert.h"
#include "vexa/host/events.h"
#include "vexa/host/field_contents.h"

namespace {

// A value looks as its <token> does.
constexpr std::string_view kLetter = R"({\rtf1\ansi\deff0{\fonttbl{\f0\fswiss Arial;}}
{\colortbl;\red24\green70\blue120;\red110\green110\blue110;}
\paperw11906\paperh16838\margl1418\margr1418\margt1134\margb1418
{\footer\pard\qc\brdrt\brdrs\brdrw10\brdrcf2\brsp80\fs16\cf2
Harbour Lane Instruments Ltd \'b7 14 Harbour Lane, Bristol BS1 4QA \'b7 service@harbourlane.example\par}
\pard\qr\brdrb\brdrs\brdrw20\brdrcf1\brsp80{\b\fs36\cf1 Harbour Lane Instruments}\par
\pard\sb1100\fs22 <Name>\par
\pard <Company>\line <Street>\line <City>\par
\pard\qr\sb600 12 March 2026\par
\pard\sb400\sa280{\b\fs26\cf1 Your <Instrument> is due for calibration}\par
\pard\sa200\sl276\slmult1 Dear <Name>,\par
The certificate of your <Instrument>, serial number {\b <Serial>}, runs out on {\b <Due>}. We would be glad to
 calibrate it again before then, so that your measurements stay traceable.\par
<Offer>\par
To book a date, just reply to this letter or write to our service desk.\par
\pard\sb240 Yours sincerely,\par
\pard\sb640 Miriam Okafor\line{\cf2 Head of Service}\par})";

using Address = std::map<std::u16string_view, std::u16string_view>;

// The keys must match the tokens in kLetter, without their angle brackets. A value may be RTF
// itself, as the second offer is, and then brings its own bold and italic letters. The views point
// to literals, which last as long as the program.
const std::vector<Address> kAddresses = {
    {{u"Name", u"Małgorzata Wiśniewska"},
     {u"Company", u"Zakład Pomiarów Łódź"},
     {u"Street", u"ul. Żeromskiego 116"},
     {u"City", u"90-924 Łódź, Poland"},
     {u"Instrument", u"precision balance"},
     {u"Serial", u"PB-20417"},
     {u"Due", u"30 April 2026"},
     {u"Offer", u"Collection and return are included in your service contract."}},
    {{u"Name", u"Ελένη Παπαδοπούλου"},
     {u"Company", u"Εργαστήρια Αιγαίου Α.Ε."},
     {u"Street", u"Λεωφόρος Συγγρού 48"},
     {u"City", u"117 42 Αθήνα, Greece"},
     {u"Instrument", u"reference thermometer"},
     {u"Serial", u"RT-00932"},
     {u"Due", u"15 May 2026"},
     {u"Offer", uR"({\rtf1 As our customer of ten years, you get this calibration {\b\i at half price}.})"}},
    {{u"Name", u"Thomas Reed"},
     {u"Company", u"Reed & Daughters"},
     {u"Street", u"3 Mill Yard"},
     {u"City", u"Leeds LS10 1PJ"},
     {u"Instrument", u"pressure gauge"},
     {u"Serial", u"PG-77105"},
     {u"Due", u"2 June 2026"},
     {u"Offer", u"We can lend you a gauge of the same range while yours is with us."}},
};

struct FieldFiller : vexa::EventHandler {
  // Points into kAddresses and owns nothing. PrintLetters sets it before each merge, because the
  // handler below reads through it without a test.
  const Address* address = nullptr;

  void OnFieldGetText(int32_t, std::u16string_view name, vexa::IQXFieldContents* field) override {
    // A field whose name has no entry is filled with an empty text, so nothing of the previous
    // address remains in it.
    const auto value = address->find(name);
    field->Set_StringValue(vexa::WideString(value == address->end() ? u"" : value->second));
  }
};

bool PrintLetters(int32_t pdf, FieldFiller& filler, std::u16string fileName) {
  // The pointer travels as an untyped address, so it is first converted to the interface the
  // library expects; with several bases that address can differ from the address of the object.
  VEXA_ExecCommand(pdf, VEXA_CMD_SET_EVENTS, 0, static_cast<vexa::IQXDLLIntEvents*>(&filler), 0);
  // The length is passed along, so the text need not be ended by a zero.
  if (!VEXA_ExecCommand(pdf, VEXA_CMD_LOAD_MEMORY, 0, const_cast<char*>(kLetter.data()), kLetter.size()))
    return false;
  // Done once, after loading and before the loop, so that each merge finds fields to fill.
  VEXA_ExecCommand(pdf, VEXA_CMD_TOKENS_TO_FIELDS, 0, nullptr, 0);
  // Begun once outside the loop, which is why all letters end up in one file.
  if (!VEXA_BeginDoc(pdf, fileName.data(), VEXA_TO_FILE)) return false;
  for (const Address& address : kAddresses) {
    // Must come before the merge, during which the library asks for the values.
    filler.address = &address;
    VEXA_ExecCommand(pdf, VEXA_CMD_MERGE, 0, nullptr, 0);
    // A negative result means failure, and the letters still to come are then given up.
    if (VEXA_ExecCommand(pdf, VEXA_CMD_PRINT, 0, nullptr, 0) < 0) return false;
  }
  return VEXA_EndDoc(pdf) != 0;
}

}  // namespace

int main(int argc, char** argv) {
  const std::filesystem::path out = argc > 1 ? argv[1] : "letters.pdf";
  // Declared before the environment is opened, so that it is still there while the library can
  // call it.
  FieldFiller filler;
  const int32_t pdf = VEXA_Initialize();
  VEXA_SetIProp(pdf, VEXA_I_THUMBNAILS, 0);  // they take longer than the pages
  const bool done = PrintLetters(pdf, filler, out.u16string());
  // Reached after a failure too, since PrintLetters only returns false and leaves the environment
  // open.
  VEXA_Finalize(pdf);
  if (!done) std::fprintf(stderr, "%s could not be made\n", out.c_str());
  return done ? 0 : 1;
}
