#pragma once

// What kernels have typeset for them: as documents, pictures and texts, or only measured.
void InitConversionPackets();
