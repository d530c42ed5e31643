import type { DrawSnippet } from "./vertices.ts";

/** Lines at even heights on surfaces, see `ContourLines`. */
export const contours: DrawSnippet = {
  name: "contours",
  drawUniforms: {
    u_contourStyles: [
      "highp sampler2D",
      (uniform, { contours }) => contours && uniform.setTexture(contours.lines.styles),
    ],
    /** The group of each feature after 1, when features have different ones. */
    u_contourGroups: [
      "highp usampler2D",
      (uniform, { contours, frame }) => {
        // A number goes to `u_contourGroup`; a texture goes here, and `u_contourGroup` becomes -1,
        // which sends the vertex shader to the lookup. Texels hold the group plus 1, so 0 comes
        // out as -1 and `addContours` returns the colour unchanged. The line code texture fills
        // the sampler otherwise, as it has the unsigned type that the sampler needs; with a group
        // number the shader returns before reading it.
        const groups = contours?.groups;
        uniform.setTexture(typeof groups === "object" ? groups : frame.lineCodes);
      },
    ],
    /** The group of all features; -1 when they have different ones. */
    u_contourGroup: [
      "int",
      (uniform, { contours }) => uniform.setInt(typeof contours?.groups === "number" ? contours.groups : -1),
    ],
    u_contourUp: [
      "vec4",
      (uniform, { contours }) => {
        // The numbers form a plane equation in eye space: the first three are dotted with the
        // position and the fourth is added. The empty array just lets the destructuring pass
        // without contours.
        const [x, y, z, height] = contours?.lines.up ?? [];
        if (contours) uniform.set4(x, y, z, height);
      },
    ],
  },
  vertex: /* glsl */ `
    #if CONTOURED
      flat out int v_contourGroup;
      out float v_height;
      void setContours(vec3 eyePosition, uint featureIndex) {
        v_height = dot(u_contourUp.xyz, eyePosition) + u_contourUp.w;
        v_contourGroup = u_contourGroup;
        if (u_contourGroup >= 0) return;
        int width = textureSize(u_contourGroups, 0).x;
        int at = int(featureIndex);
        v_contourGroup = int(texelFetch(u_contourGroups, ivec2(at % width, at / width), 0).r) - 1;
      }
    #endif`,
  fragment: /* glsl */ `
    #if CONTOURED
      flat in int v_contourGroup;
      in float v_height;
      /* Returns the colour with the line that runs here; without alpha where only lines are drawn and none runs. */
      vec4 addContours(vec4 color) {
        /* How much the surface rises from one pixel to the next. */
        vec2 slope = vec2(dFdx(v_height), dFdy(v_height));
        if (v_contourGroup < 0) return color;
        int row = v_contourGroup * 4;
        vec3 group = texelFetch(u_contourStyles, ivec2(0, row), 0).xyz;
        float rise = max(length(slope), 1e-30);
        float at = v_height / group.x;
        float line = round(at);
        bool isMajor = abs(line - round(line / group.y) * group.y) < 0.5;
        vec4 style = texelFetch(u_contourStyles, ivec2(0, row + (isMajor ? 1 : 2)), 0);
        float width = style.w * u_frustum.w;
        float spacing = group.x / rise;
        float coverage = clamp(width * 0.5 + 0.5 - abs(at - line) * spacing, 0.0, 1.0);
        /* Level surfaces have no lines. Where lines would lie on top of each other they fade away. */
        if (spacing > 20000.0) coverage = 0.0;
        coverage *= clamp(spacing * (isMajor ? group.y : 1.0) / width - 1.0, 0.0, 1.0);
        vec4 patterns = texelFetch(u_contourStyles, ivec2(0, row + 3), 0);
        vec2 halves = isMajor ? patterns.xy : patterns.zw;
        uint pattern = (uint(halves.x) << 16u) | uint(halves.y);
        float along = abs(slope.x) > abs(slope.y) ? gl_FragCoord.y : gl_FragCoord.x;
        if (((pattern >> (uint(along / u_frustum.w) & 31u)) & 1u) == 0u) coverage = 0.0;
        if (group.z == 0.0) return coverage < 0.5 ? vec4(0.0) : vec4(style.rgb, color.a);
        return vec4(mix(color.rgb, style.rgb, coverage), color.a);
      }
    #endif`,
};
