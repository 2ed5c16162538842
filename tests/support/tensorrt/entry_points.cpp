#include "support/tensorrt/stand_in.h"

using namespace vexa::trt;

extern "C" {

Builder* createInferBuilder_INTERNAL(ILogger&) {
    return stand_in::createBuilder();
}
Runtime* createInferRuntime_INTERNAL(ILogger&) {
    return stand_in::createRuntime();
}
Parser* createNvOnnxParser_INTERNAL(NetworkDefinition& network, ILogger&) {
    return stand_in::createParser(network);
}
Cuda* vexaCudaRuntime() {
    return stand_in::cuda();
}
void getPluginRegistry() {}
}
