import { cover, type ScreenSnippet, u_color, u_second } from "./screen.ts";

/** How much edges cover is known for squares that are this many lines broad. */
export const edgeCoverLines = 4;
/** The part of the picture that edges may cover in all of their colour. */
const maxCover = 0.45;

/** In pixels. */
const u_lineWidth: ScreenSnippet["frameUniforms"] = {
  u_lineWidth: ["int", (uniform, { lineWidth }) => lineWidth && uniform.setInt(lineWidth)],
};

/** Finds how much of the picture edges cover: `u_color` is the scene without them, `u_second` the same with all of them. */
export const edgeCover: ScreenSnippet = {
  name: "edgeCover",
  frameUniforms: {
    ...u_color,
    ...u_second,
    ...u_lineWidth,
  },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;

    float getGreatest(vec3 color) { return max(max(color.r, color.g), color.b); }

    void main() {
      /* How much dark edges differ from white. */
      const float kContrast = 0.8;
      const int kSize = ${edgeCoverLines};
      ivec2 first = ivec2(gl_FragCoord.xy) * kSize * u_lineWidth;
      ivec2 last = textureSize(u_color, 0) - 1;
      float sum = 0.0;
      /* Every other pixel tells enough: as many of each row and of each column. */
      for (int y = 0; y < kSize; y++) {
        for (int x = y & 1; x < kSize; x += 2) {
          ivec2 pixel = min(first + ivec2(x, y) * u_lineWidth, last);
          vec3 bare = texelFetch(u_color, pixel, 0).rgb;
          float difference = getGreatest(abs(texelFetch(u_second, pixel, 0).rgb - bare));
          sum += min(difference / kContrast, 1.0);
        }
      }
      fragColor = vec4(2.0 * sum / float(kSize * kSize));
    }`,
};

/** Tells from `edgeCover` how opaque edges may be. */
export const edgeOpacity: ScreenSnippet = {
  name: "edgeOpacity",
  frameUniforms: u_color,
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;

    /* The mean of four squares. */
    float getCover(ivec2 first) {
      ivec2 last = textureSize(u_color, 0) - 1;
      float sum = 0.0;
      for (int i = 0; i < 4; i++) sum += texelFetch(u_color, clamp(first + ivec2(i & 1, i >> 1), ivec2(0), last), 0).r;
      return 0.25 * sum;
    }

    void main() {
      /* The most around, so that dense places have no dark border. */
      float covered = 0.0;
      for (int y = -2; y <= 1; y++)
        for (int x = -2; x <= 1; x++) covered = max(covered, getCover(ivec2(gl_FragCoord.xy) + ivec2(x, y)));
      fragColor = vec4(min(${maxCover} / max(covered, 1e-3), 1.0));
    }`,
};

/** Puts edges into the scene: `u_color` is the scene with all of them, `u_second` how opaque they are. */
export const mixEdges: ScreenSnippet = {
  name: "mixEdges",
  frameUniforms: { ...u_color, ...u_second, ...u_lineWidth },
  vertex: cover,
  fragment: /* glsl */ `
    out vec4 fragColor;

    void main() {
      vec2 place = gl_FragCoord.xy / (float(${edgeCoverLines} * u_lineWidth) * vec2(textureSize(u_second, 0)));
      fragColor = texelFetch(u_color, ivec2(gl_FragCoord.xy), 0) * texture(u_second, place).r;
    }`,
};
