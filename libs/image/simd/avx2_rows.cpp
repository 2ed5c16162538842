// This file is compiled for AVX2.
#include "image/simd/vector_rows_body.h"

constinit const qorm::VectorRows qorm::kAvx2Rows = qorm::kRows;
