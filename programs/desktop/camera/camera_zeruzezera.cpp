#include "desktop/camera/camera_zeruzezera.h"

#include "moc_camera_zeruzezera.cpp"
