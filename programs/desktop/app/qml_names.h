#pragma once

namespace Webcam {

class Program;

/// Tells QML every name by which views reach the program's objects and types. Before the first view is
/// loaded.
void registerQmlNames(Program& program);

}  // namespace Webcam
