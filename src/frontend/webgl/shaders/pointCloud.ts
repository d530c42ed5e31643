/*
 * Draws measured points as square or round dots, sized either in pixels or by their spacing in the
 * world. For each draw command, the uniforms turn the branch's display settings and the geometry's
 * voxel size into a size with limits, a shape and a colour ratio. The vertex shader mixes the
 * colours and divides the world size by what a pixel covers at the point's depth. The fragment
 * shader then cuts round points out, and applies thematic colours, classification and clipping
 * before it writes the outputs.
 */
import { RealityModelDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import { PointCloudGeometry } from "#frontend/webgl/graphics/PointCloudGeometry.ts";
import type { DrawSnippet } from "./vertices.ts";

/** Measured points. */
export const pointCloud: DrawSnippet = {
  name: "pointCloud",
  drawUniforms: {
    /** The size of a point: in the world, or 0; in pixels, or the least and the largest size in pixels. */
    u_pointSize: [
      "vec3",
      (uniform, { command }) => {
        // A branch without reality settings gets the defaults; the other uniforms here fall back
        // the same way, so size, shape and colour stay consistent.
        const { pointCloud: settings } = command.branch.reality ?? RealityModelDisplaySettings.defaults;
        const { geometry } = command.primitive;
        // Zero means that no voxel size is known, which selects the size in pixels below even in
        // the other mode.
        const voxelSize = geometry instanceof PointCloudGeometry ? geometry.voxelSize : 0;
        // With equal limits, the shader's clamp turns the 0 into exactly `pixelSize`. Otherwise a
        // voxel of 0.02 at scale 1.5 gives 0.03, thus 3 pixels where one covers 0.01, if the
        // limits allow it. The least must not exceed the largest, as GLSL leaves such a clamp
        // undefined.
        if (settings.sizeMode === "pixel" || voxelSize <= 0) uniform.set3(0, settings.pixelSize, settings.pixelSize);
        else uniform.set3(voxelSize * settings.voxelScale, settings.minPixelsPerVoxel, settings.maxPixelsPerVoxel);
      },
    ],
    u_isRound: [
      "bool",
      (uniform, { command }) => {
        const { pointCloud: settings } = command.branch.reality ?? RealityModelDisplaySettings.defaults;
        // Any shape but "round" keeps the whole square that GL rasterizes for a point.
        uniform.setInt(settings.shape === "round" ? 1 : 0);
      },
    ],
    /** How much a colour that features are given covers that of the points. */
    u_overrideMix: [
      "float",
      (uniform, { command }) =>
        uniform.setFloat((command.branch.reality ?? RealityModelDisplaySettings.defaults).overrideColorRatio),
    ],
  },
  frameUniforms: {
    /** What a pixel shows of the world, at distance 1 in perspective views. */
    u_pixelSize: ["float", (uniform, { camera }) => uniform.setFloat(camera.pixelSize)],
  },
  vertex: /* glsl */ `
    in vec4 a_color;
    out vec4 v_color;

    void main() {
      uint featureIndex = getFeatureIndex(ivec2(0));
      Feature feature = readFeature(featureIndex);
      vec4 color = u_color.a < 0.0 ? a_color : u_color;
      if ((feature.flags & kRgb) != 0u) color.rgb = mix(color.rgb, feature.color.rgb, u_overrideMix);
      vec3 eyePosition = toEyeSpace(ivec2(0));
      gl_Position = isOmitted(feature) ? kNowhere : u_projection * vec4(eyePosition, 1.0);
      float pixel = u_pixelSize * (u_frustum.z > 0.0 ? max(-eyePosition.z, 1e-6) : 1.0) * u_frustum.w;
      gl_PointSize = clamp(u_pointSize.x / max(pixel, 1e-30), u_pointSize.y, u_pointSize.z) * u_frustum.w;
      #if OUTPUT <= 1
        color.rgb = applyViewColors(color.rgb);
      #endif
      #if THEMATIC
        v_ownColor = color.rgb;
        v_thematicPoint = eyePosition;
        v_thematicValue = getThematicValue(eyePosition, u_thematicAxis.xyz);
      #endif
      v_color = vec4(color.rgb, 1.0);
      setOutputs(eyePosition, featureIndex, feature);
    }`,
  fragment: /* glsl */ `
    in vec4 v_color;

    void main() {
      if (u_isRound && distance(gl_PointCoord, vec2(0.5)) > 0.5) discard;
      vec4 color = v_color;
      #if THEMATIC
        color.rgb = getThematicColor(v_ownColor).rgb;
      #endif
      #if CLASSIFIED
        color = classify(color, v_eyePosition);
        if (color.a <= 0.0) discard;
      #endif
      #if CLIP
        color = clipColor(color, v_eyePosition);
        if (color.a <= 0.0) discard;
      #endif
      writeOutputs(color, 2u);
    }`,
};
