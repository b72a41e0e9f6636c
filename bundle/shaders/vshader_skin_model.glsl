#ifdef GL_ES
precision mediump int;
precision mediump float;
#endif

uniform mat4 mvp_matrix;
uniform mat4 model_matrix;

attribute vec4 a_position;
attribute vec2 a_texcoord;

varying vec2 v_texcoord;

void main()
{
    gl_Position = mvp_matrix * model_matrix * a_position;
    // Reverses the depth, as the projection has the greatest depth at the near plane.
    gl_Position.z = gl_Position.w - gl_Position.z;
    v_texcoord = a_texcoord;
}
