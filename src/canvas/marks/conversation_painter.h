#pragma once

#include <QRectF>

class CanvasScene;
class QPainter;

// Paints a talk with an AI: questions with a bar beside them, answers, and their code on sheets.
void draw_conversation(CanvasScene& scene, QPainter& painter, const QRectF& exposed);
