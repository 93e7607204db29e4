/**
 * GLSL for the surface and for the dots that mark its points. The surface's vertex stage hands on
 * slope, design place and normal, and the fragment stage blends them per pixel: tint first, then
 * the ink of the design, then light. The normal stays in the surface's own space, so the shadows
 * don't move when the view turns. A picture box of zero width switches the design off.
 */
export const SURFACE_VERTEX = /* glsl */ `
attribute float slope;
attribute vec2 design;
varying float steepness;
varying vec2 place;
varying vec3 upright;

void main() {
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  steepness = slope;
  place = design;
  upright = normal;
}
`

/** Grey paper, red where it is steep, and the design on it. */
export const SURFACE_FRAGMENT = /* glsl */ `
uniform float steep;
uniform sampler2D picture;
uniform vec4 pictureBox;
varying float steepness;
varying vec2 place;
varying vec3 upright;

// From the left, and low: a gentle hill is seen by its shadow.
const vec3 LIGHT = vec3(-0.6, 0.6, -0.53);

void main() {
  vec4 tint = steepness > steep ? vec4(0.765, 0.0, 0.0, 0.7) : vec4(0.454, 0.478, 0.478, 0.45);
  vec3 color = mix(vec3(0.96), tint.rgb, tint.a);
  vec2 at = (place - pictureBox.xy) / pictureBox.zw;
  if (pictureBox.z > 0.0 && all(greaterThanEqual(at, vec2(0.0))) && all(lessThanEqual(at, vec2(1.0)))) {
    vec4 ink = texture2D(picture, at);
    // Thin lines stay visible from afar.
    color = mix(color, ink.rgb, 1.0 - pow(1.0 - ink.a, 4.0));
  }
  vec3 outward = normalize(upright) * (gl_FrontFacing ? 1.0 : -1.0);
  gl_FragColor = vec4(color * (0.45 + 0.9 * max(dot(outward, LIGHT), 0.2)), 1.0);
}
`

/** Dots of one size at any zoom, a little nearer than the surface on which they lie. */
export const MARKER_VERTEX = /* glsl */ `
attribute float chosen;
uniform float size;
varying float isChosen;

void main() {
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  gl_Position.z -= 0.01;
  gl_PointSize = size * (1.0 + 0.4 * chosen);
  isChosen = chosen;
}
`

/**
 * A point is drawn as a square, so what lies beyond half its side is thrown away to leave a disc.
 * The rim starts at 0.36: a dot of 9 pixels is coloured for 3.24 pixels from its middle, and dark
 * for the last 1.26.
 */
export const MARKER_FRAGMENT = /* glsl */ `
varying float isChosen;

void main() {
  float distance = length(gl_PointCoord - 0.5);
  if (distance > 0.5) discard;
  vec3 color = isChosen > 0.5 ? vec3(0.0, 0.69, 1.0) : vec3(1.0);
  gl_FragColor = vec4(distance > 0.36 ? vec3(0.3) : color, 1.0);
}
`
