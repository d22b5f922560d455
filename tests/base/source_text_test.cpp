/*
 * Checks helpers that judge and take apart Python source and labelled text by their characters,
 * without a full parse. Most tests are tables of an input and its exact result, including blanks
 * that survive. Python is asked only for its list of keywords, and the interpreter path is read
 * from files in a temporary folder.
 */
#include "base/source_text.h"

#include "base/files.h"
#include "python.h"
#include "test_registry.h"

namespace {

using Names = QSet<QString>;

// Texts for which a check says yes, and others for which it says no.
void compare(const std::function<bool(const QString&)>& check, const QStringList& yes,
             const QStringList& no) {
  // A failed check returns from this function only, so the calling test is marked as failed but
  // goes on with its next line.
  for (const QString& text : yes) QVERIFY2(check(text), qPrintable(text));
  for (const QString& text : no) QVERIFY2(!check(text), qPrintable(text));
}

}  // namespace

class SourceTextTest : public QObject {
  Q_OBJECT
 private slots:
  void knows_the_keywords_of_python() {
    const QStringList keywords =
        QString(run_python("import keyword; print(*keyword.kwlist)")).simplified().split(' ');
    // Guards against an empty or broken answer, with which the comparison would pass having
    // checked next to nothing.
    QVERIFY(keywords.size() >= 35);
    compare(is_python_keyword, keywords, {"match", "case", "type", "_", "true", ""});
  }

  void judges_code_by_its_text() {
    // Names are ASCII only. One line end at the end is allowed but not two, and "class\n" passes
    // where "class" does not.
    compare(is_python_identifier, {"_", "Word", "a1_", "match", "name\n", "class\n"},
            {"", "1a", "a-b", "a b", "class", "名字", "name\n\n", "é"});
    // What follows the word matters: "x if" ends with it and "if\tx:" has a tab behind it, so
    // neither counts.
    compare(has_block_keyword, {"x = a if b else c", "else:", "while x:", "  elif y:"},
            {"x if", "if\tx:", "for_all = 1", ""});
    // Brackets inside strings count too, so print('(') is unclosed.
    compare(has_unclosed_bracket, {")(", "print('(')", "[()"}, {"", "(]", "())"});
    compare(has_mismatched_closing_bracket, {"(]", ")", "([)]", "{}}"}, {"", "((", "([]{})["});
    compare(is_safe_expression, {"", "Import", "globals", "globals ()", "system(1)", "a - rf"},
            {"a.__class__", "importance", "evaluate(1)", "exec", "globals()", "locals()",
             "os.system()", "rm -rf"});
    // Order and duplicates are kept.
    QCOMPARE(filter_safe_expressions({"b", "eval(a)", "a", "b"}), QStringList({"b", "a", "b"}));
  }

  void joins_lines_that_continue_one_another() {
    // A line takes in the next while a bracket is open or a backslash ends it; the backslash
    // stays. Line ends and blanks at the end go, one blank joins the pieces, and later pieces keep
    // their indentation: "f(a," plus one blank plus "    b)" has five blanks. A backslash on the
    // last line stands alone.
    const std::pair<QStringList, QStringList> cases[] = {
        {{"f(a, \r\n", "    b)\n", "", " x = 1 "}, {"f(a,     b)", "", " x = 1"}},
        {{"x = 1 + \\\n", "  2"}, {"x = 1 + \\   2"}},
        {{"a)", "(]", "", "[)", "])"}, {"a)", "(]  [) ])"}},
        {{"  f(", "  a "}, {"f(   a"}},
        {{"\\", " ", " \\"}, {"\\ ", "\\"}},
        {{}, {}},
    };
    for (const auto& [lines, merged] : cases) QCOMPARE(merge_multi_pythonline(lines), merged);
  }

  void reads_the_path_of_the_interpreter() {
    const QTemporaryDir folder;
    const QString file = folder.filePath("python_path.txt");
    // The order of the two rounds matters. The first call meets no file and gives an empty path,
    // the second gives an error that names the file to fill in, although nothing here has written
    // it in between.
    for (const char* expected : {"", "Please write python-path in: "}) {
      const Result<QString> path = read_python_path_file(file);
      QCOMPARE(path ? *path : path.error().english, expected + (path ? QString() : file));
    }
    // Only the first line counts, without the blanks around it. An empty first line, a capital in
    // Python3 or a byte that is not UTF-8 gives no path.
    const std::pair<QByteArray, QString> cases[] = {
        {" /usr/local/bin/python3.12 \r\nother", "/usr/local/bin/python3.12"},
        {"/opt/bin/Python3", {}},
        {"\n/usr/bin/python3", {}},
        {"/usr/bin/python\xff", {}}};
    for (const auto& [content, path] : cases) {
      QVERIFY(write_file(file, content));
      QCOMPARE(read_python_path_file(file).value_or({}), path);
    }
    // Without its folder, the first call fails already.
    QVERIFY(!read_python_path_file(folder.filePath("missing/python_path.txt")));
  }

  // Qt Test finds these rows by the suffix _data and runs the test below once for each. Plain
  // numbers are no names but 1e5 is, braces do not separate, and a comment is read like code
  // unless the caller asks otherwise.
  void finds_the_names_in_a_line_data() {
    QTest::addColumn<QString>("line");
    QTest::addColumn<Names>("names");
    QTest::newRow("numbers") << "x = y + 1 - 3.14 * ²" << Names{"x", "y"};
    QTest::newRow("number with letter") << "z = 1e5" << Names{"z", "1e5"};
    QTest::newRow("keywords") << "if a and b: return True" << Names{"a", "b"};
    QTest::newRow("string") << "print('hello world', \"x\", y)" << Names{"print", "y"};
    QTest::newRow("attribute") << "self.count += 1" << Names{"self", "count"};
    QTest::newRow("operators") << "a**b//c!=d<=e%f" << Names{"a", "b", "c", "d", "e", "f"};
    QTest::newRow("braces") << "f{x}" << Names{"f{x}"};
    QTest::newRow("comment") << "x = 3 # note" << Names{"x", "#", "note"};
    QTest::newRow("apostrophe in a string") << "s = \"it's\" + t" << Names{"s"};
  }

  void finds_the_names_in_a_line() {
    QFETCH(QString, line);
    QTEST(extract_expression_names(line), "names");
  }

  void adds_names_to_those_given() {
    // The third argument cuts the comment off before the search, so neither "#" nor "note" is
    // found. New names join the given ones.
    QCOMPARE(extract_expression_names("x = 3 # note", {"a"}, true), Names({"a", "x"}));
    QCOMPARE(extract_expression_names("# note", {"a"}, true), Names{"a"});
  }

  void reads_the_names_after_global() {
    // The line must start with "global" and a blank, without indentation. Names are split at
    // commas and trimmed, so a comma at the end adds an empty name and a comment stays part of the
    // last one.
    QCOMPARE(global_statement_names("global a , b,"), QStringList({"a", "b", ""}));
    QCOMPARE(global_statement_names("global a  # b"), QStringList{"a  # b"});
    for (const QString line : {" global a", "global", "globals a", "global_x = 1"})
      QCOMPARE(global_statement_names(line), QStringList());
  }

  void reads_a_name_with_its_number() {
    // The last field is what stands before the last dot, so .x leaves it empty. Texts like "x" or
    // "x y z" give a default value and no error, whereas "x (y)" fails because y is no number.
    const std::pair<QString, NumberedName> cases[] = {
        {"self.count (12)", {"count", 12, true, "self"}},
        {"total(-7)", {"total", -7, false, ""}},
        {"a.b.c (3)", {"c", 3, true, "a.b"}},
        {".x 3", {"x", 3, true, ""}},
        {"x", {}},
        {"x y z", {}},
    };
    for (const auto& [text, name] : cases) QCOMPARE(*parse_name_with_number(text), name);
    QVERIFY(!parse_name_with_number("x (y)"));
  }

  void reads_numbers_behind_a_label() {
    // The pair of -1 and "error" marks a failed parse, to tell it from a result without numbers.
    const auto found = [](const QString& text, const QStringList& lines = {}) {
      return parse_labelled_numbers(text, "steps", lines).value_or({{-1}, "error"});
    };
    const QList<qint64> numbers = {1, 2, 3};
    // The first line with the label and a colon right behind it decides, so the 9 before and the 4
    // after are ignored. Quotes, full-width commas and digits, and further brackets are read as
    // well.
    for (const QString line :
         {"steps: [1, 2, 3]", "my steps:['01'，\"+2\"，３]", "steps: [1] [2 3]"})
      QCOMPARE(found("steps [9]\n" + line + "\nsteps: [4]"), LabelledNumbers(numbers, line));
    QCOMPARE(found("steps: none\nsteps: [1]"), LabelledNumbers({}, "steps: none"));
    QCOMPARE(found("steps : [1]\nsteps： [1]"), LabelledNumbers());
    // Between the brackets "to" is no number, so the call fails and does not return a part.
    QCOMPARE(found("steps: [1] to [2]"), LabelledNumbers({-1}, "error"));
    // Lines given separately replace the text: with "other" nothing is found, although the text
    // has the label.
    QCOMPARE(found("steps: [9]", {"steps: [1, 2, 3]"}),
             LabelledNumbers(numbers, "steps: [1, 2, 3]"));
    QCOMPARE(found("steps: [9]", {"other"}), LabelledNumbers());
    // One number per line, the first in ASCII brackets without blanks or sign. Its digits may be
    // full-width.
    QCOMPARE(numbers_in_parentheses({"f (12) (3)", "( 4 )", "(-5)", "（6）", "g(７)"}),
             QList<qint64>({12, 7}));
  }

  void reads_names_behind_a_label() {
    // The first three lines are passed over: a blank before the label, a blank before the colon,
    // no closing bracket. Quotes go only at the very ends of a name, so the blank behind `a`
    // shields the second one and leaves "a` ". Empty brackets hold one empty name.
    const std::pair<QString, QStringList> cases[] = {
        {" f: [x]\nf : [x]\nf: [x\nf: [`a` , 'b',  \"c\"d\"] [e]", {"a` ", "b", "c\"d"}},
        {"f: []", {""}},
        {"f: [ a，b, , 'c']", {" a，b", "", "c"}},
        {"", {}},
    };
    for (const auto& [text, names] : cases) QCOMPARE(parse_labelled_names(text, "f"), names);
  }

  void numbers_lines() {
    QCOMPARE(number_source_lines(""), "");
    // The line end at the end starts no further line, and %1 must survive the formatting. Numbers
    // have at least three digits and grow to four at 1000.
    QCOMPARE(number_source_lines("%1\r\n\nb\n"), "001: %1\n002: \n003: b");
    QVERIFY(number_source_lines(QString(1000, '\n')).endsWith("\n999: \n1000: "));
  }

  void picks_prefixes_and_removes_words() {
    QCOMPARE(first_matching_prefix("try: x", {"try ", "try:"}), "try:");
    // The order of the list decides, not the length: "a" comes before "ab".
    QCOMPARE(first_matching_prefix("abc", {"b", "a", "ab"}), "a");
    QCOMPARE(first_matching_prefix("abc", {}), "");
    // Neighbours share a blank. Removing the first x of "a x x b" uses up the blank that the
    // second one needs, so one x stays.
    const std::pair<QString, QString> cases[] = {
        {"x", ""},      {"a x b", "a b"}, {"a x x b", "a x b"},
        {"x y x", "y"}, {"x x", "x"},     {"X xy", "X xy"}};
    for (const auto& [text, rest] : cases) QCOMPARE(remove_spaced_word(text, "x"), rest);
    QCOMPARE(remove_noise_words("um take er um the um", {"um", "er"}), "take the");
  }

  void finds_the_first_line_with_text() {
    // The indentation and the blanks at the end of the line are kept, its line end is not.
    const std::pair<QString, QString> cases[] = {
        {"\n \t\n    a = 1 \nb", "    a = 1 "}, {"a", "a"}, {"\n  \n", ""}, {"", ""}};
    for (const auto& [text, line] : cases) QCOMPARE(get_first_valid_line(text), line);
  }

  void finds_comments_of_simple_statements() {
    // The index counts from 0. A "#" inside a string is no comment, the apostrophe in "it's" opens
    // no string, and a line that starts a block gives -1 even with a comment.
    const std::pair<QString, int> cases[] = {{"x = 1  # note", 7},     {"x = \"#\"", -1},
                                             {"if x:  # note", -1},    {"s = 'a' # c", 8},
                                             {"s = \"it's\" # c", 11}, {"x = 1", -1}};
    for (const auto& [line, index] : cases) QCOMPARE(comment_start_index(line), index);
  }

  void writes_a_number_as_characters() {
    // Numbers are written to base 128, high digit first: 128 is 1 and 0, 16383 is 127 and 127.
    // 16384 would need a third digit and is refused, as are negative numbers.
    const std::pair<int, QString> cases[] = {
        {0, QChar(0)}, {127, QChar(127)}, {128, "\x01" + QString(QChar(0))}, {16383, "\x7f\x7f"}};
    for (const auto& [number, text] : cases) QCOMPARE(*number_to_chars(number), text);
    QCOMPARE(number_to_chars(-1).error().english, "Number out of range");
    QVERIFY(!number_to_chars(16384));
  }
};

const AddTest<SourceTextTest> add("source_text_test");
#include "source_text_test.moc"
