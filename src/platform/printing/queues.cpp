/*
 * Talks to the CUPS server: lists its queues, reads what one queue can do, and spools a PDF to it.
 * Each of the three public functions opens a CupsConnection of its own, which closes when the
 * function ends. DescribePrinter asks once for the attributes it needs, and the Read helpers
 * translate them into the numbers and units of PrinterAbilities. SpoolPdf goes the other way: it
 * turns the sheets of a ticket into job options, creates the job, sends the document and cancels
 * the job when that fails.
 */
#include "platform/printing/queues.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "platform/printing/cups_library.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

using KnownNumber = std::pair<std::string_view, int>;

// A keyword found here takes the code beside it: iso_a4_210x297mm becomes 9, the code that
// PrinterAbilities also starts with.
constexpr KnownNumber kPaperCodes[] = {
    {"na_letter_8.5x11in", 1},   {"na_ledger_11x17in", 3},        {"na_legal_8.5x14in", 5},
    {"na_invoice_5.5x8.5in", 6}, {"na_executive_7.25x10.5in", 7}, {"iso_a3_297x420mm", 8},
    {"iso_a4_210x297mm", 9},     {"iso_a5_148x210mm", 11},        {"jis_b4_257x364mm", 12},
    {"jis_b5_182x257mm", 13},    {"na_foolscap_8.5x13in", 14},    {"na_number-10_4.125x9.5in", 20},
    {"iso_dl_110x220mm", 27},    {"iso_c5_162x229mm", 28},        {"iso_c4_229x324mm", 30},
    {"iso_c6_114x162mm", 31},    {"iso_b5_176x250mm", 34},        {"na_monarch_3.875x7.5in", 37},
    {"iso_a2_420x594mm", 66},    {"iso_a6_105x148mm", 70}};
constexpr KnownNumber kBinNumbers[] = {{"top", 1},      {"bottom", 2}, {"middle", 3},         {"manual", 4},
                                       {"envelope", 5}, {"auto", 7},   {"large-capacity", 11}};
// In the order of PrinterDuplex, whose values are one more than the index here:
// two-sided-long-edge at index 1 is Vertical, which is 2.
constexpr std::string_view kSides[] = {"one-sided", "two-sided-long-edge", "two-sided-short-edge"};

// An unknown keyword gets a number from its place, beyond kUserDefinedPaper: at place 2 it is 259.
// It keeps that number only as long as the queue lists its values in the same order.
int NumberOfKeyword(std::span<const KnownNumber> known, std::string_view keyword, size_t placeInList) {
  constexpr int kFirstOwnNumber = 257;
  const auto found = std::ranges::find(known, keyword, &KnownNumber::first);
  return found != known.end() ? found->second : kFirstOwnNumber + static_cast<int>(placeInList);
}

class CupsConnection {
 public:
  using Answer = std::unique_ptr<ipp_t, decltype(&::ippDelete)>;

  CupsConnection() {
    constexpr int kMilliseconds = 10000;
    // cups has its value here already, since member initialisers run before this body. It is null
    // without the library, and then http stays null as well.
    if (cups)
      http = cups->httpConnect2(cups->cupsServer(), cups->ippPort(), nullptr, AF_UNSPEC,
                                cups->cupsEncryption(), 1, kMilliseconds, nullptr);
  }
  CupsConnection(const CupsConnection&) = delete;
  ~CupsConnection() {
    if (http) cups->httpClose(http);
  }

  // About one queue, or without a name about all. Null when the server refuses.
  Answer Ask(const std::string& queue, std::initializer_list<const char*> attributes) const {
    ipp_t* request =
        cups->ippNewRequest(queue.empty() ? IPP_OP_CUPS_GET_PRINTERS : IPP_OP_GET_PRINTER_ATTRIBUTES);
    if (!queue.empty()) {
      char uri[HTTP_MAX_URI];
      cups->httpAssembleURIf(HTTP_URI_CODING_ALL, uri, sizeof uri, "ipp", nullptr, "localhost",
                             cups->ippPort(), "/printers/%s", queue.c_str());
      cups->ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, uri);
    }
    cups->ippAddStrings(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes",
                        static_cast<int>(attributes.size()), nullptr, attributes.begin());
    // cupsDoRequest frees the request, whatever comes of it, so only the answer needs an owner.
    Answer answer(cups->cupsDoRequest(http, request, "/"), cups->ippDelete);
    // Codes up to IPP_STATUS_OK_CONFLICTING are the successful ones; a refusal can still bring an
    // answer, which is dropped here.
    if (answer && cups->ippGetStatusCode(answer.get()) > IPP_STATUS_OK_CONFLICTING) answer.reset();
    return answer;
  }

  // The values of all attributes of that name.
  std::vector<std::string> Texts(const Answer& answer, const char* name) const {
    std::vector<std::string> texts;
    // An answer about all queues holds a printer-name for each, so the search goes on after the
    // first find.
    for (ipp_attribute_t* found = cups->ippFindAttribute(answer.get(), name, IPP_TAG_ZERO); found;
         found = cups->ippFindNextAttribute(answer.get(), name, IPP_TAG_ZERO))
      for (int i = 0; i < cups->ippGetCount(found); ++i)
        if (const char* text = cups->ippGetString(found, i, nullptr)) texts.emplace_back(text);
    return texts;
  }

  std::vector<std::string> Queues() const { return Texts(Ask({}, {"printer-name"}), "printer-name"); }

  std::string DefaultQueue() const {
    if (cups_dest_t* chosen = cups->cupsGetNamedDest(http, nullptr, nullptr)) {
      std::string name = chosen->name;
      cups->cupsFreeDests(1, chosen);
      return name;
    }
    const std::vector<std::string> queues = Queues();
    return queues.empty() ? std::string() : queues.front();
  }

  const CupsLibrary* const cups = LoadedCups();
  http_t* http = nullptr;  // null without a server
};

// A queue whose default is not among its usable papers keeps the A4 that PrinterAbilities starts
// with.
void ReadPapers(const CupsConnection& server, const CupsConnection::Answer& answer,
                PrinterAbilities& printer) {
  const std::vector<std::string> usual = server.Texts(answer, "media-default");
  for (const std::string& keyword : server.Texts(answer, "media-supported")) {
    // These two are the limits of free sizes, and no papers.
    if (keyword.starts_with("custom_min_") || keyword.starts_with("custom_max_")) continue;
    const pwg_media_t* size = server.cups->pwgMediaForPWG(keyword.c_str());
    if (!size || size->width <= 0 || size->length <= 0) continue;
    // CUPS gives hundredths of a millimetre, so a width of 21000 becomes 2100. The count of papers
    // so far is the place that numbers an unknown keyword.
    printer.papers.push_back({NumberOfKeyword(kPaperCodes, keyword, printer.papers.size()),
                              MulDiv(size->width, 1, 10), MulDiv(size->length, 1, 10),
                              FromUtf8(size->ppd ? size->ppd : keyword), keyword});
    if (std::ranges::count(usual, keyword) > 0) printer.defaultPaper = printer.papers.back();
  }
}

void ReadDuplex(const CupsConnection& server, const CupsConnection::Answer& answer,
                PrinterAbilities& printer) {
  // A single way to print leaves no choice, so defaultDuplex stays empty.
  if (server.Texts(answer, "sides-supported").size() < 2) return;
  printer.defaultDuplex = PrinterDuplex::Simplex;
  for (const std::string& usual : server.Texts(answer, "sides-default"))
    if (const auto found = std::ranges::find(kSides, usual); found != std::end(kSides))
      printer.defaultDuplex = static_cast<PrinterDuplex>(found - kSides + 1);
}

void ReadResolution(const CupsLibrary& cups, ipp_t* answer, PrinterAbilities& printer) {
  constexpr int kLeast = 72, kMost = 4800;
  ipp_attribute_t* resolution =
      cups.ippFindAttribute(answer, "printer-resolution-default", IPP_TAG_RESOLUTION);
  if (!resolution) return;
  int down = 0;
  ipp_res_t unit = IPP_RES_PER_INCH;
  const int across = cups.ippGetResolution(resolution, 0, &down, &unit);
  // The finer of the two directions counts: 600 by 1200 gives 1200. A value per centimetre is
  // converted, 100 becoming 254.
  const int finer = std::max(across, down);
  printer.dotsPerInch = std::clamp(unit == IPP_RES_PER_CM ? MulDiv(finer, 254, 100) : finer, kLeast, kMost);
}

using JobOptions = std::vector<std::pair<std::string, std::string>>;

// A paper with a keyword and no bin needs only media. A bin is named inside media-col, which then
// carries the size as well: A4 from the top bin gives {media-size={x-dimension=21000
// y-dimension=29700} media-source=top}.
JobOptions OptionsOfSheet(const SheetChoice& sheet) {
  JobOptions options;
  if (sheet.bin.empty() && !sheet.paper.keyword.empty()) {
    options.emplace_back("media", sheet.paper.keyword);
  } else {
    // Tenths of a millimetre become hundredths; the product is a long long, so a large size cannot
    // overflow an int.
    const std::string size = "media-size={x-dimension=" + std::to_string(sheet.paper.width * 10LL) +
                             " y-dimension=" + std::to_string(sheet.paper.length * 10LL) + "}";
    options.emplace_back("media-col",
                         "{" + size + (sheet.bin.empty() ? "" : " media-source=" + sheet.bin) + "}");
  }
  if (sheet.duplex) options.emplace_back("sides", kSides[static_cast<int>(*sheet.duplex) - 1]);
  return options;
}

// The job has the paper of its longest run of like pages, so that a printer that knows no overrides gets
// most of them right.
JobOptions OptionsOfJob(const JobTicket& ticket) {
  struct Run {
    int first, last;
    JobOptions options;
  };
  std::vector<Run> runs;
  for (int page = 1; const SheetChoice& sheet : ticket.pages) {
    JobOptions options = OptionsOfSheet(sheet);
    // A page like the one before it only extends the last run; the options are compared before
    // they are moved away.
    if (runs.empty() || runs.back().options != options) runs.push_back({page, page, std::move(options)});
    runs.back().last = page++;
  }
  // Needs at least one page. Among runs of equal length the first wins. Pages A A B A give the
  // runs 1-2, 3-3 and 4-4; the job takes A, and only page 3 gets an override.
  JobOptions options =
      std::ranges::max_element(runs, {}, [](const Run& run) { return run.last - run.first; })->options;
  std::string overrides;
  for (const Run& run : runs) {
    if (run.options == options) continue;
    overrides.append(overrides.empty() ? "{" : ",{");
    overrides.append("pages=" + std::to_string(run.first) + "-" + std::to_string(run.last));
    for (const auto& [name, value] : run.options) overrides.append(" " + name + "=" + value);
    overrides.append("}");
  }
  if (!overrides.empty()) options.emplace_back("overrides", overrides);
  if (ticket.copies > 1) options.emplace_back("copies", std::to_string(ticket.copies));
  options.emplace_back("print-scaling", "none");
  return options;
}

// A server refuses names with control characters, and those of more than 255 bytes.
std::string JobName(std::u16string_view title) {
  constexpr size_t kLongest = 255;
  std::string name = ToUtf8(title);
  // As uint8_t, the bytes of characters beyond ASCII are 128 or more; as signed char they would be
  // less than a space and be blanked.
  std::ranges::replace_if(
      name, [](uint8_t byte) { return byte < ' ' || byte == 127; }, ' ');
  // A cut inside a character moves back to its first byte: with a two-byte character at 254 and
  // 255, the length goes from 255 to 254. When nothing is cut, name[length] is the closing null
  // and the loop does not run.
  size_t length = std::min(name.size(), kLongest);
  while ((name[length] & 0xC0) == 0x80) --length;
  return name.substr(0, length);
}

}  // namespace

std::vector<std::u16string> PrinterNames() {
  std::vector<std::u16string> names;
  if (const CupsConnection server; server.http)
    for (const std::string& queue : server.Queues()) names.push_back(FromUtf8(queue));
  return names;
}

std::optional<PrinterAbilities> DescribePrinter(std::u16string_view name) {
  const CupsConnection server;
  if (!server.http) return std::nullopt;
  const std::string queue = name.empty() ? server.DefaultQueue() : ToUtf8(name);
  if (queue.empty()) return std::nullopt;
  const auto answer = server.Ask(queue, {"media-supported", "media-default", "media-source-supported",
                                         "sides-supported", "sides-default", "printer-resolution-default"});
  if (!answer) return std::nullopt;
  PrinterAbilities printer;
  printer.name = FromUtf8(queue);
  ReadPapers(server, answer, printer);
  for (const std::string& bin : server.Texts(answer, "media-source-supported"))
    printer.bins.push_back({NumberOfKeyword(kBinNumbers, bin, printer.bins.size()), bin});
  ReadDuplex(server, answer, printer);
  ReadResolution(*server.cups, answer.get(), printer);
  return printer;
}

void SpoolPdf(std::u16string_view printerName, const JobTicket& ticket, std::string_view pdf) {
  const std::string queue = ToUtf8(printerName), title = JobName(ticket.title);
  const std::string failure = "Cannot print on \"" + queue + "\": ";
  const CupsConnection server;
  if (!server.http) throw Error(failure + "the print server does not answer");
  const CupsLibrary& cups = *server.cups;
  const auto lastError = [&] {
    return failure + (cups.cupsLastErrorString() ? cups.cupsLastErrorString() : "");
  };

  // The options below point into these strings, so wanted must stay unchanged until the job is
  // created.
  JobOptions wanted = OptionsOfJob(ticket);
  std::vector<cups_option_t> options;
  for (auto& [name, value] : wanted) options.push_back({name.data(), value.data()});
  const int job = cups.cupsCreateJob(server.http, queue.c_str(), title.c_str(),
                                     static_cast<int>(options.size()), options.data());
  if (job <= 0) throw Error(lastError());
  // The 1 tells the server that no further document follows in this job.
  const bool sent = cups.cupsStartDocument(server.http, queue.c_str(), job, title.c_str(), "application/pdf",
                                           1) == HTTP_STATUS_CONTINUE &&
                    cups.cupsWriteRequestData(server.http, pdf.data(), pdf.size()) == HTTP_STATUS_CONTINUE;
  // Finishing stands first in the condition, so that it also runs after a failed send and ends the
  // request.
  if (cups.cupsFinishDocument(server.http, queue.c_str()) <= IPP_STATUS_OK_CONFLICTING && sent) return;
  // Taken before cancelling, which would replace the last error with its own outcome.
  const std::string reason = lastError();
  cups.cupsCancelJob2(server.http, queue.c_str(), job, 0);
  throw Error(reason);
}

}  // namespace vexa
