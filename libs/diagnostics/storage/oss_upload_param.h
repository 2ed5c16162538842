#pragma once

#include <array>
#include <string>

namespace oss {

/// The temporary credential for one upload, and where the upload goes. None of it may reach a log.
struct OssUploadParam {
    std::string accessKeyId;
    std::string accessKeySecret;
    std::string securityToken;
    std::string bucket;
    std::string endpoint;
    std::string key;
    std::string region;
    std::string url;  ///< Of the object, once it is stored.
};

/// Of the credential service, below the origin of the maker's open services.
inline constexpr char kCredentialPath[] = "/app/service/common/info";

struct ReplyMember {
    const char* name;
    std::string OssUploadParam::*field;
};

/// What "data" must hold in the reply of the credential service.
inline constexpr std::array<ReplyMember, 8> kReplyMembers{{
    {"accessKeyId", &OssUploadParam::accessKeyId},
    {"accessKeySecret", &OssUploadParam::accessKeySecret},
    {"bucket", &OssUploadParam::bucket},
    {"endpoint", &OssUploadParam::endpoint},
    {"key", &OssUploadParam::key},
    {"region", &OssUploadParam::region},
    {"securityToken", &OssUploadParam::securityToken},
    {"url", &OssUploadParam::url},
}};

}  // namespace oss
