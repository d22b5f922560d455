#include "canvas/layout/token_spans.h"

namespace {

void add_token(QList<TokenSpan>& spans, const TokenSpan& token, const QList<TokenSpan>& pictures) {
  for (const TokenSpan& picture : pictures) {
    if (token.start == picture.start) spans += picture;
    if (token.end <= picture.start || token.start >= picture.end) continue;
    if (token.start >= picture.start && token.end <= picture.end) return;

    if (token.start < picture.start)
      spans += {token.start, picture.start, token.text.left(picture.start - token.start)};
    const TokenSpan cut_picture{picture.start, picture.end,
                                picture.text.left(picture.end - picture.start)};
    const bool goes_on = picture.end < token.end;
    if (!goes_on || !spans.contains(cut_picture)) spans += cut_picture;
    if (goes_on) spans += {picture.end, token.end, token.text.mid(picture.end - token.start)};
    return;
  }
  spans += token;
}

}  // namespace

QList<TokenSpan> split_token_spans_at_pictures(const QList<TokenSpan>& token_boundaries,
                                               const QList<TokenSpan>& pic_boundaries) {
  QList<TokenSpan> spans;
  for (const TokenSpan& token : token_boundaries) add_token(spans, token, pic_boundaries);
  spans.removeIf([](const TokenSpan& span) { return span.text.isEmpty(); });
  return spans;
}
