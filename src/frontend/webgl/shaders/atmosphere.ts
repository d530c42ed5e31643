import type { AtmosphereSettings } from "#common/display/Atmosphere.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { cover, type ScreenSnippet, seenPoints, seenPointUniforms } from "./screen.ts";

export interface AtmosphereParams {
  readonly settings: AtmosphereSettings;
  /** From eye coordinates to those in which the earth is a ball around the origin with the radius 1, column after column. */
  readonly eyeToEarth: Float32Array;
  /** Towards the sun, in eye coordinates. */
  readonly toSun: XYAndZ;
  /** The radius of the earth in metres. */
  readonly radius: number;
}

/** Puts the air in front of what is seen: it scatters blue light most, and takes it away where the way is long. */
export const atmosphere: ScreenSnippet = {
  name: "atmosphere",
  frameUniforms: {
    ...seenPointUniforms,
    u_eyeToEarth: ["mat4", (uniform, { atmosphere: air }) => air && uniform.setMatrix4(air.eyeToEarth)],
    u_toSun: ["vec3", (uniform, { atmosphere: air }) => air && uniform.set3(air.toSun.x, air.toSun.y, air.toSun.z)],
    /** Where the air ends and where it is densest, in radii of the earth; how fast it gets thinner; exposure. */
    u_air: [
      "vec4",
      (uniform, { atmosphere: air }) => {
        if (!air) return;
        const { atmosphereHeightAboveEarth, depthBelowEarthForMaxDensity, densityFalloff, exposure } = air.settings;
        const top = 1 + atmosphereHeightAboveEarth / air.radius;
        uniform.set4(top, 1 - depthBelowEarthForMaxDensity / air.radius, densityFalloff, exposure);
      },
    ],
    /** How much of red, green and blue light is scattered on the way of one radius through the densest air. */
    u_scattering: [
      "vec3",
      (uniform, { atmosphere: air }) => {
        if (!air) return;
        const { wavelengths, scatteringStrength } = air.settings;
        const { r, g, b } = wavelengths.toScatteringCoefficients(scatteringStrength);
        uniform.set3(r, g, b);
      },
    ],
  },
  vertex: cover,
  fragment: /* glsl */ `${seenPoints}
    /* Brightness of the sky, for an exposure of 1. */
    const float kSunlight = 20.0;
    const int kSteps = 6;

    float getDensity(vec3 point) {
      float height = clamp((length(point) - u_air.y) / (u_air.x - u_air.y), 0.0, 1.0);
      return exp(-height * u_air.z) * (1.0 - height);
    }

    /* Where a ray comes into a ball around the origin and where it leaves it; both 0 if it doesn't meet it. */
    vec2 meetBall(vec3 origin, vec3 direction, float radius) {
      float middle = -dot(origin, direction);
      float square = middle * middle - dot(origin, origin) + radius * radius;
      return square < 0.0 ? vec2(0.0) : middle + vec2(-1.0, 1.0) * sqrt(square);
    }

    float getSunDepth(vec3 point, vec3 toSun) {
      float way = meetBall(point, toSun, u_air.x).y / 3.0;
      float depth = 0.0;
      for (int i = 0; i < 3; i++) depth += getDensity(point + toSun * way * (float(i) + 0.5));
      return depth * way;
    }

    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      bool isSky = texelFetch(u_color, pixel, 0).r <= 0.0;
      /* Parallel views look the same way everywhere: they get a camera's sky. */
      vec2 size = u_space.z == 0.0 ? vec2(0.5, 0.5 * u_size.y / u_size.x) : u_size;
      vec2 xy = (gl_FragCoord.xy / vec2(textureSize(u_color, 0)) * 2.0 - 1.0) * size;
      vec3 ray = mat3(u_eyeToEarth) * normalize(vec3(xy, -1.0));
      float unit = length(ray);
      ray /= unit;
      vec3 eye = u_eyeToEarth[3].xyz;
      vec3 toSun = normalize(mat3(u_eyeToEarth) * u_toSun);

      vec2 air = meetBall(eye, ray, u_air.x);
      float start = max(air.x, 0.0);
      float end = air.y;
      if (isSky) {
        float ground = meetBall(eye, ray, 0.9999).x;
        /* What lies below the horizon is ground, also where nothing is drawn. */
        if (ground > 0.0) {
          end = min(end, ground);
          isSky = false;
        }
      } else end = min(end, length(getPoint(pixel)) * unit);
      /* On short ways nothing can be seen of the air. Processors that draw go on after a discard, but not after this. */
      fragColor = vec4(0.0);
      if ((end - start) * max(u_scattering.r, max(u_scattering.g, u_scattering.b)) < 0.002) return;

      vec3 light = vec3(0.0);
      float depth = 0.0;
      float way = (end - start) / float(kSteps);
      for (int i = 0; i < kSteps; i++) {
        vec3 point = eye + ray * (start + way * (float(i) + 0.5));
        float passed = getDensity(point) * way;
        depth += passed;
        light += passed * exp(-(getSunDepth(point, toSun) + depth) * u_scattering);
      }
      light *= u_scattering;
      float brightest = max(light.r, max(light.g, light.b));
      vec3 veil = 1.0 - exp(-depth * u_scattering);
      float alpha = dot(veil, vec3(1.0 / 3.0));
      /* On long ways light is scattered again and again, which makes it white. */
      vec3 hue = mix(light / max(brightest, 1e-6), vec3(1.0), alpha);
      if (isSky) {
        float strength = brightest * kSunlight * u_air.w;
        strength /= 1.0 + strength;
        fragColor = vec4(hue * strength, strength);
        return;
      }
      /* Bodies have the brightness of the picture already: the air only veils them, as bright as the sun reaches it. */
      vec3 sunlight = light / max(veil, 1e-6);
      fragColor = vec4(hue * alpha * min(max(sunlight.r, max(sunlight.g, sunlight.b)), 1.0), alpha);
    }`,
};
