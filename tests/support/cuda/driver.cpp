// Stands in for NVIDIA's driver: two cards, of which the second has failed.
#include <cstring>

extern "C" {

int cuInit(unsigned) {
    return 0;
}
int cuDeviceGetCount(int* devices) {
    *devices = 2;
    return 0;
}
int cuDeviceGet(int* device, int index) {
    *device = index + 7;
    return 0;
}
int cuDeviceGetName(char* name, int room, int device) {
    std::strncpy(name, "NVIDIA GeForce GT 710", static_cast<std::size_t>(room));
    return device == 7 ? 0 : 999;
}
int cuDeviceGetAttribute(int* value, int attribute, int) {
    *value = attribute == 75 ? 3 : attribute == 76 ? 5 : 0;
    return 0;
}
}
