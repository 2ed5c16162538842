#pragma once

#include "service/beauty/gl/gl_api.h"

/// The calls by which the service drives a beauty engine. A bought engine can stand behind them; the one here
/// is our own (effects/beauty). Each returns 0, or one of the errors below.
///
/// An effect is put together from nodes, which are named by paths and have numbers under keys. The calls that
/// change nodes need no GL context; all others with a handle need the one in which it was made.

struct BeautyEngine;
using bef_effect_handle_t = BeautyEngine*;

inline constexpr int kEngineBadArgument = 1;
inline constexpr int kEngineNotReady = 2;  ///< A call that must come first is missing, or it has failed.
inline constexpr int kEngineGlFailed = 3;

/// These two come first, and hold for the engines that are made afterwards.
int bef_effect_ai_load_egl_library_with_func(gl::Resolver resolver);
int bef_effect_ai_load_glesv2_library_with_func(gl::Resolver resolver);

int bef_effect_ai_create(bef_effect_handle_t* handle);
void bef_effect_ai_destroy(bef_effect_handle_t handle);
/// 1 is OpenGL ES.
int bef_effect_ai_set_render_api(bef_effect_handle_t handle, int api);
int bef_effect_ai_init(bef_effect_handle_t handle, int width, int height, const char* modelFolder,
                       const char* device);
/// Mode 1 lets all nodes work together. It fails for an engine that can't draw.
int bef_effect_ai_composer_set_mode(bef_effect_handle_t handle, int mode, int order);

/// Replaces the nodes. One that stays keeps its numbers.
int bef_effect_ai_composer_set_nodes(bef_effect_handle_t handle, const char* const* paths, int count);
int bef_effect_ai_composer_set_nodes_with_tags(bef_effect_handle_t handle, const char* const* paths,
                                               const char* const* tags, int count);
int bef_effect_ai_composer_remove_nodes(bef_effect_handle_t handle, const char* const* paths, int count);
/// The value is a strength from 0 to 1.
int bef_effect_ai_composer_update_node(bef_effect_handle_t handle, const char* path, const char* key,
                                       float value);

/// For each picture, in this order. The textures are RGBA of this size.
int bef_effect_ai_set_width_height(bef_effect_handle_t handle, int width, int height);
int bef_effect_ai_algorithm_texture(bef_effect_handle_t handle, GLuint input, double seconds);
int bef_effect_ai_process_texture(bef_effect_handle_t handle, GLuint input, GLuint output, double seconds);
