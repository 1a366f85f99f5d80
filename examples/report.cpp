// report [OUT.pdf]
//
// Orders grouped by customer, with a header on each page, subtotals and a total. The template is an RTF text
// with tokens; the library asks for the runs of its two groups and for the text of each field.
#include "vexa/host/report.h"

#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "vexa/convert.h"
#include "vexa/host/events.h"
#include "vexa/host/field_contents.h"

namespace {

// ---- The template ----

// A table row of five columns; the first text takes the place of those that are not given.
std::string Row(const std::string& cellLook, const std::string& textLook,
                const std::vector<std::string>& texts) {
  // The right edges of the columns, measured from the left in twips, as RTF does.
  constexpr int kEdges[] = {1300, 5500, 6400, 7900, 9600};
  std::string edges = R"(\trowd\trgaph80)", cells;
  // At most five texts fit. Fewer start further right: with two, column begins at 5 - 2 = 3, so
  // the first cell reaches to 7900 and covers four columns, and the second ends at 9600.
  for (size_t column = std::size(kEdges) - texts.size(); const std::string& text : texts) {
    // Cells from the third column on are aligned right, except the first text, which is a caption
    // even when it starts there, as "Total" does. The comparison is by address, so an equal text
    // elsewhere does not count as the first.
    const bool isNumber = column >= 2 && &text != &texts.front();
    edges += cellLook + R"(\cellx)" + std::to_string(kEdges[column++]);
    cells +=
        R"(\pard\plain\intbl\fs19\sb50\sa50)" + textLook + (isNumber ? R"(\qr )" : " ") + text + R"(\cell)";
  }
  // RTF wants the definitions of all cells in a row before their contents, so the two are
  // collected apart and joined here.
  return edges + cells + "\\row\n";
}

// Each marker gets a paragraph of its own.
std::string Marker(const std::string& token) {
  return R"(\pard\plain <<)" + token + ">>\\par\n";
}

// The groups are nested: Orders opens and closes inside Customers, and the subtotal row belongs to
// the orders while the total comes at the end of the customers. The quoted names are the ones
// AddSums looks for, and the unquoted ones reach OnReportState. The row with the customer's name
// is kept with the next one, so that it is not left alone at the foot of a page.
std::string Template() {
  const std::string hairline = R"(\clbrdrb\brdrs\brdrw5\brdrcf3)";
  return R"({\rtf1\ansi\deff0{\fonttbl{\f0\fswiss Arial;}}
{\colortbl;\red24\green70\blue120;\red255\green255\blue255;\red215\green222\blue232;\red110\green110\blue110;}
\paperw11906\paperh16838\margl1153\margr1153\margt1850\margb1250\headery850\footery650 )" +
         Marker(":HEADER") +
         R"(\pard\plain\tqr\tx9600\sa200{\b\fs32\cf1 Orders by customer}\tab{\fs19\cf4 Harbour Lane Instruments, first quarter}\par)" +
         Row(R"(\clcbpat1)", R"(\b\cf2)", {"Order", "Article", "Units", "Price", "Amount"}) +
         Marker(":FOOTER") +
         R"(\pard\plain\qc\fs16\cf4 Page {\field{\*\fldinst PAGE}} of {\field{\*\fldinst NUMPAGES}}\par)" +
         Marker("#Customers \"customers\"") + Row(hairline, R"(\keepn\sb220\b\fs22\cf1)", {"<<Customer>>"}) +
         Marker("#Orders \"orders\"") +
         Row(hairline, "", {"<<Number>>", "<<Article>>", "<<Units>>", "<<Price>>", "<<Amount>>"}) +
         Marker(":FOOTER") + Row(R"(\clcbpat3)", R"(\b)", {"Subtotal, <<Customer>>", "<<Subtotal>>"}) +
         Marker("#/Orders") + Marker(":FOOTER") + Row("", "", {""}) +
         Row(R"(\clcbpat1)", R"(\b\fs22\cf2)", {"Total", "<<Total>>"}) + Marker("#/Customers") + "}";
}

// ---- The data ----

struct Article {
  std::u16string_view name;
  // The price of one unit, in whole cents.
  int cents;
};

struct Order {
  int number;
  Article article;
  int units;
};

struct Customer {
  std::u16string_view name;
  std::vector<Order> orders = {};
};

std::vector<Customer> Customers() {
  constexpr Article kArticles[] = {{u"Precision balance", 124900},
                                   {u"Reference thermometer", 31550},
                                   {u"Pressure gauge, 0 to 16 bar", 8790},
                                   {u"Set of test weights", 21500},
                                   {u"Calibration certificate", 4525}};
  std::vector<Customer> customers = {{u"Reed & Daughters"},
                                     {u"Zakład Pomiarów Łódź"},
                                     {u"Εργαστήρια Αιγαίου Α.Ε."},
                                     {u"Müller Prüftechnik GmbH"},
                                     {u"Laboratoire Saint-Éloi"}};
  // Simple remainders spread the orders the same way in each run. Order 5 goes to customer (25 / 3
  // + 5 / 4) % 5 = 4 with number 26006, article 15 % 7 % 5 = 1 and 1 + 25 % 9 = 8 units. Numbers
  // rise within each customer, and each customer has at least one order.
  for (int order = 0; order < 64; ++order)
    customers[(order * order / 3 + order / 4) % customers.size()].orders.push_back(
        {26001 + order, kArticles[order * 3 % 7 % 5], 1 + order * 5 % 9});
  return customers;
}

std::u16string Digits(int number) {
  // Digits are ASCII, so copying them one by one into 16-bit characters is enough.
  const std::string text = std::to_string(number);
  return {text.begin(), text.end()};
}

std::u16string Money(int cents) {
  std::u16string whole = Digits(cents / 100);
  // Commas go in from the right, so the positions still to come do not shift. For 12345 one is put
  // at 2, giving 12,345, and then the loop ends.
  for (size_t at = whole.size(); at > 3;) whole.insert(at -= 3, u",");
  // Adding 100 and dropping the first digit keeps a leading zero: 5 cents become 105 and then 05.
  return u"$" + whole + u"." + Digits(100 + cents % 100).substr(1);
}

// ---- The run ----

class OrderSource : public vexa::EventHandler {
 public:
  // The subtotal adds itself up by a formula, and is handed on to the total when its group ends.
  void AddSums(vexa::IQXReport& report) {
    // The groups come from the converted tokens, so this can run only after ConvertTokens.
    subtotal_ = AddMoney(report, u"orders", u"+Subtotal");
    subtotal_->Set_LoopFormula(vexa::WideString(u"+=Field('Amount')"));
    total_ = AddMoney(report, u"customers", u"+Total");
  }

  // Steps through the records for both groups. Before a run it notes which record is current and
  // sets flag when there is none; after a run it sets flag when that record was the last.
  // OnFieldGetText then reads the positions noted here.
  void OnReportState(std::u16string_view group, int32_t state, vexa::IQXReportBand* band,
                     vexa::WordBool& flag) override {
    const bool orders = group == u"Orders";
    size_t& record = orders ? order_ : customer_;
    // The number of orders is that of the current customer, so the customer's position has to be
    // set before the orders run.
    const auto records = [&] { return orders ? customers_[customer_].orders.size() : customers_.size(); };
    if (state == vexa::kBeforeGroupRun) {
      int32_t run = 0;
      band->Get_Count(&run);
      // Runs count from 1 and records from 0. An empty list gives record 0 of 0, which sets flag
      // at once.
      record = run - 1;
      flag = vexa::ToWordBool(record >= records());
    } else if (state == vexa::kAfterGroupRun) {
      flag = vexa::ToWordBool(record + 1 >= records());
      double sum = 0;
      subtotal_->Get_Value(&sum);
      // Only the last order of a customer passes the subtotal on, so it enters the total once and
      // not after each order.
      if (orders && flag) total_->ElementsAdd(nullptr, sum, 0);
    }
  }

  void OnFieldGetText(int32_t, std::u16string_view name, vexa::IQXFieldContents* field) override {
    const auto answer = [&](std::u16string_view text) { field->Set_StringValue(vexa::WideString(text)); };
    // A function and not a value, so that the order is looked up only for fields that need one;
    // the customer's name also stands in rows outside the orders.
    const auto order = [&] { return customers_[customer_].orders[order_]; };
    if (name == u"Customer") answer(customers_[customer_].name);
    if (name == u"Number") answer(Digits(order().number));
    if (name == u"Article") answer(order().article.name);
    if (name == u"Units") answer(Digits(order().units));
    if (name == u"Price") answer(Money(order().article.cents));
    // Worked out in cents and made into text at the end: 8 units at 31550 give 252400, shown as
    // $2,524.00.
    if (name == u"Amount") answer(Money(order().units * order().article.cents));
  }

 private:
  static vexa::IQXReportVar* AddMoney(vexa::IQXReport& report, std::u16string_view alias,
                                      std::u16string_view name) {
    vexa::IQXReportBand* group = nullptr;
    vexa::IQXReportVar* variable = nullptr;
    // The alias must be one of the quoted names in Template.
    report.FindGroup(vexa::WideString(alias), &group);
    group->FindVar(vexa::WideString(name), &variable);
    variable->Set_Format(vexa::WideString(u"CUR="));
    return variable;
  }

  const std::vector<Customer> customers_ = Customers();
  // The current positions, set by OnReportState alone.
  size_t customer_ = 0, order_ = 0;
  // Both stay null until AddSums has run, which must be before the report is created, as
  // OnReportState uses them.
  vexa::IQXReportVar* subtotal_ = nullptr;
  vexa::IQXReportVar* total_ = nullptr;
};

bool PrintReport(int32_t pdf, OrderSource& source, std::u16string fileName) {
  // Set before loading, so that the handler is in place when the report first asks for runs and
  // fields.
  VEXA_ExecCommand(pdf, VEXA_CMD_SET_EVENTS, 0, static_cast<vexa::IQXDLLIntEvents*>(&source), 0);
  std::string text = Template();
  if (!VEXA_ExecCommand(pdf, VEXA_CMD_LOAD_MEMORY, 0, text.data(), text.size())) return false;

  auto* report =
      reinterpret_cast<vexa::IQXReport*>(VEXA_ExecCommandIntPtr(pdf, VEXA_CMD_GET_REPORT, 0, nullptr, 0));
  int32_t failed = 0;
  report->ConvertTokens(nullptr, nullptr, nullptr, nullptr, &failed);
  if (failed) return false;
  source.AddSums(*report);
  // The order is fixed: the tokens become groups, the sums are attached to the groups, and only
  // then is the report created.
  report->CreateReport(&failed);
  if (failed || !VEXA_BeginDoc(pdf, fileName.data(), VEXA_TO_FILE)) return false;
  const int32_t pages = VEXA_ExecCommand(pdf, VEXA_CMD_PRINT_SECOND, 0, nullptr, 0);
  // The document is completed only when at least one page was printed.
  return pages > 0 && VEXA_EndDoc(pdf);
}

}  // namespace

int main(int argc, char** argv) {
  const std::filesystem::path out = argc > 1 ? argv[1] : "orders.pdf";
  // Outlives the environment, which holds its address from the start of PrintReport.
  OrderSource source;
  const int32_t pdf = VEXA_Initialize();
  VEXA_SetIProp(pdf, VEXA_I_THUMBNAILS, 0);  // they take longer than the pages
  const bool done = PrintReport(pdf, source, out.u16string());
  VEXA_Finalize(pdf);
  if (!done) std::fprintf(stderr, "%s could not be made\n", out.c_str());
  return done ? 0 : 1;
}
