// Files that the networks and the trackers load. Each reader gets each input.
#include "effects/system_contex.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "media/probe_archive.h"
#include "support/scratch_pc.h"
#include "tracking/faces/simple_database.h"
#include "vision/models/model_dencrypt.h"
#include "vision/models/model_form.h"
#include "vision/models/model_tables.h"

namespace {

// Used twice: as a sample for the readers of key files, and as the file from which tryInput builds
// the cipher that decrypts the inputs.
const std::string kKeys =
    R"({"digit_shift": 3, "lower_shift": 2, "upper_shift": 25, "keys": ["312cbaZAYccccccccccccccccccccccc"]})";

}  // namespace

// The scratch folder goes when this function returns, so each written file is read back into a
// string before that. The last two samples are built by hand, byte by byte.
std::vector<std::string> samples() {
    const ScratchPc pc;
    const std::string faces = pc.folder() / "faces";
    vexa::face_recognition::SimpleDatabase database(2);
    database.Insert("somebody", {0.5F, 0.25F});
    LOG_CHECK(database.Save(faces) == 0);
    hwcodec::ProbeArchive probe(pc.folder());
    probe.tasks = {{hwcodec::ProbeTask::EncoderH264, hwcodec::ProbeTaskState::Done}};
    LOG_CHECK(probe.Store() == 0);
    Util::SystemContex::WriteBokehTestResult(10, 30);
    return {kKeys,
            files::read(faces).value(),
            files::read(probe.path).value(),
            files::read(Util::SystemContex::bokehTestFile()).value(),
            R"({"model_config": [{"id": 900, "mnn_model": {"model": "a.kor", "memory": 5}}]})",
            std::string(4000, 'a') + '\0',
            std::string(17, '\0') + "mask" + std::string("\x11\0\0\0\0\0\0\0\x80", 9)};
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    // The name matters, because the ProbeArchive below is given only the folder and not this path.
    const std::filesystem::path file = pc.folder() / "probe.json";
    pc.write(file, std::string(input));

    pc.write("keys.json", kKeys);
    static const vexa::ModelDencrypt cipher(pc.folder() / "keys.json");
    // Begins with one byte, so that a failed decryption can be seen to leave the size at 1. That
    // byte is also why the limit below is one above the input's size: an empty input that fails
    // gives 1 <= 0 + 1.
    std::vector<std::uint8_t> model{1};
    LOG_CHECK(cipher.DecryptModel(file, model) == 0 || model.size() == 1);
    LOG_CHECK(model.size() <= input.size() + 1);
    // Here the input is itself the key file; building the object is the whole trial.
    const vexa::ModelDencrypt otherKeys(file);
    static vexa::ModelForm form;
    form.SetAndroidMap(std::string(input));

    vexa::face_recognition::SimpleDatabase faces(2);
    if (faces.Load(file) == 0) {
        vexa::face_recognition::SearchResult found;
        faces.Search({0.5F, 0.25F}, found);
        // Saves under another name, so that the readers below still find the input.
        LOG_CHECK(faces.Save(pc.folder() / "faces") == 0 && faces.Load(pc.folder() / "faces") == 0);
    }
    hwcodec::ProbeArchive probe(pc.folder());
    if (probe.Load() == 0) LOG_CHECK(probe.Store() == 0 && probe.Load() == 0);
    Util::SystemContex::GetBokenSupportInfoFromBokehTestJsonFile(file);
    Util::SystemContex::GetGPUNameListFromBokehTestJsonFile(file);
}
