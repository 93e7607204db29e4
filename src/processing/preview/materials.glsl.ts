/** The colour of a move, from the power and the command with which the head arrives at its end. */
const MOVE = /* glsl */ `
uniform bool showTravel;
varying vec4 moveColor;
varying float reached;

bool works(float command) {
  return command == 1.0 || command == 25.0;
}

float greyOf(float power) {
  return floor((1.0 - clamp(power, 0.0, 1000.0) / 1000.0) * 255.0) / 255.0;
}

vec4 colorOf(float power, float command) {
  float opacity = command == 0.0 ? 0.3 : command == 1.0 && power == 0.0 ? 0.0 : 1.0;
  if (!works(command)) return showTravel ? vec4(1.0, 0.0, 0.0, opacity) : vec4(0.0);
  if (power <= 1000.0) return vec4(vec3(greyOf(power)), opacity);
  float color = power - 1001.0;
  return vec4(vec3(floor(color / 65536.0), floor(mod(color, 65536.0) / 256.0), mod(color, 256.0)) / 255.0, opacity);
}
`

const POINTWISE = /* glsl */ `
attribute float travelled;
attribute float power;
attribute float command;
${MOVE}`

export const SEGMENT_VERTEX = /* glsl */ `${POINTWISE}
void main() {
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  reached = travelled;
  moveColor = colorOf(power, command);
}
`

export const DOT_VERTEX = /* glsl */ `${POINTWISE}
uniform float maxDistance;

void main() {
  vec4 place = modelViewMatrix * vec4(position, 1.0);
  gl_Position = projectionMatrix * place;
  gl_PointSize = 1.0;
  reached = travelled;
  float nearness = exp(-abs(place.z) / maxDistance * max(1.0, maxDistance / 200.0));
  moveColor = works(command) ? vec4(vec3(greyOf(power)), nearness) : colorOf(power, command);
}
`

/** Shows the path as far as the head has come, to the middle of a move. */
export const PATH_FRAGMENT = /* glsl */ `
uniform float clipDistance;
varying vec4 moveColor;
varying float reached;

void main() {
  if (reached >= clipDistance) discard;
  gl_FragColor = moveColor;
}
`

/** A line of a picture. Its row of shades is a part of one long list: first place and number. */
export const BAND_VERTEX = /* glsl */ `
attribute float travelled;
attribute float share;
attribute vec2 row;
varying float reached;
varying float along;
flat varying vec2 shadeRow;

void main() {
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  reached = travelled;
  along = share;
  shadeRow = row;
}
`

/** From afar a pixel shows the mean of the shades that lie in it. */
export const BAND_FRAGMENT = /* glsl */ `
uniform sampler2D shades;
uniform float clipDistance;
varying float reached;
varying float along;
flat varying vec2 shadeRow;

float shadeAt(float share) {
  int index = int(shadeRow.x + clamp(floor(share * shadeRow.y), 0.0, shadeRow.y - 1.0));
  int width = textureSize(shades, 0).x;
  return texelFetch(shades, ivec2(index % width, index / width), 0).r;
}

void main() {
  float pixel = fwidth(along);
  if (reached >= clipDistance) discard;
  float sum = 0.0;
  for (float part = -0.375; part < 0.5; part += 0.25) sum += shadeAt(along + part * pixel);
  gl_FragColor = vec4(vec3(sum / 4.0), 1.0);
}
`

/** A picture as far as it is printed. */
export const PRINT_VERTEX = /* glsl */ `
attribute float travelled;
varying vec2 place;
varying float reached;

void main() {
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  place = uv;
  reached = travelled;
}
`
export const PRINT_FRAGMENT = /* glsl */ `
uniform sampler2D picture;
uniform float clipDistance;
varying vec2 place;
varying float reached;

void main() {
  if (reached >= clipDistance) discard;
  gl_FragColor = texture2D(picture, place);
}
`

/**
 * Wide lines keep the shape that the library gives them; colour and end are ours. From afar they are a little wider than a
 * pixel: thinner ones would vanish in parts.
 */
export const wideLineVertex = (shape: string): string => /* glsl */ `
attribute float travelledStart;
attribute float travelledEnd;
attribute float power;
attribute float command;
varying float shownWidth;
${MOVE}
${shape.replace('void main()', 'void placeLine()').replace('linewidth * 0.5', 'shownWidth * 0.5')}

void main() {
  float away = -(modelViewMatrix * vec4(instanceStart, 1.0)).z;
  shownWidth = max(linewidth, 3.0 * away / (projectionMatrix[1][1] * resolution.y));
  placeLine();
  reached = position.y < 0.5 ? travelledStart : travelledEnd;
  moveColor = colorOf(power, command);
}
`

export const wideLineFragment = (shape: string): string => /* glsl */ `
uniform float clipDistance;
varying vec4 moveColor;
varying float reached;
varying float shownWidth;
${shape.replace('void main()', 'void shapeLine()').replace('len / linewidth', 'len / shownWidth')}

void main() {
  shapeLine();
  if (reached > clipDistance || moveColor.a <= 0.0) discard;
  gl_FragColor = moveColor;
}
`
