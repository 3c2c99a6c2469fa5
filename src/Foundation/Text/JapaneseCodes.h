// Japanese text between the codes of PCs and of Unix systems, in place: the lengths are the same.
#pragma once

void ShiftJISToEUCInPlace(char* text, int n);
void EUCToShiftJISInPlace(char* text, int n);
