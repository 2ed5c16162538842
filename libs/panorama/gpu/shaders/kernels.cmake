house_shaders(panorama NAMESPACE qorm::panorama_kernels SHADERS
    kMask          "mask.comp"
    kMapSpherical  "map.comp -DSPHERICAL"
    kMapPlane      "map.comp"
    kWarpRgba      "warp.comp"
    kWarpYuv       "warp.comp -DYUV")
