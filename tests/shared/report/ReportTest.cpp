#include "Company.h"
#include "Reports.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/data/Layouts.h"
#include <QRegularExpression>
#include <QTemporaryDir>

namespace {

class ReportTest : public CompanyTest {
protected:
    ReportTest() {
        clsGLAccount account;
        for (const auto& [number, name] :
             {std::pair{10100, "Cash"}, {20100, "Accounts payable"}, {40100, "O'Neil\" or 1=1"}}) {
            account.AddNew();
            account.Account = number;
            account.Name = name;
            account.AccountType = "P";
            account.Save();
        }
    }
    void Post(int account, double amount, const char* source, const QDate& date) {
        clsGLPosting posting;
        posting.AddNew();
        posting.Account = account;
        posting.Amount = Money(amount);
        posting.Source = source;
        posting.PostingDate = date;
        EXPECT_TRUE(posting.Save());
    }
    void Template(const char* xml) {
        Report.ReportFileName = Folder.filePath(QStringLiteral("test.rpt"));
        QFile file(Report.ReportFileName);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(xml);
    }
    std::string Text() {
        const auto pages = Report.LayOut();
        return pages ? pages->PlainText().toStdString() : std::string();
    }

    QTemporaryDir Folder;
    clsReport Report;
    ReportTray Tray;
};

const char* const Postings = R"(<report>
  <formula name="ShowDetail" value="True"/>
  <formula name="Note"/>
  <table name="GL Postings"/>
  <table name="GL Accounts" on="{GL Accounts.Account} = {GL Postings.Account} and {GL Accounts.Type} = 'P'"/>
  <subtitle>{@Note}</subtitle>
  <column title="Date" value="{GL Postings.Posting date}"/>
  <column title="Source" value="{GL Postings.Source}"/>
  <column title="Amount" value="{GL Postings.Amount}" total="yes"/>
  <column title="Share of sales" value="{GL Postings.Amount} / 200" format="percent" total="Sum({GL Postings.Amount}) / 200"/>
  <group by="{GL Postings.Account}">
    <heading>{GL Postings.Account}  {GL Accounts.Name}</heading>
    <total>Total {GL Accounts.Name}</total>
  </group>
  <sort by="{GL Postings.Posting date}"/>
  <detail when="{@ShowDetail}"/>
  <total>All accounts</total>
</report>)";

} // namespace

TEST_F(ReportTest, GroupsTotalsAndPrintsWhatTheSelectionLeaves) {
    Post(40100, 100.25, "AP", QDate(2010, 9, 30));
    Post(40100, -250, "AP", QDate(2010, 9, 1));
    Post(10100, 1234.5, "GJ", QDate(2010, 9, 2));
    Post(20100, 7, "AP", QDate(2010, 8, 31));
    Template(Postings);
    Report.Formulas(QStringLiteral("ReportTitle= \"Postings\""));
    Report.Formulas("Note", "Say \"hi\"");
    Report.SelectionFormula =
        QStringLiteral("Month({GL Postings.Posting date}) = 9 and {GL Postings.Amount} < 2000");
    EXPECT_EQ("\n" + Text(), R"(
                                         Test Builders
                                            Postings
                                            Say "hi"

                                                              Share of
                         Date        Source          Amount      sales
                         ----------  ------  ---------------  ---------
                         10100  Cash
                         09/02/2010  GJ            1,234.50    617.25%
                                             ---------------  ---------
                         Total Cash                1,234.50    617.25%

                         40100  O'Neil" or 1=1
                         09/01/2010  AP             (250.00)  (125.00%)
                         09/30/2010  AP              100.25     50.13%
                                             ---------------  ---------
                         Total O'Neil" or 1=1       (149.75)   (74.88%)
                                             ---------------  ---------
                         All accounts              1,084.75    542.38%
                                             ===============  =========

Page 1 of 1
)");
}

TEST_F(ReportTest, ANumberUsedAsACodeStandsBelowItsTitle) {
    for (const char* text : {"   744", "71114", "  Lumber"}) {
        clsGLPosting posting;
        posting.AddNew();
        posting.Account = 10100;
        posting.Description = text;
        EXPECT_TRUE(posting.Save());
    }
    Template(
        R"(<report><table name="GL Postings"/><column title="Job" value="{GL Postings.Description}"/></report>)");
    QMap<QString, qsizetype> places;
    for (const QString& line : QString::fromStdString(Text()).split(u'\n'))
        places[line.trimmed()] = line.indexOf(line.trimmed());
    EXPECT_EQ(places["744"], places["Job"]);
    EXPECT_EQ(places["71114"], places["Job"]);
    EXPECT_EQ(places["Lumber"], places["Job"] + 2); // indented as it is typed
}

// Which accounts a selection leaves.
TEST_F(ReportTest, UnderstandsTheFormulaLanguage) {
    Post(10100, 0.5, "AP", QDate(2010, 9, 30));
    Post(20100, 2000, "GJ", QDate(2009, 9, 1));
    Post(40100, -3, "AR", QDate());
    Template(R"(<report><table name="GL Postings"/>
        <formula name="Twice" value="{GL Postings.Amount} * 2"/><formula name="Chosen" value="True"/>
        <table name="GL Accounts" on="{GL Accounts.Account} = {GL Postings.Account}"/>
        <column value="{GL Postings.Account}"/></report>)");
    struct Case {
        const char* Formula;
        const char* Accounts;
    };
    for (const Case& c : {
             Case{"{GL Postings.Amount} > 0", "10100 20100"},
             {"{gl postings.amount} in 0.5 to 3", "10100"},
             {"{GL Postings.Source} in [\"ap\",'AR'] and not ({GL Postings.Amount} > 0)", "40100"},
             {"{GL Postings.Source} in \"AP\" to \"AZ\"", "10100 40100"},
             {"{GL Postings.Posting date} in Date (2010, 9, 1) to Date (2010, 9,30)", "10100"},
             {"Year({GL Postings.Posting date}) = 2009 or IsNull({GL Postings.Posting date})", "20100 40100"},
             {"if {GL Postings.Source} = \"AP\" then {GL Postings.Amount} < 1 else {@Twice} = 4000",
              "10100 20100"},
             {"{ GL Postings.Amount } - 1 + 2 * 3 = 2", "40100"},
             {"{GL Postings.Amount} / 4 = 500", "20100"},
             {"LowerCase({GL Accounts.Name}) = \"o'neil\"\" or 1=1\"", "40100"},
             {"{@ Chosen }", "10100 20100"},
             {"Right({GL Postings.Source}, 1) = 'J' and Right('x', -1) + Right('x', 0) = ''", "20100"},
             {"Replace({GL Postings.Source}, 'G', 'A') = 'AJ'", "20100"},
             {"", "10100 20100 40100"},
         }) {
        Report.Formulas(
            QStringLiteral("Chosen =NumberVar x:={GL Postings.Account}; x=10100 or x in 20000 to 29999"));
        Report.SelectionFormula = QString::fromUtf8(c.Formula);
        const auto pages = Report.LayOut();
        ASSERT_TRUE(pages) << c.Formula;
        QStringList accounts;
        for (const ReportLine& line : pages->Pages[0].Lines)
            if (line.Cells.size() == 1 && line.Cells[0].Text.toInt()) accounts << line.Cells[0].Text;
        accounts.sort();
        EXPECT_EQ(accounts.join(u' '), QLatin1String(c.Accounts)) << c.Formula;
    }
}

TEST_F(ReportTest, TellsTheFileThePlaceAndTheMistake) {
    const auto fails = [this](const char* xml, const char* message) {
        Template(xml);
        User.Expect(QString::fromUtf8(message));
        EXPECT_FALSE(Report.LayOut()) << message;
    };
    fails("<report>\n<table name='GL Postings'/>\n<column value='{GL Postings.Amuont}'/></report>",
          "test.rpt, line 3, <column>: value: \"GL Postings\" has no field \"Amuont\" at character 1.");
    fails("<report><table name='Postings'/></report>", "line 1, <table>: there is no table \"Postings\"");
    fails("<report><table name='GL Postings'/><colunm/></report>",
          "<colunm>: this does not belong in <report>");
    fails("<report><table name='GL Postings'/>", "test.rpt, line 1: ");
    fails("<report><table name='GL Postings'/><column width='wide' value='1'/></report>",
          "line 1, <column>: width is a number");
    fails("<report><table name='GL Postings'/><column value=''/></report>", "<column>: \"value\" is empty");
    fails("<report><table name='GL Postings'/><page lines='90'/></report>",
          "<page>: lines is a number up to");
    fails("<report wide='true'><table name='GL Postings'/></report>", "<report>: wide is yes or no");
    fails("<report><table name='GL Postings'/><formula name='A' value='{@A} + "
          "1'/><select>{@A}</select></report>",
          "the formula \"A\" uses itself");

    const char* const sound = "<report><table name='GL Postings'/></report>";
    Report.SelectionFormula = QStringLiteral("{GL Postings.Account} in 1 2");
    fails(sound,
          "test.rpt, selection formula: \"2\" is out of place where \"to\" was expected at character 28");
    for (const char* nested : {"not ", "(", "1+", "-"}) {
        Report.SelectionFormula = QString::fromLatin1(nested).repeated(50000) + u'1';
        fails(sound, "the formula is nested too deeply");
    }
    QStringList tests; // many accounts are no nesting
    for (int account = 0; account < 5000; ++account)
        tests << QStringLiteral("{GL Postings.Account} = %1").arg(account);
    Report.SelectionFormula = tests.join(QStringLiteral(" or "));
    EXPECT_TRUE(Report.LayOut());
    Report.SelectionFormula.clear();
    Report.Formulas("Unknown", 1);
    fails(sound, "Can't assign value to formula Unknown in clsReport.");
}

namespace {

class clsMonth : public Record {
public:
    explicit clsMonth(Database& database = CompanyDatabase()) : Record(database, "Months", "clsMonth") {}
    AutoNumber Key{this, "Key"};
    Field<int> Account{this, "Account"};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout&) const override {}
};

} // namespace

TEST_F(ReportTest, JoinsTablesOfTheCompanyAnArchiveAndMemory) {
    const QString archive = Folder.filePath(QStringLiteral("Sep10-1.mdb"));
    {
        Database made(archive, Database::Create);
        ArchiveLayout().CreateTables(made);
        clsGLPosting posting(made);
        posting.AddNew();
        posting.Account = 20100;
        posting.Amount = 12.34_usd;
        posting.Save();
    }
    Template(
        R"(<report><table name="GL Postings" file="2"/><table name="Months" file="work" on="{Months.Account} = {GL Postings.Account}"/>
        <table name="GL Accounts" on="{GL Accounts.Account} = {GL Postings.Account}"/>
        <column value="{GL Accounts.Name}"/><column value="{GL Postings.Amount}"/><column value="{Months.Amount}"/></report>)");
    const QString fileName = Report.ReportFileName;
    for (int run = 0; run < 2; ++run) {
        Report.Clear();
        Report.ReportFileName = fileName;
        Report.DataFiles(2, archive);
        auto& month = Report.WorkTable<clsMonth>();
        month.AddNew();
        month.Account = 20100;
        month.Amount = 5_usd;
        ASSERT_TRUE(month.Save());
        EXPECT_NE(Text().find("12.34             5.00"), std::string::npos) << Text();
    }
}

TEST_F(ReportTest, AnOlderFormOfTheFirmLeavesOutWhatCameLater) {
    Post(10100, 12.34, "AP", QDate(2010, 9, 30));
    Template(Postings);
    Session().DataPath = Folder.path();
    ASSERT_TRUE(QDir(Folder.path()).mkdir(QStringLiteral("Reports")));
    ASSERT_TRUE(QFile::copy(Report.ReportFileName, Folder.filePath(QStringLiteral("Reports/jccatvar.rpt"))));
    InitReport(Report, QStringLiteral("jccatvar.rpt"));
    Report.Formulas("Unknown", 1);
    Report.Formulas("Unknown too= {Months.Amount}");
    Report.Formulas("Note", "Known");
    Report.WorkTable<clsMonth>();
    const std::string text = Text();
    EXPECT_NE(text.find("Known"), std::string::npos);
    EXPECT_NE(text.find("12.34"), std::string::npos);
    Report.SelectionFormula = QStringLiteral("{Months.Amount} >= 600"); // without it there would be too much
    User.Expect("This form is your firm's own.  Rename it to use the program's:\n" +
                QDir::toNativeSeparators(Report.ReportFileName));
    EXPECT_FALSE(Report.LayOut());
}

TEST_F(ReportTest, PagesRepeatHeadingsAndATotalNeverStandsAlone) {
    Transaction transaction(CompanyDatabase());
    for (int i = 0; i < 200; ++i) Post(i < 150 ? 10100 : 20100, 1, "AP", QDate(2010, 9, 1));
    transaction.Commit();
    Template(Postings);
    const auto pages = Report.LayOut();
    ASSERT_TRUE(pages);
    ASSERT_EQ(pages->Pages.size(), 4);
    for (qsizetype page = 0; page < pages->Pages.size(); ++page) {
        const QList<ReportLine>& lines = pages->Pages[page].Lines;
        EXPECT_EQ(lines[0].Cells[0].Text, u"Test Builders");
        EXPECT_LE(lines.last().Top + lines.last().Size, pages->Height - 1);
    }
    EXPECT_TRUE(pages->PlainText().contains(u"10100  Cash (continued)"));
    Report.Formulas("ShowDetail", false);
    const QString totals = QString::fromStdString(Text());
    EXPECT_TRUE(totals.contains(u"Total Cash                  150.00") && !totals.contains(u"09/01"))
        << totals.toStdString();
}

TEST_F(ReportTest, HundredsOfChosenCodesLeaveRoomForTheRows) {
    QStringList codes;
    for (int code = 1000; code < 3000; code += 2) codes << QString::number(code);
    Report.Chosen << QStringLiteral("Jobs ") + codes.join(QStringLiteral(", "))
                  << QStringLiteral("Unpaid invoices only");
    Post(10100, 1, "AP", QDate(2010, 9, 1));
    Template(Postings);
    const auto pages = Report.LayOut();
    ASSERT_TRUE(pages);
    EXPECT_EQ(pages->Pages.size(), 1);
    const QString text = pages->PlainText();
    EXPECT_TRUE(text.contains(u", ...\n") && text.contains(u"Unpaid invoices only\n")) << text.toStdString();
}

// Letters of 20 places: what fits by its measure stays on one line, however many letters it has.
TEST_F(ReportTest, TextsBreakByTheirMeasure) {
    Post(10100, 1, "AP", QDate(2010, 9, 1));
    Template(R"(<report><table name="GL Postings"/><detail>
        <line><text width="20">illicit little frill tiff</text></line>
        <line><text width="20">WOMAN MANAGES WIDGETS</text></line>
        <line><text width="20">Jobs 1014,1015,2003,3027,4010</text></line></detail></report>)");
    const QStringList lines = QString::fromStdString(Text()).split(u'\n');
    EXPECT_TRUE(lines.contains(u"illicit little frill tiff"));
    EXPECT_TRUE(lines.contains(u"WOMAN MANAGES") && lines.contains(u"WIDGETS"));
    EXPECT_TRUE(lines.contains(u"Jobs 1014, 1015, 2003,") && lines.contains(u"3027, 4010")) << Text();
}

TEST_F(ReportTest, TotalsStayWithTheLineBeforeThem) {
    Transaction transaction(CompanyDatabase());
    QByteArray narrow = Postings; // the totals' labels then stand on lines of their own
    narrow.replace("<column title=\"Date\"",
                   "<column title=\"Key\" value=\"1\" total=\"yes\"/><column title=\"Date\"");
    for (int i = 0; i < 60; ++i) {
        Post(10100, 1, "AP", QDate(2010, 9, 1));
        for (const char* xml : {Postings, narrow.constData()}) {
            Template(xml);
            const auto pages = Report.LayOut();
            ASSERT_TRUE(pages);
            int rows = 0;
            for (const ReportLine& line : pages->Pages.last().Lines)
                for (const ReportCell& cell : line.Cells) rows += cell.Text == u"09/01/2010";
            EXPECT_GT(rows, 0) << i;
        }
    }
}

TEST_F(ReportTest, ATextLongerThanAPageGoesOnOnTheNext) {
    QStringList words;
    for (int i = 0; i < 3000; ++i) words << QStringLiteral("word%1").arg(i);
    Post(10100, 1, "AP", QDate(2010, 9, 1));
    Template(R"(<report><formula name="Note"/><table name="GL Postings"/>
        <detail><line>before</line><line>{@Note}</line><line>after</line></detail></report>)");
    Report.Formulas("Note", words.join(u' '));
    const auto pages = Report.LayOut();
    ASSERT_TRUE(pages);
    EXPECT_GT(pages->Pages.size(), 3);
    for (const ReportPage& page : pages->Pages)
        EXPECT_LE(page.Lines.last().Top + page.Lines.last().Size, pages->Height - 2);
    const QString text = pages->PlainText();
    EXPECT_TRUE(text.contains(u"word0 ") && text.contains(u"word2999\nafter"));
}

TEST_F(ReportTest, TheLinesOfARecordStayTogether) {
    for (int posting = 0; posting < 60; ++posting) Post(10100, posting, "AP", QDate(2010, 9, 1));
    Template(R"(<report><table name="GL Postings"/><column value="{GL Postings.Amount}"/>
        <detail><row/><line>second</line><line>third</line></detail></report>)");
    const QStringList pages = QString::fromStdString(Text()).split(u'\f');
    ASSERT_GT(pages.size(), 2);
    for (const QString& page : pages) EXPECT_EQ(page.count(u".00"), page.count(u"third"));
}

TEST_F(ReportTest, WhatBelongsTogetherMovesToTheNextPageWithItsHeading) {
    for (int posting = 0; posting < 150; ++posting)
        Post(posting < 100 ? 10100 : 20100, posting % 5, "AP", QDate(2010, 9, 1).addDays(posting / 5));
    const char* const checks = R"(<report><table name="GL Postings"/>
        <column value="{GL Postings.Amount}" total="yes"/>
        <group by="{GL Postings.Account}"><heading>Account {GL Postings.Account}</heading></group>
        <group by="{GL Postings.Posting date}" together="yes"><total>Check</total></group></report>)";
    const char* const sums = R"(<report><table name="GL Postings"/>
        <column value="{GL Postings.Amount}"/><sort by="{GL Postings.Posting date}, {GL Postings.Amount}"/>
        <detail><row together="{GL Postings.Amount} &gt; 0"/></detail></report>)";
    for (const char* xml : {checks, sums}) {
        Template(xml);
        const QStringList pages = QString::fromStdString(Text()).split(u'\f');
        ASSERT_GT(pages.size(), 2);
        for (const QString& page : pages) {
            EXPECT_EQ(page.count(u" 0.00"), page.count(u" 4.00")) << page.toStdString();
            EXPECT_EQ(page.contains(u"Account"), xml == checks);
            EXPECT_LE(page.count(u"Account 20100"), 1);
        }
    }
}

TEST_F(ReportTest, AHeadingOrSumStaysWithItsRow) {
    for (int posting = 0; posting < 300; ++posting)
        Post(10100, posting % 5, "AP", QDate(2010, 9, 1).addDays(posting / 5));
    Template(R"(<report><table name="GL Postings"/><column value="{GL Postings.Amount}"/>
        <group by="{GL Postings.Posting date}"><heading>Day</heading></group><sort by="{GL Postings.Amount}"/>
        <detail><row when="{GL Postings.Amount} in [1, 2, 4]" together="{GL Postings.Amount} = 4"/></detail>
        </report>)");
    const QStringList pages = QString::fromStdString(Text()).split(u'\f');
    ASSERT_GT(pages.size(), 4);
    for (const QString& page : pages) {
        EXPECT_EQ(page.count(u"Day\n"), page.count(u" 1.00")) << page.toStdString();
        EXPECT_EQ(page.count(u" 2.00"), page.count(u" 4.00")) << page.toStdString();
    }
    Template(R"(<report><table name="GL Postings"/><column value="{GL Postings.Amount}"/>
        <sort by="{GL Postings.Posting date}, {GL Postings.Amount}"/>
        <detail><row heading="{GL Postings.Amount} = 0"/></detail></report>)");
    for (const QString& page : QString::fromStdString(Text()).split(u'\f'))
        EXPECT_EQ(page.count(u" 0.00"), page.count(u" 1.00")) << page.toStdString();
}

TEST_F(ReportTest, AFirmsOwnFormsGoBeforeTheProgramsAndAreListedWithThem) {
    Session().DataPath = Folder.path();
    ASSERT_TRUE(QDir(Folder.path()).mkdir(QStringLiteral("reports")));
    for (const char* name : {"GLPROC.RPT", "glown.rpt", "poown.rpt"})
        ASSERT_TRUE(QFile(Folder.filePath(QStringLiteral("reports/") + QLatin1String(name)))
                        .open(QIODevice::WriteOnly));
    InitReport(Report, QStringLiteral("glproc.rpt"));
    EXPECT_EQ(Report.ReportFileName, Folder.filePath(QStringLiteral("reports/GLPROC.RPT")));
    InitReport(Report, QStringLiteral("glchart.rpt"));
    EXPECT_TRUE(QFile::exists(Report.ReportFileName));
    const QStringList forms = ReportTemplates(QStringLiteral("Gl*.rpt"));
    EXPECT_TRUE(forms.contains(u"glown.rpt") && forms.contains(u"glchart.rpt") &&
                forms.contains(u"GLPROC.RPT"));
    EXPECT_FALSE(forms.contains(u"glproc.rpt") || forms.contains(u"poown.rpt"));
}

TEST_F(ReportTest, AFormHasItsOwnTopOnEachPageAndItsTotalAtTheBottom) {
    Post(10100, 1, "AP", QDate(2010, 9, 1));
    Post(10100, 2, "AP", QDate(2010, 9, 2));
    Post(20100, 4, "AP", QDate(2010, 9, 3));
    Template(
        R"(<report><table name="GL Postings"/><table name="GL Accounts" on="{GL Accounts.Account} = {GL Postings.Account}"/>
        <page lines="10">
          <line><text at="0" width="40" box="4"/></line>
          <line blanklines="2"><text at="1">{GL Accounts.Name}</text><text at="60" width="20" align="right">{GL Postings.Account}</text></line>
          <line>{GL Postings.Reference}</line>
        </page>
        <column title="Day" value="{GL Postings.Posting date}"/><column title="Amount" value="{GL Postings.Amount}" total="yes"/>
        <group by="{GL Postings.Account}" newpage="Yes"><total bottom="8">Please pay</total></group></report>)");
    const auto pages = Report.LayOut();
    ASSERT_TRUE(pages);
    ASSERT_EQ(pages->Pages.size(), 2);
    const QString text = pages->PlainText().replace(u'\f', QStringLiteral("<page>\n"));
    EXPECT_EQ(QString(text)
                  .replace(QRegularExpression(QStringLiteral("\n{3,}")), QStringLiteral("\n\n"))
                  .toStdString(),
              R"(
 Cash                                                                      10100

Day                 Amount
----------  ---------------
09/01/2010            1.00
09/02/2010            2.00

Please pay
            ---------------
                      3.00
<page>

 Accounts payable                                                          20100

Day                 Amount
----------  ---------------
09/03/2010            4.00

Please pay
            ---------------
                      4.00
)");
    const QList<ReportLine>& lines = pages->Pages[1].Lines;
    const ReportLine& total = lines[lines.size() - 2];
    EXPECT_EQ(total.Cells[0].Text, u"Please pay");
    EXPECT_EQ(total.Top, pages->Height - 8);
}
