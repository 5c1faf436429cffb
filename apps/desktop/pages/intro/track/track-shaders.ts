/** Widens each line into a ribbon of one width on screen, however far away it is. */
export const VERTEX_SHADER = `#version 300 es
layout(location = 0) in vec2 previousPoint;
layout(location = 1) in vec2 ownPoint;
layout(location = 2) in vec2 nextPoint;
layout(location = 3) in float side;
uniform vec3 eye, forward, right, up;
uniform vec2 screen;
uniform float ribbonWidth;
out vec2 screenPosition;

const float FOCAL_LENGTH = 500.0;
const float NEAR = 2.0;
const float MITER_LIMIT = 3.0;
const float TINY = 0.001;

vec3 lift(vec2 point) { return vec3(point.x, 0.0, point.y); }
float depth(vec3 point) { return dot(point - eye, forward); }
vec2 quarterTurn(vec2 v) { return vec2(-v.y, v.x); }

vec3 ontoNearPlane(vec3 behind, vec3 ahead) {
  return mix(behind, ahead, (NEAR - depth(behind)) / max(depth(ahead) - depth(behind), 1e-6));
}

vec2 project(vec3 point) {
  vec3 relative = point - eye;
  return screen / 2.0 + vec2(dot(relative, right), -dot(relative, up)) * FOCAL_LENGTH / max(depth(point), NEAR);
}

vec2 tangentOf(vec2 arriving, vec2 leaving) {
  if (length(arriving) < TINY) return length(leaving) < TINY ? vec2(1.0, 0.0) : normalize(leaving);
  if (length(leaving) < TINY) return normalize(arriving);
  return normalize(normalize(arriving) + normalize(leaving));
}

void main() {
  vec3 previous = lift(previousPoint), own = lift(ownPoint), next = lift(nextPoint);
  if (depth(own) < NEAR) {
    if (depth(next) >= NEAR) own = ontoNearPlane(own, next);
    else if (depth(previous) >= NEAR) own = ontoNearPlane(own, previous);
    else {
      // Far outside the mask too, which discards what clipping leaves of its triangles.
      screenPosition = vec2(-9999.0);
      gl_Position = vec4(0.0, 0.0, -2.0, 1.0);
      return;
    }
  }
  if (depth(previous) < NEAR) previous = ontoNearPlane(previous, own);
  if (depth(next) < NEAR) next = ontoNearPlane(next, own);

  vec2 centre = project(own);
  vec2 leaving = project(next) - centre;
  vec2 miter = quarterTurn(tangentOf(centre - project(previous), leaving));
  float cosine = abs(dot(miter, quarterTurn(leaving) / max(length(leaving), TINY)));
  float stretch = min(cosine > 0.1 ? 1.0 / cosine : 1.0, MITER_LIMIT);

  screenPosition = centre + miter * side * ribbonWidth / 2.0 * stretch;
  gl_Position = vec4((2.0 * screenPosition / screen - 1.0) * vec2(1.0, -1.0), 0.0, 1.0);
}`;

/** Fades the lines out through an elliptical mask. Writes premultiplied colour. */
export const FRAGMENT_SHADER = `#version 300 es
precision highp float;
in vec2 screenPosition;
uniform vec2 screen;
out vec4 color;

const vec3 LINE_COLOR = vec3(202.0, 192.0, 192.0) / 255.0;
const vec2 MASK_CENTRE = vec2(0.5, 0.35);
const vec2 MASK_STRETCH = vec2(1.0, 0.7);
const float MASK_INNER = 0.45;
const float MASK_OUTER = 0.85;

void main() {
  float radius = MASK_OUTER * length(screen) / 2.0;
  float reach = length((screenPosition - MASK_CENTRE * screen) / MASK_STRETCH) / radius;
  float alpha = 1.0 - smoothstep(MASK_INNER / MASK_OUTER, 1.0, reach);
  if (alpha < 0.01) discard;
  color = vec4(LINE_COLOR * alpha, alpha);
}`;
