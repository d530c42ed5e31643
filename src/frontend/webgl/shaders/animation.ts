import type { AnimatedChannel, AnimParams } from "#frontend/webgl/graphics/AuxLookup.ts";
import type { Uniform } from "./ShaderProgram.ts";
import type { DrawSnippet } from "./vertices.ts";

/** Both moments and the part between them; a first index of -1 for no channel. */
function setMoment(uniform: Uniform, channel: AnimParams | undefined): void {
  uniform.set3(channel?.index0 ?? -1, channel?.index1 ?? -1, channel?.fraction ?? 0);
}

function setVector(uniform: Uniform, values: AnimatedChannel["origin"] | undefined): void {
  uniform.set3(values?.[0] ?? 0, values?.[1] ?? 0, values?.[2] ?? 0);
}

/** Moves and colours vertices by the channels that meshes bring, see `AuxLookup`. */
export const animation: DrawSnippet = {
  name: "animation",
  drawUniforms: {
    u_auxLUT: [
      "highp usampler2D",
      (uniform, { animation }) => animation && uniform.setTexture(animation.lookup.texture),
    ],
    /** Width of the texture, numbers of 16 bits that a vertex has. */
    u_auxParams: [
      "ivec2",
      (uniform, { animation }) => {
        if (!animation) return;
        const { width, numBytesPerVertex } = animation.lookup.table;
        uniform.setInt2(width, numBytesPerVertex / 2);
      },
    ],
    u_displacement: ["vec3", (uniform, { animation }) => setMoment(uniform, animation?.displacement)],
    u_displacementOrigin: ["vec3", (uniform, { animation }) => setVector(uniform, animation?.displacement?.origin)],
    u_displacementStep: ["vec3", (uniform, { animation }) => setVector(uniform, animation?.displacement?.step)],
    u_animatedNormals: ["vec3", (uniform, { animation }) => setMoment(uniform, animation?.normals)],
    u_scalar: ["vec3", (uniform, { animation }) => setMoment(uniform, animation?.scalar)],
    u_scalarStep: [
      "vec2",
      (uniform, { animation }) => {
        const { origin, step } = animation?.scalar ?? { origin: [0], step: [0] };
        uniform.set2(origin[0], step[0]);
      },
    ],
  },
  vertex: /* glsl */ `
    #if ANIMATED
      float readAuxWord(int vertex, float index) {
        int word = vertex * u_auxParams.y + int(index);
        int texel = word >> 1;
        int row = texel / u_auxParams.x;
        uvec4 bytes = texelFetch(u_auxLUT, ivec2(texel - row * u_auxParams.x, row), 0);
        return float((word & 1) == 0 ? bytes.x | (bytes.y << 8u) : bytes.z | (bytes.w << 8u));
      }

      vec3 readAuxVector(int vertex, float index) {
        return vec3(readAuxWord(vertex, index), readAuxWord(vertex, index + 1.0), readAuxWord(vertex, index + 2.0));
      }

      vec3 getDisplacement(int vertex) {
        if (u_displacement.x < 0.0) return vec3(0.0);
        vec3 stored = mix(readAuxVector(vertex, u_displacement.x), readAuxVector(vertex, u_displacement.y), u_displacement.z);
        return u_displacementOrigin + stored * u_displacementStep;
      }

      float getScalar(int vertex) {
        float stored = mix(readAuxWord(vertex, u_scalar.x), readAuxWord(vertex, u_scalar.y), u_scalar.z);
        return u_scalarStep.x + stored * u_scalarStep.y;
      }
    #endif`,
};
