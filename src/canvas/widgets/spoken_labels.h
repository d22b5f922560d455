#pragma once

// The numbers by which lines and folders are chosen with the voice. Speech has nine numbers in each
// ten up to 60, so a list that is numbered has nine places for each of them.

constexpr int label_places = 55;

constexpr int label_at(int place) {
  return place < 9 ? place + 1 : place + 11 + (place / 9 < 5 ? place / 9 : 5);
}

// The others are spoken commands of their own, so their places stay empty.
constexpr bool is_for_lines(int label) {
  return label > 0 && !(31 <= label && label <= 39) && label != 55;
}

// -1 for a number that no place has.
constexpr int place_of_label(int label) {
  for (int place = 0; place < label_places; ++place)
    if (label_at(place) == label) return is_for_lines(label) ? place : -1;
  return -1;
}
