#ifdef GL_ES
precision mediump int;
precision mediump float;
#endif

uniform sampler2D texture;

varying vec2 v_texcoord;

void main()
{
    vec4 color = texture2D(texture, v_texcoord);
    if (color.a < 0.1)
        discard; // a transparent pixel would hide those behind it
    gl_FragColor = color;
}
