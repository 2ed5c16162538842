house_shaders(effects HEADER chroma_key_shaders.h NAMESPACE qorm::key_kernels SHADERS
    kYuvToBgra       yuv_to_bgra.comp
    kChromaDistance  chroma_distance.comp
    kDistanceBlur    distance_blur.comp
    kLumaMap         luma_map.comp
    kAlphaMap        alpha_map.comp
    kEdgeMask        edge_mask.comp
    kKeyComposite    composite.comp
    kBgraToYuv       bgra_to_yuv.comp)
