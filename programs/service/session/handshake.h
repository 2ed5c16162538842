#pragma once

namespace korva::vcam {

/// Somebody asks for something and waits until a picture shows it. Requests are numbered, and who begins to
/// make a picture takes the last number along: its answer holds for all requests up to that one. For one
/// thread at a time.
class Handshake {
public:
    int ask() { return ++asked_; }
    [[nodiscard]] int asked() const { return asked_; }
    [[nodiscard]] bool isOpen() const { return answered_ < asked_; }

    void answer(int request, bool isShown = true) {
        if (request < answered_) return;
        answered_ = request;
        isShown_ = isShown;
    }
    [[nodiscard]] bool isAnswered(int request) const { return answered_ >= request; }
    [[nodiscard]] bool isShown(int request) const { return isAnswered(request) && isShown_; }

private:
    int asked_ = 0;
    int answered_ = 0;
    bool isShown_ = false;
};

}  // namespace korva::vcam
