import type { HiliteSettings } from "#frontend/render/HiliteSettings.ts";
import type { TextureHandle } from "#frontend/webgl/gl/TextureHandle.ts";
import type { Snippet } from "./ShaderProgram.ts";

/** What the programs that cover the whole view read. */
export interface ScreenParams {
  readonly color: TextureHandle;
  readonly second?: TextureHandle;
  readonly hilite?: HiliteSettings;
  readonly emphasis?: HiliteSettings;
  /** From 0 to 1; negative to take on the hilite colour in place of getting brighter. */
  readonly flashIntensity?: number;
  readonly ambientOcclusion?: AmbientOcclusionParams;
}

export interface AmbientOcclusionParams {
  readonly near: number;
  readonly far: number;
  readonly isPerspective: boolean;
  /** Half the width and height of what is seen at distance 1, or of all that is seen in parallel views. */
  readonly halfWidth: number;
  readonly halfHeight: number;
  readonly radius: number;
  readonly intensity: number;
}

export type ScreenSnippet = Snippet<ScreenParams, never>;

/** One triangle that covers the view. */
const cover = /* glsl */ `
    out vec2 v_uv;
    void main() {
      v_uv = vec2(float((gl_VertexID << 1) & 2), float(gl_VertexID & 2));
      gl_Position = vec4(v_uv * 2.0 - 1.0, 0.5, 1.0);
    }`;

const u_color: ScreenSnippet["frameUniforms"] = {
  u_color: ["highp sampler2D", (uniform, { color }) => uniform.setTexture(color)],
};
const u_second: ScreenSnippet["frameUniforms"] = {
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

/** Copies the scene, with what stands out in it. */
export const composite: ScreenSnippet = {
  name: "composite",
  frameUniforms: {
    ...u_color,
    ...u_second,
    u_hasEmphasis: ["bool", (uniform, { second }) => uniform.setInt(second ? 1 : 0)],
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
      ivec2 last = textureSize(u_second, 0) - 1;
      vec4 most = vec4(0.0);
      for (int y = -1; y <= 1; y++) {
        for (int x = -1; x <= 1; x++) {
          most = max(most, texelFetch(u_second, clamp(pixel + ivec2(x, y) * distance, ivec2(0), last), 0));
        }
      }
      return most;
    }

    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      fragColor = texelFetch(u_color, pixel, 0);
      if (!u_hasEmphasis) return;
      vec4 here = texelFetch(u_second, pixel, 0);
      vec3 rgb = fragColor.rgb;
      rgb = mix(rgb, u_emphasisColor.rgb, here.a * u_emphasisColor.a);
      rgb = mix(rgb, u_hiliteColor.rgb, max(here.g * u_hiliteColor.a, here.r * u_outlines.x));
      if (u_flash < 0.0) rgb = mix(rgb, u_hiliteColor.rgb, here.b * -u_flash * 0.6);
      else rgb = mix(rgb, vec3(1.0), here.b * u_flash * 0.35);
      if (u_outlines.y > 0.0 && here.r == 0.0 && getAround(pixel, int(u_outlines.y)).r > 0.0) rgb = u_hiliteColor.rgb;
      else if (u_outlines.w > 0.0 && here.a == 0.0 && getAround(pixel, int(u_outlines.w)).a > 0.0) {
        rgb = u_emphasisColor.rgb;
      }
      fragColor = vec4(rgb, max(fragColor.a, max(here.r, here.b)));
    }`,
};

function setHilite(uniform: { set4(x: number, y: number, z: number, w: number): void }, settings: HiliteSettings) {
  const { r, g, b } = settings.color.colors;
  uniform.set4(r / 255, g / 255, b / 255, settings.visibleRatio);
}

/** Darkens corners and crevices, from the depth of the scene. The result is multiplied with its colour. */
export const ambientOcclusion: ScreenSnippet = {
  name: "ambientOcclusion",
  frameUniforms: {
    ...u_color,
    /** Front, rear, 1 for perspective views, radius in world units. */
    u_space: [
      "vec4",
      (uniform, { ambientOcclusion: ao }) => ao && uniform.set4(ao.near, ao.far, ao.isPerspective ? 1 : 0, ao.radius),
    ],
    /** Half the width and height of what is seen, and how dark it gets. */
    u_size: [
      "vec4",
      (uniform, { ambientOcclusion: ao }) => ao && uniform.set4(ao.halfWidth, ao.halfHeight, ao.intensity, 0),
    ],
  },
  vertex: cover,
  fragment: /* glsl */ `
    in vec2 v_uv;
    out vec4 fragColor;

    /* The point that is seen at a place of the view, in eye coordinates. */
    vec3 getPoint(vec2 uv) {
      float depth = textureLod(u_color, uv, 0.0).r;
      vec2 xy = (uv * 2.0 - 1.0) * u_size.xy;
      if (u_space.z == 0.0) return vec3(xy, -(u_space.y - depth * (u_space.y - u_space.x)));
      float distance = u_space.x * u_space.y / (u_space.x + depth * (u_space.y - u_space.x));
      return vec3(xy * distance, -distance);
    }

    void main() {
      vec2 texel = 1.0 / vec2(textureSize(u_color, 0));
      float depth = textureLod(u_color, v_uv, 0.0).r;
      fragColor = vec4(1.0);
      if (depth <= 0.0) return;
      vec3 point = getPoint(v_uv);
      vec3 right = getPoint(v_uv + vec2(texel.x, 0.0)) - point;
      vec3 left = point - getPoint(v_uv - vec2(texel.x, 0.0));
      vec3 up = getPoint(v_uv + vec2(0.0, texel.y)) - point;
      vec3 down = point - getPoint(v_uv - vec2(0.0, texel.y));
      /* Of two neighbours take the one on the same surface. */
      vec3 normal = normalize(cross(abs(right.z) < abs(left.z) ? right : left, abs(up.z) < abs(down.z) ? up : down));

      float distance = u_space.z == 0.0 ? 1.0 : -point.z;
      vec2 reach = clamp(u_space.w / (u_size.xy * distance * 2.0), texel * 3.0, vec2(0.12));
      float turn = fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) * 6.2832;
      float hidden = 0.0;
      for (int i = 0; i < 12; i++) {
        float angle = turn + float(i) * 2.39996;
        vec2 uv = v_uv + vec2(cos(angle), sin(angle)) * reach * sqrt((float(i) + 0.5) / 12.0);
        vec3 toOther = getPoint(uv) - point;
        float size = length(toOther);
        float above = dot(normal, toOther) / max(size, 1e-6) - 0.08;
        hidden += max(above, 0.0) * clamp(1.5 - size / u_space.w, 0.0, 1.0);
      }
      fragColor = vec4(vec3(clamp(1.0 - hidden / 12.0 * u_size.z, 0.0, 1.0)), 1.0);
    }`,
};

/** Smooths the grain of the ambient occlusion, but not across edges. */
export const blurOcclusion: ScreenSnippet = {
  name: "blurOcclusion",
  frameUniforms: { ...u_color, ...u_second },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;
    void main() {
      ivec2 pixel = ivec2(gl_FragCoord.xy);
      ivec2 last = textureSize(u_color, 0) - 1;
      float depth = texelFetch(u_second, pixel, 0).r;
      float sum = 0.0;
      float weight = 0.0;
      for (int y = -2; y <= 1; y++) {
        for (int x = -2; x <= 1; x++) {
          ivec2 other = clamp(pixel + ivec2(x, y), ivec2(0), last);
          float near = abs(texelFetch(u_second, other, 0).r - depth) < depth * 0.02 ? 1.0 : 0.001;
          sum += texelFetch(u_color, other, 0).r * near;
          weight += near;
        }
      }
      fragColor = vec4(vec3(sum / weight), 1.0);
    }`,
};
