#include <cstdio>
#include <ctime>

/// Tells the seconds of processor time that passed before it was called.
int main() {
    std::printf("%.6f\n", static_cast<double>(std::clock()) / CLOCKS_PER_SEC);
}
