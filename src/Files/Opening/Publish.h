// Copies of notebooks for people who only read them: a file for the viewer, which nobody changes by accident.
#pragma once

void InitPublishing();
