// This file is compiled for SSE4.1.
#include "image/simd/vector_rows_body.h"

constinit const qorm::VectorRows qorm::kSse41Rows = qorm::kRows;
