#include "platform/filter/capture_graph.h"

#include "platform/filter/registration.h"

namespace platform::filter {

std::unique_ptr<CaptureGraph> CaptureGraph::create(const Guid& classId, Receivers receivers) {
    auto library = FilterLibrary::load(filesOfClass(classId).library);
    if (!library) return nullptr;
    std::unique_ptr<CaptureGraph> graph(new CaptureGraph(std::move(*library), std::move(receivers)));
    graph->filter_ = graph->library_.createFilter(classId);
    if (!graph->filter_ || graph->filter_->GetPin(0, graph->pin_.receive()) != hresult::kOk) return nullptr;
    return graph;
}

CaptureGraph::~CaptureGraph() {
    if (!pin_) return;
    filter_->Stop();
    pin_->Disconnect();
}

HResult CaptureGraph::Receive(const MediaSample& sample) {
    if (receivers_.onSample) receivers_.onSample(sample);
    return hresult::kOk;
}

void CaptureGraph::EndOfStream(HResult reason) {
    if (receivers_.onEnd) receivers_.onEnd(reason);
}

HResult CaptureGraph::Reconnect(IPin& pin) {
    const HResult disconnected = pin.Disconnect();
    return disconnected < 0 ? disconnected : pin.Connect(*this, nullptr);
}

}  // namespace platform::filter
