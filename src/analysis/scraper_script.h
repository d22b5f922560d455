#pragma once

#include "base/python_value.h"
#include "base/result.h"

// Changes to scraper programs of the user. The rest of the file stays as it is, with its line ends;
// when something fails, all of it does.

// Puts `function_str` in place of the first function whose header begins with `function_name`, such
// as "def read_page", which finds "async def read_page", too. Decorators stay. Functions that are
// indented like the new text go first. Waits for Python, as parse_python() does, so never call it
// on the window's thread.
Result<> replace_function_in_file(const QString& file_path, const QString& function_name,
                                  const QString& function_str);

// Deletes a scraper program that was created and never filled.
void clean_scraper_project_files(const QString& file_path);

// These fill in what a new scraper program leaves open, `anchor_attrs_by_pattern = []` and
// `stable_next_button_selector = None`. A text that is no Python literal becomes one.
Result<> set_anchor_attrs_in_script(const QString& file_path, const PythonValue& skulo_list);
Result<> set_next_button_selector_in_script(const QString& file_path,
                                            const PythonValue& next_page_locator);
