import type { PointCloudDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import type { HiliteSettings } from "#frontend/render/HiliteSettings.ts";
import type { RgbProps } from "#frontend/render/RenderPlan.ts";
import type { Camera } from "#frontend/webgl/draw/Camera.ts";
import type { TextureHandle } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Sky } from "#frontend/webgl/graphics/Sky.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { AtmosphereParams } from "./atmosphere.ts";
import type { Snippet } from "./ShaderProgram.ts";
import { setColor } from "./setColor.ts";

/** What the programs that cover the whole view read. */
export interface ScreenParams {
  readonly color?: TextureHandle;
  readonly second?: TextureHandle;
  readonly hilite?: HiliteSettings;
  readonly emphasis?: HiliteSettings;
  /** From 0 to 1; negative to take on the hilite colour in place of getting brighter. */
  readonly flashIntensity?: number;
  /** Whether depths change from below upwards, not from left to right. */
  readonly isUpward?: boolean;
  /** The width of edges, in pixels. */
  readonly lineWidth?: number;
  readonly camera?: Camera;
  readonly ambientOcclusion?: AmbientOcclusionParams;
  readonly shadow?: ShadowParams;
  readonly atmosphere?: AtmosphereParams;
  readonly eyeDome?: { readonly settings: PointCloudDisplaySettings; readonly pixelRatio: number };
  readonly sky?: { readonly sky: Sky; readonly camera: Camera; readonly up: XYAndZ };
}

export interface AmbientOcclusionParams {
  /** In world units. */
  readonly radius: number;
  readonly intensity: number;
}

export interface ShadowParams {
  readonly map: TextureHandle;
  /** From eye coordinates to the map, column after column. */
  readonly eyeToMap: Float32Array;
  /** Towards the sun, in eye coordinates. */
  readonly toSun: XYAndZ;
  /** The size of the map's texels in the world. */
  readonly texelSize: number;
  readonly color: RgbProps;
  /** From 0 for none to 1. */
  readonly strength: number;
  /** How far behind a surface its shadow begins, as a part of the map's depth. */
  readonly bias: number;
  /** See `getFrontOffset`. */
  readonly frontOffset: number;
  /** Which part of the view the map is for, by distance. */
  readonly from: number;
  readonly to: number;
}

export type ScreenSnippet = Snippet<ScreenParams, never>;

/** One triangle that covers the view. */
export const cover = /* glsl */ `
    out vec2 v_uv;
    void main() {
      v_uv = vec2(float((gl_VertexID << 1) & 2), float(gl_VertexID & 2));
      gl_Position = vec4(v_uv * 2.0 - 1.0, 0.5, 1.0);
    }`;

export const u_color: ScreenSnippet["frameUniforms"] = {
  u_color: ["highp sampler2D", (uniform, { color }) => color && uniform.setTexture(color)],
};
export const u_second: ScreenSnippet["frameUniforms"] = {
  u_second: ["highp sampler2D", (uniform, { second }) => second && uniform.setTexture(second)],
};

/** Mixes translucent things into the scene, from the two textures that they were added up in. */
export const mixTranslucent: ScreenSnippet = {
  name: "mixTranslucent",
  frameUniforms: { ...u_color, ...u_second },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;
    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      vec4 sum = texelFetch(u_color, pixel, 0);
      if (sum.a >= 1.0) discard;
      float weight = texelFetch(u_second, pixel, 0).r;
      float alpha = 1.0 - sum.a;
      fragColor = vec4(sum.rgb / max(weight, 1e-5) * alpha, alpha);
    }`,
};

/** Copies a picture as it is. */
export const copy: ScreenSnippet = {
  name: "copy",
  frameUniforms: u_color,
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;
    in vec2 v_uv;
    /* Where the processor draws, this takes a fourth less time than texelFetch. */
    void main() { fragColor = texture(u_color, v_uv); }`,
};

/** Copies depths. */
export const copyDepth: ScreenSnippet = {
  name: "copyDepth",
  frameUniforms: u_color,
  vertex: cover,
  fragment: /* glsl */ `
    void main() { gl_FragDepth = texelFetch(u_color, ivec2(gl_FragCoord.xy), 0).r; }`,
};

/** Draws a plane whose depth goes from 0 to 1 across the view. */
export const depthRamp: ScreenSnippet = {
  name: "depthRamp",
  frameUniforms: { u_isUpward: ["bool", (uniform, { isUpward }) => uniform.setInt(isUpward ? 1 : 0)] },
  vertex: /* glsl */ `
    void main() {
      vec2 place = vec2(float((gl_VertexID << 1) & 2), float(gl_VertexID & 2));
      gl_Position = vec4(place * 2.0 - 1.0, u_isUpward ? place.y : place.x, 1.0);
    }`,
  fragment: "void main() {}",
};

/** Gives each pixel the place where it is as its colour. */
export const pixelPlaces: ScreenSnippet = {
  name: "pixelPlaces",
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;
    void main() { fragColor = vec4(gl_FragCoord.xy, 0.0, 1.0); }`,
};

/** Shows the numbers of picked features as colours, see `PickBuffer`. */
export const pickedFeatures: ScreenSnippet = {
  name: "pickedFeatures",
  frameUniforms: { u_picks: ["highp usampler2D", (uniform, { color }) => color && uniform.setTexture(color)] },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;
    void main() {
      uvec2 pick = texelFetch(u_picks, ivec2(gl_FragCoord.xy), 0).xy;
      /* Neighbouring numbers get colours that lie far apart. */
      uvec3 hash = (pick.x * uvec3(97u, 57u, 151u)) & 255u;
      fragColor = vec4(pick.y == 0u ? vec3(1.0) : vec3(hash) / 300.0, 1.0);
    }`,
};

/** Makes elements stand out in the picture below, from the mask that `ProgramOutput.Emphasis` gave. */
export const emphasize: ScreenSnippet = {
  name: "emphasize",
  frameUniforms: {
    ...u_color,
    u_hiliteColor: ["vec4", (uniform, { hilite }) => hilite && setHilite(uniform, hilite)],
    u_emphasisColor: ["vec4", (uniform, { emphasis }) => emphasis && setHilite(uniform, emphasis)],
    /** Hidden ratio and outline width of both. */
    u_outlines: [
      "vec4",
      (uniform, { hilite, emphasis }) =>
        uniform.set4(
          hilite?.hiddenRatio ?? 0,
          hilite?.silhouette ?? 0,
          emphasis?.hiddenRatio ?? 0,
          emphasis?.silhouette ?? 0,
        ),
    ],
    u_flash: ["float", (uniform, { flashIntensity }) => uniform.setFloat(flashIntensity ?? 0)],
  },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;

    vec4 getAround(ivec2 pixel, int distance) {
      ivec2 last = textureSize(u_color, 0) - 1;
      vec4 left = texelFetch(u_color, max(pixel - ivec2(distance, 0), ivec2(0)), 0);
      vec4 right = texelFetch(u_color, min(pixel + ivec2(distance, 0), last), 0);
      vec4 below = texelFetch(u_color, max(pixel - ivec2(0, distance), ivec2(0)), 0);
      vec4 above = texelFetch(u_color, min(pixel + ivec2(0, distance), last), 0);
      return max(max(left, right), max(below, above));
    }

    /* Puts a colour over what is there; both are premultiplied. */
    void put(vec3 rgb, float alpha) { fragColor = vec4(rgb * alpha, alpha) + fragColor * (1.0 - alpha); }

    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      vec4 here = texelFetch(u_color, pixel, 0);
      fragColor = vec4(0.0);
      /* Red marks hilited elements also where others hide them. Their outline shows on whatever hides them. */
      int width = here.r == 0.0 ? int(max(u_outlines.y, u_outlines.w)) : 0;
      if (width > 0) {
        vec4 around = getAround(pixel, width);
        if (u_outlines.y > 0.0 && around.r > 0.0) {
          put(u_hiliteColor.rgb, 1.0);
          return;
        }
        if (u_outlines.w > 0.0 && here.a == 0.0 && around.a > 0.0) {
          put(u_emphasisColor.rgb, 1.0);
          return;
        }
      }
      if (here == vec4(0.0)) discard;
      put(u_emphasisColor.rgb, here.a * u_emphasisColor.a);
      put(u_hiliteColor.rgb, max(here.g * u_hiliteColor.a, here.r * u_outlines.x));
      /* What has no light on it would hardly differ if it got brighter. */
      if (here.b > 0.75 && u_flash > 0.0) put(vec3(1.0), u_flash * 0.35);
      /* What is hilited has the colour already. */
      else if (here.b > 0.25) put(u_hiliteColor.rgb, abs(u_flash) * (here.g > 0.5 ? 0.15 : 0.6));
    }`,
};

function setHilite(uniform: { set4(x: number, y: number, z: number, w: number): void }, settings: HiliteSettings) {
  const { r, g, b } = settings.color.colors;
  uniform.set4(r / 255, g / 255, b / 255, settings.visibleRatio);
}

/** What a pixel shows, from the depth of the scene. */
export const seenPoints = /* glsl */ `
    out vec4 fragColor;

    /* The point that is seen at a pixel of the depth texture, in eye coordinates. */
    vec3 getPoint(ivec2 pixel) {
      ivec2 size = textureSize(u_color, 0);
      pixel = clamp(pixel, ivec2(0), size - 1);
      float depth = texelFetch(u_color, pixel, 0).r;
      vec2 xy = ((vec2(pixel) + 0.5) / vec2(size) * 2.0 - 1.0) * u_size.xy;
      if (u_space.z == 0.0) return vec3(xy, -(u_space.y - depth * (u_space.y - u_space.x)));
      float distance = u_space.x * u_space.y / (u_space.x + depth * (u_space.y - u_space.x));
      return vec3(xy * distance, -distance);
    }

    vec3 getNormal(ivec2 pixel, vec3 point) {
      vec3 right = getPoint(pixel + ivec2(1, 0)) - point;
      vec3 left = point - getPoint(pixel - ivec2(1, 0));
      vec3 up = getPoint(pixel + ivec2(0, 1)) - point;
      vec3 down = point - getPoint(pixel - ivec2(0, 1));
      /* Of two neighbours take the one on the same surface. At the picture's border there is only one. */
      ivec2 last = textureSize(u_color, 0) - 1;
      bool isRight = pixel.x == 0 || (pixel.x < last.x && abs(right.z) < abs(left.z));
      bool isUp = pixel.y == 0 || (pixel.y < last.y && abs(up.z) < abs(down.z));
      return normalize(cross(isRight ? right : left, isUp ? up : down));
    }
`;

export const seenPointUniforms: ScreenSnippet["frameUniforms"] = {
  ...u_color,
  /** Front, rear, 1 for perspective views. */
  u_space: [
    "vec3",
    (uniform, { camera }) => camera && uniform.set3(camera.near, camera.far, camera.isPerspective ? 1 : 0),
  ],
  /** Half the width and height of what is seen at distance 1, or of all that is seen in parallel views. */
  u_size: ["vec2", (uniform, { camera }) => camera && uniform.set2(1 / camera.projection[0], 1 / camera.projection[5])],
};

/** Finds corners and crevices in the depth of the scene. Red: how much light there is. Green: depth. */
export const ambientOcclusion: ScreenSnippet = {
  name: "ambientOcclusion",
  frameUniforms: {
    ...seenPointUniforms,
    /** How far it looks, in world units, and how dark it gets. */
    u_occlusion: ["vec2", (uniform, { ambientOcclusion: ao }) => ao && uniform.set2(ao.radius, ao.intensity)],
  },
  vertex: cover,
  fragment: /* glsl */ `${seenPoints}
    void main() {
      /* The result is half as large as the depth texture. */
      ivec2 pixel = ivec2(gl_FragCoord.xy) * 2;
      vec3 point = getPoint(pixel);
      float depth = texelFetch(u_color, pixel, 0).r;
      fragColor = vec4(1.0, depth, 0.0, 1.0);
      if (depth <= 0.0) return;
      vec3 normal = getNormal(pixel, point);

      vec2 size = vec2(textureSize(u_color, 0));
      float distance = u_space.z == 0.0 ? 1.0 : -point.z;
      vec2 reach = clamp(u_occlusion.x / (u_size.xy * distance * 2.0) * size, vec2(3.0), size * 0.12);
      /* Sixteen turns and distances, one for each pixel that the blur mixes. */
      ivec2 cell = ivec2(gl_FragCoord.xy) & 3;
      float turn = float((cell.x * 4 + cell.y) * 7 & 15) * 0.3927;
      float spread = (float((cell.x + cell.y * 4) * 5 & 15) + 0.5) / 16.0;
      float hidden = 0.0;
      for (int i = 0; i < 8; i++) {
        float angle = turn + float(i) * 2.39996;
        vec2 offset = vec2(cos(angle), sin(angle)) * reach * sqrt((float(i) + spread) / 8.0);
        vec3 toOther = getPoint(pixel + ivec2(offset)) - point;
        float far = length(toOther);
        float above = dot(normal, toOther) / max(far, 1e-6) - 0.12;
        hidden += max(above, 0.0) * clamp(1.5 - far / u_occlusion.x, 0.0, 1.0);
      }
      fragColor.r = clamp(1.0 - hidden / 8.0 * u_occlusion.y, 0.0, 1.0);
    }`,
};

/** How far a point has to lie behind its neighbours, as a part of its distance, to be dark. */
const eyeDomeDepth = 0.01;

/**
 * Puts measured points into the scene, darker where others lie before them: `u_color` is the depth of the scene,
 * `u_second` holds the points.
 */
export const eyeDome: ScreenSnippet = {
  name: "eyeDome",
  frameUniforms: {
    ...seenPointUniforms,
    ...u_second,
    /** Strength, and how far to look in pixels. */
    u_eyeDome: [
      "vec2",
      (uniform, { eyeDome: params }) =>
        params &&
        uniform.set2(params.settings.edlStrength / eyeDomeDepth / 5, params.settings.edlRadius * params.pixelRatio),
    ],
    /** How much what is found at this distance counts, at twice, and at four times of it; 1 to smooth the last two. */
    u_weights: [
      "vec4",
      (uniform, { eyeDome: params }) => {
        if (!params) return;
        const { edlMode, edlMixWts1, edlMixWts2, edlMixWts4, edlFilter } = params.settings;
        if (edlMode === "full") uniform.set4(edlMixWts1, edlMixWts2, edlMixWts4, edlFilter);
        else uniform.set4(1, 0, 0, 0);
      },
    ],
  },
  vertex: cover,
  fragment: /* glsl */ `${seenPoints}
    /* How much light is left, by eight neighbours at a distance in pixels. */
    float getLight(ivec2 pixel, float depth, float radius, float turn) {
      float hidden = 0.0;
      for (int i = 0; i < 8; i++) {
        float angle = (float(i) + turn) * 0.7853982;
        float other = -getPoint(pixel + ivec2(round(vec2(cos(angle), sin(angle)) * radius))).z;
        /* In parallel views, by the width of the view. */
        hidden += max(0.0, depth - other) / (u_space.z == 0.0 ? u_size.x * 2.0 : depth);
      }
      return exp(-hidden / 8.0 * u_eyeDome.x);
    }

    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      vec4 color = texelFetch(u_second, pixel, 0);
      if (color.a == 0.0) discard;
      float depth = -getPoint(pixel).z;
      float sum = 0.0;
      float total = 0.0;
      for (int i = 0; i < 3; i++) {
        float weight = u_weights[i];
        if (weight <= 0.0) continue;
        float radius = u_eyeDome.y * float(1 << i);
        float light = getLight(pixel, depth, radius, 0.0);
        if (i > 0 && u_weights.w > 0.0) light = (light + getLight(pixel, depth, radius * 0.6, 0.5)) * 0.5;
        sum += light * weight;
        total += weight;
      }
      fragColor = vec4(color.rgb * (total > 0.0 ? sum / total : 1.0), color.a);
    }`,
};

/** Finds what the sun doesn't reach. The result is multiplied with the scene's colour. */
export const shadows: ScreenSnippet = {
  name: "shadows",
  frameUniforms: {
    ...seenPointUniforms,
    u_shadowMap: ["highp sampler2D", (uniform, { shadow }) => shadow && uniform.setTexture(shadow.map)],
    u_eyeToMap: ["mat4", (uniform, { shadow }) => shadow && uniform.setMatrix4(shadow.eyeToMap)],
    /** Towards the sun, and the size of the map's texels. */
    u_sun: [
      "vec4",
      (uniform, { shadow }) => shadow && uniform.set4(shadow.toSun.x, shadow.toSun.y, shadow.toSun.z, shadow.texelSize),
    ],
    /** Which distances the map is for, and `frontOffset`. */
    u_reach: ["vec3", (uniform, { shadow }) => shadow && uniform.set3(shadow.from, shadow.to, shadow.frontOffset)],
    /** With the bias. */
    u_shadowColor: [
      "vec4",
      (uniform, { shadow }) => {
        if (!shadow) return;
        const [r, g, b] = [shadow.color.r, shadow.color.g, shadow.color.b].map(
          (value) => 1 - (1 - value / 255) * shadow.strength,
        );
        uniform.set4(r, g, b, shadow.bias);
      },
    ],
  },
  vertex: cover,
  fragment: /* glsl */ `${seenPoints}
    float isLit(ivec2 texel, float depth) {
      ivec2 last = textureSize(u_shadowMap, 0) - 1;
      float caster = texelFetch(u_shadowMap, clamp(texel, ivec2(0), last), 0).r;
      /* Without a caster, the ground may lie deeper than the map reaches. */
      return caster <= 0.0 || depth + u_shadowColor.w >= caster ? 1.0 : 0.0;
    }

    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      fragColor = vec4(1.0);
      if (texelFetch(u_color, pixel, 0).r <= 0.0) return;
      vec3 point = getPoint(pixel);
      if (-point.z < u_reach.x || -point.z >= u_reach.y) discard;
      vec3 normal = getNormal(pixel, point);
      float facing = dot(normal, u_sun.xyz);
      /* Sides that turn away are dark already. */
      if (facing <= 0.0) return;
      /*
       * A little outside of the surface, or it would shade itself: also where it was drawn behind its place. What reaches up
       * to the front is seen at flat angles.
       */
      float behind = -u_reach.z * point.z * min(abs(dot(point, normal)), -0.2 * point.z);
      float outside = u_sun.w * 2.0 + min(behind, u_sun.w * 8.0);
      vec3 map = (u_eyeToMap * vec4(point + normal * outside, 1.0)).xyz;
      /* All shadows fall within the map. Beyond it, the ground of the earth may lie lower than anything in it. */
      if (clamp(map.xy, 0.0, 1.0) != map.xy) return;
      vec2 at = map.xy * vec2(textureSize(u_shadowMap, 0)) - 0.5;
      ivec2 texel = ivec2(floor(at));
      vec2 part = at - floor(at);
      float left = mix(isLit(texel, map.z), isLit(texel + ivec2(0, 1), map.z), part.y);
      float right = mix(isLit(texel + ivec2(1, 0), map.z), isLit(texel + ivec2(1, 1), map.z), part.y);
      float light = mix(left, right, part.x);
      fragColor.rgb = mix(vec3(1.0), u_shadowColor.rgb, (1.0 - light) * min(facing * 3.0, 1.0));
    }`,
};

/** Smooths the grain of the ambient occlusion, but not across edges. Green stays the depth. */
export const blurOcclusion: ScreenSnippet = {
  name: "blurOcclusion",
  frameUniforms: { ...u_color },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;

    ivec2 g_last;

    vec2 read(ivec2 pixel) { return texelFetch(u_color, clamp(pixel, ivec2(0), g_last), 0).rg; }

    /* How much the depth of a surface changes from one pixel to the next. */
    float getSlope(ivec2 pixel, float depth, ivec2 step) {
      float after = read(pixel + step).g - depth;
      float before = depth - read(pixel - step).g;
      return abs(after) < abs(before) ? after : before;
    }

    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      g_last = textureSize(u_color, 0) - 1;
      float depth = read(pixel).g;
      vec2 slope = vec2(getSlope(pixel, depth, ivec2(1, 0)), getSlope(pixel, depth, ivec2(0, 1)));
      vec2 sum = vec2(0.0);
      for (int y = -2; y <= 1; y++) {
        for (int x = -2; x <= 1; x++) {
          vec2 other = read(pixel + ivec2(x, y));
          float expected = depth + dot(slope, vec2(x, y));
          sum += vec2(other.r, 1.0) * (abs(other.g - expected) < depth * 0.02 ? 1.0 : 0.001);
        }
      }
      fragColor = vec4(sum.x / sum.y, depth, 0.0, 1.0);
    }`,
};

/** Shows the smoothed ambient occlusion over the whole view, to be multiplied with what is there. */
export const enlargeOcclusion: ScreenSnippet = {
  name: "enlargeOcclusion",
  frameUniforms: { ...u_color, ...u_second },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;
    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      float depth = texelFetch(u_second, pixel, 0).r;
      ivec2 near = pixel >> 1;
      ivec2 far = min((pixel + 1) >> 1, textureSize(u_color, 0) - 1);
      vec2 a = texelFetch(u_color, near, 0).rg;
      vec2 b = texelFetch(u_color, far, 0).rg;
      vec2 c = texelFetch(u_color, ivec2(near.x, far.y), 0).rg;
      vec2 d = texelFetch(u_color, ivec2(far.x, near.y), 0).rg;
      /* Of the four around it, those on the same surface count. */
      vec4 weights = 1.0 / (abs(vec4(a.g, b.g, c.g, d.g) - depth) + depth * 0.002 + 1e-9);
      fragColor = vec4(vec3(dot(vec4(a.r, b.r, c.r, d.r), weights) / dot(weights, vec4(1.0))), 1.0);
    }`,
};

/** Where each pixel looks to in the world. Parallel views look the same way everywhere: they get a camera's sky. */
const direction: ScreenSnippet["frameUniforms"] = {
  /** The rotation from the world to the eye, row by row; its last column is half the size of what is seen. */
  u_eyeAxes: [
    "vec4[3]",
    (uniform, { sky }) => {
      if (!sky) return;
      const m = sky.camera.worldToEye.matrix.coffs;
      const p = sky.camera.projection;
      const halfWidth = sky.camera.isPerspective ? 1 / p[0] : 0.5;
      const halfHeight = halfWidth * (p[0] / p[5]);
      uniform.setVec4s(Float32Array.of(m[0], m[1], m[2], halfWidth, m[3], m[4], m[5], halfHeight, m[6], m[7], m[8], 0));
    },
  ],
  u_up: ["vec3", (uniform, { sky }) => sky && uniform.set3(sky.up.x, sky.up.y, sky.up.z)],
};

const getDirection = /* glsl */ `
    in vec2 v_uv;
    out vec4 fragColor;

    vec3 getDirection() {
      vec2 xy = (v_uv * 2.0 - 1.0) * vec2(u_eyeAxes[0].w, u_eyeAxes[1].w);
      return normalize(u_eyeAxes[0].xyz * xy.x + u_eyeAxes[1].xyz * xy.y - u_eyeAxes[2].xyz);
    }`;

/** A sky of colours that change with the height. */
export const skyGradient: ScreenSnippet = {
  name: "skyGradient",
  frameUniforms: {
    ...direction,
    u_zenith: ["vec4", (uniform, { sky }) => sky?.sky.gradient && setColor(uniform, sky.sky.gradient.zenithColor)],
    u_sky: ["vec4", (uniform, { sky }) => sky?.sky.gradient && setColor(uniform, sky.sky.gradient.skyColor)],
    u_ground: ["vec4", (uniform, { sky }) => sky?.sky.gradient && setColor(uniform, sky.sky.gradient.groundColor)],
    u_nadir: ["vec4", (uniform, { sky }) => sky?.sky.gradient && setColor(uniform, sky.sky.gradient.nadirColor)],
    /** How fast the colours change above and below; 0 for two plain colours. */
    u_exponents: [
      "vec2",
      (uniform, { sky }) => {
        const gradient = sky?.sky.gradient;
        if (gradient?.twoColor) uniform.set2(0, 0);
        else if (gradient) uniform.set2(gradient.skyExponent, gradient.groundExponent);
      },
    ],
  },
  vertex: cover,
  fragment: /* glsl */ `${getDirection}
    void main() {
      /* From -1 straight below to 1 straight above. */
      float height = asin(clamp(dot(getDirection(), u_up), -1.0, 1.0)) / 1.5707963;
      vec3 horizon = height > 0.0 ? u_sky.rgb : u_ground.rgb;
      vec3 end = height > 0.0 ? u_zenith.rgb : u_nadir.rgb;
      float exponent = height > 0.0 ? u_exponents.x : u_exponents.y;
      vec3 rgb = exponent > 0.0 ? mix(end, horizon, pow(1.0 - abs(height), exponent)) : horizon;
      /* The horizon itself is soft. */
      fragColor = vec4(mix(mix(u_ground.rgb, u_sky.rgb, 0.5), rgb, smoothstep(0.0, 0.02, abs(height))), 1.0);
    }`,
};

/** A sky of one picture: the whole way around from left to right, from straight below to straight above. */
export const skySphere: ScreenSnippet = {
  name: "skySphere",
  frameUniforms: {
    ...direction,
    u_picture: ["sampler2D", (uniform, { sky }) => sky?.sky.sphere && uniform.setTexture(sky.sky.sphere)],
    u_rotation: ["float", (uniform, { sky }) => uniform.setFloat(sky?.sky.rotation ?? 0)],
  },
  vertex: cover,
  fragment: /* glsl */ `${getDirection}
    void main() {
      vec3 direction = getDirection();
      float turn = (atan(direction.x, direction.y) + u_rotation) / 6.2831853;
      float height = asin(clamp(direction.z, -1.0, 1.0)) / 3.1415927;
      fragColor = vec4(textureLod(u_picture, vec2(fract(turn), 0.5 - height), 0.0).rgb, 1.0);
    }`,
};

/** A sky of six pictures. */
export const skyCube: ScreenSnippet = {
  name: "skyCube",
  frameUniforms: {
    ...direction,
    u_cube: ["samplerCube", (uniform, { sky }) => sky?.sky.cube && uniform.setTexture(sky.sky.cube)],
  },
  vertex: cover,
  fragment: /* glsl */ `${getDirection}
    void main() {
      vec3 direction = getDirection();
      /* Cubes of pictures have y upwards. */
      fragColor = vec4(texture(u_cube, vec3(direction.x, direction.z, direction.y)).rgb, 1.0);
    }`,
};
