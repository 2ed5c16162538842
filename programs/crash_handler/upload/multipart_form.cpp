#include "crash_handler/upload/multipart_form.h"

#include "diagnostics/uuid.h"
#include "platform/system/http.h"

namespace crashpad {
namespace {

std::string quoted(const std::string& name) {
    return '"' + platform::http::escaped(name) + '"';
}

std::string disposition(const std::string& name) {
    return "Content-Disposition: form-data; name=" + quoted(name);
}

}  // namespace

MultipartForm::MultipartForm() : boundary_("MultipartBoundary-" + UUID::random().ToString()) {}

void MultipartForm::setText(const std::string& name, const std::string& text) {
    parts_[name] = disposition(name) + "\r\n\r\n" + text;
}

void MultipartForm::setFile(const std::string& name, const std::string& fileName,
                            const std::string& content) {
    parts_[name] = disposition(name) + "; filename=" + quoted(fileName) +
                   "\r\nContent-Type: application/octet-stream\r\n\r\n" + content;
}

std::string MultipartForm::body() const {
    std::string body;
    for (const auto& [name, part] : parts_)
        body.append("--" + boundary_ + "\r\n").append(part).append("\r\n");
    return body + "--" + boundary_ + "--\r\n";
}

}  // namespace crashpad
