import type { DrawSnippet } from "./vertices.ts";

/** Colours surfaces by values, such as heights, see `ThematicColors`. */
export const thematic: DrawSnippet = {
  name: "thematic",
  drawUniforms: {
    u_gradient: ["sampler2D", (uniform, { thematic }) => thematic && uniform.setTexture(thematic.gradient)],
    u_sensors: ["highp sampler2D", (uniform, { thematic }) => thematic && uniform.setTexture(thematic.sensors)],
    /** `ThematicDisplayMode`, `ThematicGradientMode`, steps, sensors. */
    u_thematicModes: [
      "ivec4",
      (uniform, { thematic }) => {
        if (!thematic) return;
        const { displayMode, gradientSettings, sensorSettings } = thematic.display;
        const { mode, stepCount } = gradientSettings;
        uniform.setInt4(displayMode, mode, stepCount, sensorSettings.sensors.length);
      },
    ],
    u_thematicAxis: [
      "vec4",
      (uniform, { thematic }) => {
        if (thematic) uniform.set4(thematic.axis[0], thematic.axis[1], thematic.axis[2], thematic.origin);
      },
    ],
    /** The values of the first and the last colour, how much of the surface's own colour stays, how far sensors reach. */
    u_thematicRange: [
      "vec4",
      (uniform, { thematic }) => {
        if (!thematic) return;
        const { range, gradientSettings, sensorSettings } = thematic.display;
        const { low, high } = range.isNull ? { low: 0, high: 1 } : range;
        uniform.set4(low, high, gradientSettings.colorMix, sensorSettings.distanceCutoff);
      },
    ],
  },
  vertex: /* glsl */ `
    #if THEMATIC
      out vec3 v_ownColor;
      out vec3 v_thematicPoint;
      out float v_thematicValue;

      /* From 0 to 1 for the colours of the gradient. Sensors are left to the fragments. */
      float getThematicValue(vec3 eyePosition, vec3 normal) {
        #if ANIMATED
          /* Numbers that the mesh brings come first. */
          if (u_scalar.x >= 0.0) {
            return (getScalar(gl_VertexID) - u_thematicRange.x) / max(u_thematicRange.y - u_thematicRange.x, 1e-30);
          }
        #endif
        float along = dot(normal, u_thematicAxis.xyz);
        if (u_thematicModes.x == 3) return max(along, 0.0);
        float value = u_thematicModes.x == 2
          ? degrees(acos(clamp(abs(along), 0.0, 1.0)))
          : dot(eyePosition, u_thematicAxis.xyz) + u_thematicAxis.w;
        return (value - u_thematicRange.x) / max(u_thematicRange.y - u_thematicRange.x, 1e-6);
      }
    #endif`,
  fragment: /* glsl */ `
    #if THEMATIC
      in vec3 v_ownColor;
      in vec3 v_thematicPoint;
      in float v_thematicValue;

      /* What the sensors read, the nearest ones counting most; less than 0 where none reaches. */
      float getSensorValue() {
        float sum = 0.0;
        float weights = 0.0;
        for (int i = 0; i < u_thematicModes.w; i++) {
          vec4 sensor = texelFetch(u_sensors, ivec2(0, i), 0);
          float far = distance(sensor.xyz, v_thematicPoint);
          if (u_thematicRange.w > 0.0 && far > u_thematicRange.w) continue;
          float weight = 1.0 / max(far * far, 1e-6);
          sum += sensor.w * weight;
          weights += weight;
        }
        return weights > 0.0 ? sum / weights : -1.0;
      }

      /* The own colour is that of the surface without the theme. Alpha is what the surface's is multiplied with. */
      vec4 getThematicColor(vec3 ownColor) {
        float value = u_thematicModes.x == 1 ? getSensorValue() : v_thematicValue;
        /* What lies exactly at an end of the range is off by what numbers are rounded. */
        if (abs(value - 0.5) < 0.5001) value = clamp(value, 0.0, 1.0);
        int last = textureSize(u_gradient, 0).y - 1;
        int row = value < 0.0 ? 0 : value > 1.0 ? last : 1 + int(value * float(last - 2) + 0.5);
        vec4 color = texelFetch(u_gradient, ivec2(0, row), 0);
        color.rgb = mix(color.rgb, ownColor, u_thematicRange.z);
        if (u_thematicModes.y < 2 || value < 0.0 || value > 1.0) return color;
        /* Lines two pixels wide between the steps: black ones, or in their own colours on the surface's. */
        float steps = value * float(u_thematicModes.z);
        bool isLine = abs(fract(steps - 0.5) - 0.5) < fwidth(steps);
        if (u_thematicModes.y == 2) return isLine ? vec4(vec3(0.0), 1.0) : color;
        return isLine ? color : vec4(ownColor, 1.0);
      }
    #endif`,
};
