#pragma once

#include <functional>

#include "base/python_value.h"
#include "base/result.h"

// A running program wants a better version of one of its own functions.
struct FunctionQuestion {
  QString query;         // which one: see asked_function()
  QString addtion_info;  // what the program has found out for it
  QString file;          // that is running

  bool operator==(const FunctionQuestion&) const = default;
};
// The new function, empty for none, and what the user has to know, if anything.
using FunctionAnswer = std::function<void(const QString& function_str, const UiText& problem)>;

struct AskedFunction {
  QStringView query;
  QStringView beginning;  // of the function that the question is about
};
inline constexpr AskedFunction asked_functions[] = {
    {u"find_skulo", u"def find_target_item_snippets_by_pattern"},
    {u"html_snippet_analyze", u"def extract_data_from_item_snippet"},
    {u"detail_page_analyze", u"def extract_detail_page_info"}};
// How the function begins that such a question is about; empty when there is no such question.
QString asked_function(const QString& query);

// Whether Python can run the text and then knows the function that begins so. Waits for Python, as
// parse_python() does.
bool defines_function(const QString& function_str, const QString& beginning);

// The next ones wait for the disk, and for Python where a file is new.

// What the comment "#当前子爬虫任务描述:" in the program says; empty without one.
QString get_org_task(const QString& file_path);

// Makes an empty file, and the folder if need be. When the name is taken, also by a Python module
// such as "email", it gets a number. Gives the whole path, without links. `project_filename` is a
// plain name.
Result<QString> create_scraper_project_file(const QString& folder,
                                            const QString& project_filename = "scraper_project.py");
// Where that file would be now.
QString new_scraper_project_path(const QString& folder,
                                 const QString& project_filename = "scraper_project.py");

// Changes to scraper programs of the user. The rest of the file stays as it is, with its line ends;
// when something fails, all of it does.

// Puts `function_str` in place of the first function whose header begins with `function_name`, such
// as "def read_page", which finds "async def read_page", too. Decorators stay, and those that
// `function_str` brings along again are not repeated. Functions that are indented like the new text
// go first. Waits for Python, as parse_python() does, so never call it on the window's thread.
Result<> replace_function_in_file(const QString& file_path, const QString& function_name,
                                  const QString& function_str);

// Deletes a scraper program that was created and never filled.
void clean_scraper_project_files(const QString& file_path);

// These fill in what a new scraper program leaves open, `anchor_attrs_by_pattern = []` and
// `stable_next_button_selector = None`. A text that is no Python literal becomes one.
Result<> set_anchor_attrs_in_script(const QString& file_path, const PythonValue& skulo_list);
Result<> set_next_button_selector_in_script(const QString& file_path,
                                            const PythonValue& next_page_locator);
