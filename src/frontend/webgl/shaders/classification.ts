import { SpatialClassifierInsideDisplay } from "#common/display/SpatialClassifiers.ts";
import { setColor } from "./setColor.ts";
import type { DrawSnippet } from "./vertices.ts";

/** Colours surfaces by the elements that they lie within, and cuts holes into them, see `Classification`. */
export const classification: DrawSnippet = {
  name: "classification",
  frameUniforms: {
    u_insideHilite: ["vec4", (uniform, { plan }) => setColor(uniform, plan.hiliteSettings.color)],
  },
  drawUniforms: {
    u_classifierColor: ["highp sampler2D", (uniform, { classification: map }) => map && uniform.setTexture(map.color)],
    u_classifierMarks: ["highp sampler2D", (uniform, { classification: map }) => map && uniform.setTexture(map.marks)],
    u_mask: ["highp sampler2D", (uniform, { classification: map }) => map && uniform.setTexture(map.mask ?? map.color)],
    /** `SpatialClassifierInsideDisplay`, `SpatialClassifierOutsideDisplay`, `ClassificationKind`. */
    u_classifier: [
      "ivec3",
      (uniform, { classification: map }) =>
        map && uniform.setInt3(map.inside ?? SpatialClassifierInsideDisplay.On, map.outside, map.kind),
    ],
    /** 1 to cut out what is below the mask, -1 all else, 0 for no mask; and how much the holes let through. */
    u_maskMode: [
      "vec2",
      (uniform, { classification: map }) =>
        uniform.set2(map?.mask ? (map.maskSettings?.invert ? -1 : 1) : 0, 1 - (map?.maskSettings?.transparency ?? 0)),
    ],
    u_eyeToClassifier: ["mat4", (uniform, { classification: map }) => map && uniform.setMatrix4(map.eyeToMap)],
    u_classifierBase: ["uint", (uniform, { classifierBase }) => uniform.setUint(classifierBase)],
  },
  fragment: /* glsl */ `
    #if CLASSIFIED
      /* The element that the point lies within: its number, and whether it is hilited, flashed and emphasized. */
      vec4 g_marks = vec4(0.0);

      /* Thresholds for a pattern of pixels that lets through as much as something transparent would. */
      float getThreshold() {
        ivec2 at = ivec2(gl_FragCoord.xy) & 3;
        int order = (((at.x ^ at.y) & 1) << 3) | ((at.y & 1) << 2) | (((at.x ^ at.y) & 2)) | ((at.y & 2) >> 1);
        return (float(order) + 0.5) / 16.0;
      }

      /* Returns the colour of a point by what it lies within; without alpha where it isn't drawn. */
      vec4 classify(vec4 color, vec3 eyePosition) {
        vec2 at = (u_eyeToClassifier * vec4(eyePosition, 1.0)).xy;
        bool isInMap = at.x >= 0.0 && at.y >= 0.0 && at.x < 1.0 && at.y < 1.0;
        vec4 element = vec4(0.0);
        if (u_classifier.z == 1) {
          element = texelFetch(u_classifierColor, ivec2(gl_FragCoord.xy), 0);
          float count = round(element.a);
          element = count == 0.0 ? vec4(0.0) : element / count;
          if (count != 0.0) g_marks = texelFetch(u_classifierMarks, ivec2(gl_FragCoord.xy), 0) / count;
        } else if (isInMap) {
          element = textureLod(u_classifierColor, at, 0.0);
          if (u_classifier.z == 0) {
            g_marks = texelFetch(u_classifierMarks, ivec2(at * vec2(textureSize(u_classifierMarks, 0))), 0);
          }
        }
        if (u_maskMode.x != 0.0) {
          bool isBelow = isInMap && textureLod(u_mask, at, 0.0).a > 0.0;
          if (isBelow == (u_maskMode.x > 0.0) && u_maskMode.y > getThreshold()) return vec4(0.0);
        }
        if (u_classifier.z == 2) return vec4(element.rgb + color.rgb * (1.0 - element.a), color.a);

        int display = element.a > 0.0 ? u_classifier.x : u_classifier.y;
        if (display == 0) return vec4(0.0);
        if (display == 2) return vec4(color.rgb * 0.6, color.a);
        if (display == 3) return vec4(mix(color.rgb, u_insideHilite.rgb, 0.6), color.a);
        if (display != 4) return color;
        /* What can be seen on the surface stays, as light and dark. */
        float brightness = dot(color.rgb, vec3(0.3, 0.59, 0.11));
        return vec4(element.rgb * mix(0.5, 1.0, brightness), color.a);
      }
    #endif`,
};
