#include "video/subtitle_overlay.h"

SubtitleFont::SubtitleFont(const QString&, int) {}
SubtitleFont::~SubtitleFont() = default;
SubtitleOverlay::SubtitleOverlay(const DialogueEntry&, double, const RenderJobParams&,
                                 const SubtitleFont&, QSize) {}
void SubtitleOverlay::render_subtitle_frame(QImage&, double) const {}
