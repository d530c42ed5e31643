/*
 * Draws a planar grid on a polygon by computing its lines per pixel. The vertex shader turns the
 * position into two grid coordinates whose whole numbers are the lines, and sinks the depth a
 * little. The fragment shader takes the greatest alpha of plane, lines and stronger lines, then
 * fades it by nearness to the viewer.
 */
import { getDeepestOffset } from "#frontend/webgl/frame/surfaceOrder.ts";
import { GridGeometry } from "#frontend/webgl/graphics/GridGeometry.ts";
import type { DrawSnippet } from "./vertices.ts";

/** The lines of a planar grid, on one polygon. */
export const grid: DrawSnippet = {
  name: "grid",
  frameUniforms: {
    /** What is taken off the depth in clip space, so that surfaces in the plane of a grid hide it. For one seen head-on. */
    u_gridSinking: [
      "float",
      (uniform, { projection, camera }) => {
        // An orthographic matrix has 0 at index 11, and there clip depth changes with eye z by
        // index 10. In perspective, index 14 times a small number s shifts the depth about as much
        // as a move of s times the distance, so one value suits near and far vertices. The shader
        // divides it by the cosine of the viewing angle, held at 0.05 or more, so the shift grows
        // at most twentyfold.
        const toClip = projection[11] === 0 ? projection[10] : projection[14];
        uniform.setFloat(toClip * (getDeepestOffset(camera) + 0.5 * camera.pixelSize));
      },
    ],
  },
  drawUniforms: {
    /** See `GridGeometry.axes`. */
    u_gridAxes: [
      "vec4[2]",
      (uniform, { command }) => {
        // Both vec4s hold a direction and an offset; the shader dots the position with the one and
        // adds the other.
        const { geometry } = command.primitive;
        if (geometry instanceof GridGeometry) uniform.setVec4s(geometry.axes);
      },
    ],
    /** Alpha of the plane, its lines and its stronger lines; lines from one stronger one to the next. */
    u_gridStyle: [
      "vec4",
      (uniform, { command }) => {
        const { geometry } = command.primitive;
        if (!(geometry instanceof GridGeometry)) return;
        // Transparencies turn into alphas, so 0.7 gives 0.3. With 10 grids per reference,
        // coordinate 20 is divided to 2, a whole number, and gets a stronger line; 0 leaves
        // stronger lines out.
        const { planeTransparency, lineTransparency, refTransparency } = geometry.transparency;
        uniform.set4(1 - planeTransparency, 1 - lineTransparency, 1 - refTransparency, geometry.gridsPerRef);
      },
    ],
  },
  vertex: /* glsl */ `
    out vec2 v_grid;
    out float v_nearness;

    void main() {
      vec3 position = readPosition(findVertex(gl_VertexID));
      v_grid = vec2(dot(u_gridAxes[0].xyz, position) + u_gridAxes[0].w, dot(u_gridAxes[1].xyz, position) + u_gridAxes[1].w);
      vec3 eyePosition = (u_modelView * vec4(position, 1.0)).xyz;
      v_nearness = u_frustum.z > 0.0 ? getDepthFraction(eyePosition.z) : 1.0;
      /* Seen from above, all of it lies at the rear. */
      vec3 normal = normalize(mat3(u_modelView) * cross(u_gridAxes[0].xyz, u_gridAxes[1].xyz));
      v_nearness = max(v_nearness, smoothstep(0.5, 0.9, abs(normal.z)));
      gl_Position = u_projection * vec4(eyePosition, 1.0);
      /* Paving and the like are drawn a little farther away than they lie. */
      gl_Position.z -= u_gridSinking / max(abs(dot(normal, getToEye(eyePosition))), 0.05);
      setOutputs(eyePosition, 0u, readFeature(0u));
    }`,
  fragment: /* glsl */ `
    in vec2 v_grid;
    in float v_nearness;

    /* How much of a pixel the nearest lines cover. Lines that get closer than a few pixels fade away. */
    float getLines(vec2 at, vec2 pixel) {
      vec2 distance = abs(fract(at - 0.5) - 0.5) / pixel;
      vec2 lines = clamp(1.0 - distance, 0.0, 1.0) * clamp(1.5 - pixel * 6.0, 0.0, 1.0);
      return max(lines.x, lines.y);
    }

    void main() {
      #if CLIP
        if (getClipDistance(v_eyePosition) < 0.0) discard;
      #endif
      vec2 pixel = max(fwidth(v_grid), vec2(1e-6));
      float alpha = max(u_gridStyle.x, getLines(v_grid, pixel) * u_gridStyle.y);
      if (u_gridStyle.w > 0.0) alpha = max(alpha, getLines(v_grid / u_gridStyle.w, pixel / u_gridStyle.w) * u_gridStyle.z);
      /* It fades away towards the rear of the view, where it would end in a hard line. */
      writeOutputs(vec4(u_color.rgb, alpha * smoothstep(0.0, 0.6, v_nearness)), 2u);
    }`,
};
