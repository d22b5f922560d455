#include "browser/page_highlighter.h"

PageHighlighter::PageHighlighter(int /*port*/) {}
PageHighlighter::~PageHighlighter() = default;
void PageHighlighter::start(const HighlightWords& /*words*/) { is_on_ = true; }
void PageHighlighter::stop() { is_on_ = false; }
