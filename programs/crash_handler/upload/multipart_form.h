#pragma once

#include <map>
#include <string>

namespace crashpad {

/// The body of a request of the type multipart/form-data. A field that is set again loses its former content.
class MultipartForm {
public:
    MultipartForm();

    void setText(const std::string& name, const std::string& text);
    void setFile(const std::string& name, const std::string& fileName, const std::string& content);

    [[nodiscard]] std::string contentType() const { return "multipart/form-data; boundary=" + boundary_; }
    [[nodiscard]] std::string body() const;

private:
    std::string boundary_;
    std::map<std::string, std::string> parts_;  ///< Each with its headers, by the field's name.
};

}  // namespace crashpad
