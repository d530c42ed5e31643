/*
 * Blends a stack of pictures over a base colour on terrain, and finds which feature the uppermost
 * visible picture belongs to. Setters copy rectangles, clips and modes from the command's pictures
 * into shared arrays, where picture i takes the four numbers from i * 4. The shader goes through
 * the pictures in list order, so later ones cover earlier ones.
 */
import { maxDrapedPictures } from "#frontend/render/RenderSystem.ts";
import type { DrawParams } from "#frontend/webgl/draw/DrawParams.ts";
import { Texture } from "#frontend/webgl/graphics/Texture.ts";
import type { UniformSource } from "./ShaderProgram.ts";
import type { DrawSnippet } from "./vertices.ts";

/**
 * These arrays are reused by all draws, so a setter fills and hands over its array in one go.
 * Slots past the current pictures keep numbers of earlier draws; `u_numLayers` keeps the shader
 * from reading them. A list longer than `maxDrapedPictures` would make `set` throw.
 */
const rectangles = new Float32Array(maxDrapedPictures * 4);
const clips = new Float32Array(maxDrapedPictures * 4);
const modes = new Float32Array(maxDrapedPictures * 4);
/**
 * Builds both the samplers and the unrolled `if` lines of `mixLayers`, so the two agree. The calls
 * are written out because GLSL ES 3.00 can't index samplers by a loop variable.
 */
const numbers = Array.from({ length: maxDrapedPictures }, (_, i) => i);

/** Each picture has a sampler of its own; those that are not needed take the first one's. */
const samplers = Object.fromEntries(
  numbers.map((i): [string, UniformSource<DrawParams>] => [
    `u_layer${i}`,
    [
      "sampler2D",
      (uniform, { command }) => {
        const pictures = command.primitive.layers?.pictures ?? [];
        const texture = (pictures[i] ?? pictures[0])?.texture;
        if (texture instanceof Texture) uniform.setTexture(texture.handle);
      },
    ],
  ]),
);

/** Pictures that lie over each other on a piece of terrain. */
export const layers: DrawSnippet = {
  name: "layers",
  drawUniforms: {
    ...samplers,
    /** Left, bottom, width and height of what each picture covers. */
    u_layerRects: [
      `vec4[${maxDrapedPictures}]`,
      (uniform, { command }) => {
        // A picture from (0.25, 0.5) to (0.75, 1) gives 0.25, 0.5, 0.5, 0.5. The shader divides by
        // the size, so width and height must not be 0.
        command.primitive.layers?.pictures.forEach(({ rectangle: { low, high } }, i) => {
          rectangles.set([low.x, low.y, high.x - low.x, high.y - low.y], i * 4);
        });
        uniform.setVec4s(rectangles);
      },
    ],
    /** Left, bottom, right and top of where each picture is shown. */
    u_layerClips: [
      `vec4[${maxDrapedPictures}]`,
      (uniform, { command }) => {
        // Without a clip the whole rectangle is shown. The shader tests both, so a clip that
        // reaches beyond the rectangle adds nothing.
        command.primitive.layers?.pictures.forEach(({ rectangle, clip: { low, high } = rectangle }, i) => {
          clips.set([low.x, low.y, high.x, high.y], i * 4);
        });
        uniform.setVec4s(clips);
      },
    ],
    /** Alpha, and the number of the feature after 1; 0 for none. */
    u_layerModes: [
      `vec4[${maxDrapedPictures}]`,
      (uniform, { command }) => {
        // The alpha scales the whole premultiplied texel. Feature 0 is stored as 1, which keeps it
        // apart from none. It counts where the scaled texel has an alpha above 0.1.
        command.primitive.layers?.pictures.forEach(({ transparency = 0, featureIndex }, i) => {
          modes.set([1 - transparency, featureIndex === undefined ? 0 : featureIndex + 1], i * 4);
        });
        uniform.setVec4s(modes);
      },
    ],
    u_numLayers: ["int", (uniform, { command }) => uniform.setInt(command.primitive.layers?.pictures.length ?? 0)],
    /** Not premultiplied. */
    u_layerBase: [
      "vec4",
      (uniform, { command }) => {
        // Without a base colour, t of 255 gives alpha 0, so the pictures start on nothing.
        const { r, g, b, t } = command.primitive.layers?.baseColor?.colors ?? { r: 255, g: 255, b: 255, t: 255 };
        uniform.set4(r / 255, g / 255, b / 255, 1 - t / 255);
      },
    ],
  },
  fragment: /* glsl */ `
    #if LAYERED
      /* The feature of the uppermost picture that is seen, after 1; 0 for the surface's own. */
      uint g_layerFeature = 0u;

      vec4 addLayer(vec4 below, sampler2D picture, int i, vec2 uv) {
        vec2 at = (uv - u_layerRects[i].xy) / u_layerRects[i].zw;
        vec4 texel = texture(picture, vec2(at.x, 1.0 - at.y)) * u_layerModes[i].x;
        bool isInside = all(greaterThanEqual(uv, u_layerClips[i].xy)) && all(lessThanEqual(uv, u_layerClips[i].zw));
        if (!isInside || any(lessThan(at, vec2(0.0))) || any(greaterThan(at, vec2(1.0)))) return below;
        if (texel.a > 0.1 && u_layerModes[i].y > 0.0) g_layerFeature = uint(u_layerModes[i].y);
        return texel + below * (1.0 - texel.a);
      }

      /* Returns the base with all pictures, premultiplied. */
      vec4 mixLayers(vec2 uv) {
        /* Where edges are smoothed, the middle of a pixel can lie beside the surface, and there pictures end. */
        uv = clamp(uv, 0.0001, 0.9999);
        vec4 color = vec4(u_layerBase.rgb * u_layerBase.a, u_layerBase.a);
        ${numbers.map((i) => `if (u_numLayers > ${i}) color = addLayer(color, u_layer${i}, ${i}, uv);`).join("\n        ")}
        return color;
      }
    #endif`,
};
