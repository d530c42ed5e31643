import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";
import type { RgbProps } from "#frontend/render/RenderPlan.ts";
import type { DrawParams, FrameParams } from "#frontend/webgl/draw/DrawParams.ts";
import { SurfaceGeometry } from "#frontend/webgl/graphics/SurfaceGeometry.ts";
import { maxFewColors } from "#frontend/webgl/graphics/VertexLookup.ts";
import type { Snippet } from "./ShaderProgram.ts";
import { setColor } from "./setColor.ts";

export type DrawSnippet = Snippet<FrameParams, DrawParams>;

/** The view: matrices, sizes and depths. */
export const view: DrawSnippet = {
  name: "view",
  frameUniforms: {
    u_projection: ["mat4", (uniform, frame) => uniform.setMatrix4(frame.projection)],
    /** Front, rear, 1 for a perspective view, device pixels in a CSS pixel. */
    u_frustum: [
      "vec4",
      (uniform, { camera, pixelRatio }) =>
        uniform.set4(camera.near, camera.far, camera.isPerspective ? 1 : 0, pixelRatio),
    ],
    u_viewport: ["vec2", (uniform, { width, height }) => uniform.set2(width, height)],
  },
  drawUniforms: {
    u_modelView: ["mat4", (uniform, draw) => uniform.setMatrix4(getModelView(draw))],
    /** Turns normals to eye coordinates, also where `u_modelView` stretches unevenly. */
    u_normalMatrix: ["mat3", (uniform, draw) => uniform.setMatrix3(getNormalMatrix(getModelView(draw)))],
  },
  common: /* glsl */ `
    /* How near a point in eye coordinates is: 1 at the front of the view's volume, 0 at its rear. */
    float getDepthFraction(float eyeZ) {
      return (u_frustum.y + eyeZ) / max(u_frustum.y - u_frustum.x, 1e-30);
    }

    /* Towards the viewer. */
    vec3 getToEye(vec3 eyePosition) {
      return u_frustum.z > 0.0 ? normalize(-eyePosition) : vec3(0.0, 0.0, 1.0);
    }`,
};

const modelView = new Float32Array(16);

/** Returns the matrix to eye coordinates, with the centre of the instances or the turn towards the viewer in it. */
export function getModelView({ frame, command }: DrawParams): Float32Array {
  const { primitive, branch } = command;
  const matrix = branch.getModelView(frame.camera);
  const center = primitive.instances?.center;
  const pivot = primitive.geometry.viewIndependentOrigin;
  if (!pivot && (!center || (center.x === 0 && center.y === 0 && center.z === 0))) return matrix;
  const { x, y, z } = pivot ?? center ?? { x: 0, y: 0, z: 0 };
  modelView.set(matrix);
  for (let row = 0; row < 3; row++) {
    modelView[12 + row] = matrix[row] * x + matrix[4 + row] * y + matrix[8 + row] * z + matrix[12 + row];
  }
  if (!pivot) return modelView;
  // Facing the viewer: the axes of the geometry are those of the eye, in the size that the branch gives them.
  const scale = Math.hypot(matrix[0], matrix[1], matrix[2]);
  modelView.fill(0, 0, 12);
  modelView[0] = modelView[5] = modelView[10] = scale;
  modelView[12] -= x * scale;
  modelView[13] -= y * scale;
  modelView[14] -= z * scale;
  return modelView;
}

const normalMatrix = new Float32Array(9);

/** Returns the inverse transpose of the matrix's turn and stretch, but for its size. It is good until the next call. */
function getNormalMatrix(m: Float32Array): Float32Array {
  for (let column = 0; column < 3; column++) {
    const a = 4 * ((column + 1) % 3);
    const b = 4 * ((column + 2) % 3);
    for (let row = 0; row < 3; row++) {
      const y = (row + 1) % 3;
      const z = (row + 2) % 3;
      normalMatrix[3 * column + row] = m[a + y] * m[b + z] - m[a + z] * m[b + y];
    }
  }
  // These are the cofactors. They have the size of the stretch squared, and point inwards in a mirror.
  const determinant = m[0] * normalMatrix[0] + m[1] * normalMatrix[1] + m[2] * normalMatrix[2];
  const size = Math.cbrt(determinant) ** 2 * Math.sign(determinant);
  if (size !== 0) for (let i = 0; i < 9; i++) normalMatrix[i] /= size;
  return normalMatrix;
}

/** Reads vertices from their table, see `VertexLookup`. */
export const vertexTable: DrawSnippet = {
  name: "vertexTable",
  drawUniforms: {
    u_vertLUT: [
      "highp usampler2D",
      (uniform, { command }) => {
        const { vertices } = command.primitive.geometry;
        uniform.setTexture(vertices.texture);
      },
    ],
    /** Width of the texture, texels a vertex, and 1 for quantized positions. */
    u_vertParams: [
      "ivec3",
      (uniform, { command }) => {
        const { width, numRgbaPerVertex, qParams } = command.primitive.geometry.vertices.table;
        uniform.setInt3(width, numRgbaPerVertex, qParams ? 1 : 0);
      },
    ],
    /** See `Palette`. Another texture of its kind stands in where there is none: without one, nothing would be drawn. */
    u_palette: [
      "highp usampler2D",
      (uniform, { command, frame }) =>
        uniform.setTexture(command.primitive.geometry.vertices.palette?.texture ?? frame.lineCodes),
    ],
    /** How many bits of a vertex's last number are the index of its feature. Those that follow are that of its colour. */
    u_featureBits: [
      "int",
      (uniform, { command }) => uniform.setInt(command.primitive.geometry.vertices.palette?.featureBits ?? 24),
    ],
    /** Positions are `u_qOrigin` and `u_qStep` times what is stored. */
    u_qOrigin: [
      "vec3",
      (uniform, { command }) => {
        const { x, y, z } = command.primitive.geometry.vertices.table.qParams?.origin ?? { x: 0, y: 0, z: 0 };
        uniform.set3(x, y, z);
      },
    ],
    u_qStep: [
      "vec3",
      (uniform, { command }) => {
        const { x, y, z } = command.primitive.geometry.vertices.table.qParams?.scale ?? { x: 1, y: 1, z: 1 };
        uniform.set3(x === 0 ? 0 : 1 / x, y === 0 ? 0 : 1 / y, z === 0 ? 0 : 1 / z);
      },
    ],
    /** The one colour; alpha is -1 when each vertex has its own. */
    u_color: [
      "vec4",
      (uniform, { command }) => {
        const color = command.primitive.geometry.vertices.table.uniformColor;
        if (color) setColor(uniform, color);
        else uniform.set4(0, 0, 0, -1);
      },
    ],
    /** In place of `u_palette` and `u_color` where software draws, which takes long to read textures. */
    u_fewColors: [
      `vec4[${maxFewColors}]`,
      (uniform, { command }) => {
        const { fewColors } = command.primitive.geometry.vertices;
        if (fewColors) uniform.setVec4s(fewColors);
      },
    ],
  },
  vertex: /* glsl */ `
    uint toFeatureIndex(uint number) { return number & ((1u << u_featureBits) - 1u); }
    vec4 toColor(uint number) {
      int index = int((number & 0x7ffffffu) >> u_featureBits);
      #if FEW_COLORS
        return u_fewColors[index];
      #else
        if (u_color.a >= 0.0) return u_color;
        return vec4(texelFetch(u_palette, ivec2(index & 1023, index >> 10), 0)) / 255.0;
      #endif
    }

    /* Surfaces and point clouds read attributes of their own, all others look vertices up. Where a vertex lies is a column and a row. */
    #if ATTRIBUTES
      #if POINTS
        in vec3 a_point;
        vec3 readPosition(ivec2 at) { return u_qOrigin + a_point * u_qStep; }
      #else
        /* Three floats, or two numbers of 16 bits in each: one format for both, see \`AttributeFormats\`. */
        in uvec3 a_position;
        vec3 readPosition(ivec2 at) {
          uvec3 quantized = uvec3(a_position.x & 0xffffu, a_position.x >> 16u, a_position.y & 0xffffu);
          return u_vertParams.z == 1 ? u_qOrigin + vec3(quantized) * u_qStep : uintBitsToFloat(a_position);
        }
      #endif
      in uint a_vertexFeature;

      uint readFeatureIndex(ivec2 at) { return toFeatureIndex(a_vertexFeature); }
      vec4 readColor(ivec2 at) { return toColor(a_vertexFeature); }
    #else
      /* Whole numbers are slow to divide, so the row is found in floats. */
      ivec2 findTexel(int index, int width) {
        int row = int((float(index) + 0.5) / float(width));
        int column = index - row * width;
        if (column < 0) return ivec2(column + width, row - 1);
        return column < width ? ivec2(column, row) : ivec2(column - width, row + 1);
      }

      ivec2 findVertex(int vertex) { return findTexel(vertex * u_vertParams.y, u_vertParams.x); }
      uvec4 readTexel(ivec2 at, int offset) { return texelFetch(u_vertLUT, ivec2(at.x + offset, at.y), 0); }
      uint firstWord(uvec4 texel) { return texel.x | (texel.y << 8u); }
      uint secondWord(uvec4 texel) { return texel.z | (texel.w << 8u); }
      float toFloat(uvec4 texel) { return uintBitsToFloat(firstWord(texel) | (secondWord(texel) << 16u)); }

      vec3 readPosition(ivec2 at) {
        uvec4 first = readTexel(at, 0);
        uvec4 second = readTexel(at, 1);
        if (u_vertParams.z == 0) return vec3(toFloat(first), toFloat(second), toFloat(readTexel(at, 2)));
        return u_qOrigin + vec3(firstWord(first), secondWord(first), firstWord(second)) * u_qStep;
      }

      uint readLast(ivec2 at) {
        uvec4 texel = readTexel(at, u_vertParams.z == 0 ? 3 : 2);
        return firstWord(texel) | (secondWord(texel) << 16u);
      }
      uint readFeatureIndex(ivec2 at) { return toFeatureIndex(readLast(at)); }
      vec4 readColor(ivec2 at) { return toColor(readLast(at)); }
    #endif`,
};

/** Places vertices where their instance is. */
export const instances: DrawSnippet = {
  name: "instances",
  drawUniforms: {
    /** Whether instances have features and colours of their own. */
    u_instanceFlags: [
      "ivec2",
      (uniform, { command }) => {
        const { instances } = command.primitive;
        uniform.setInt2(instances?.hasFeatures ? 1 : 0, instances?.hasOverrides ? 1 : 0);
      },
    ],
  },
  vertex: /* glsl */ `
    #if INSTANCED
      in vec4 a_instanceMatrixRow0;
      in vec4 a_instanceMatrixRow1;
      in vec4 a_instanceMatrixRow2;
      in uint a_featureId;
      in uvec4 a_instanceOverrides;
      in uvec4 a_instanceRgba;

      vec3 placeInstance(vec3 position) {
        vec4 p = vec4(position, 1.0);
        return vec3(dot(a_instanceMatrixRow0, p), dot(a_instanceMatrixRow1, p), dot(a_instanceMatrixRow2, p));
      }

      vec3 turnInstance(vec3 normal) {
        mat3 rows = mat3(a_instanceMatrixRow0.xyz, a_instanceMatrixRow1.xyz, a_instanceMatrixRow2.xyz);
        /* The cofactors keep normals upright under uneven scales, but turn them inwards in a mirror. */
        vec3 first = cross(rows[1], rows[2]);
        vec3 turned = vec3(dot(first, normal), dot(cross(rows[2], rows[0]), normal), dot(cross(rows[0], rows[1]), normal));
        return dot(rows[0], first) < 0.0 ? -turned : turned;
      }

      float getInstanceScale() {
        return length(vec3(a_instanceMatrixRow0.x, a_instanceMatrixRow1.x, a_instanceMatrixRow2.x));
      }

      uint getFeatureIndex(ivec2 at) { return u_instanceFlags.x == 1 ? a_featureId : readFeatureIndex(at); }

      vec4 applyInstanceColor(vec4 color) {
        if (u_instanceFlags.y == 0) return color;
        if ((a_instanceOverrides.x & 2u) != 0u) color.rgb = vec3(a_instanceRgba.rgb) / 255.0;
        if ((a_instanceOverrides.x & 4u) != 0u) color.a = float(a_instanceRgba.a) / 255.0;
        return color;
      }
    #else
      vec3 placeInstance(vec3 position) { return position; }
      vec3 turnInstance(vec3 normal) { return normal; }
      float getInstanceScale() { return 1.0; }
      uint getFeatureIndex(ivec2 at) {
        #if FEATURES || CONTOURED || OUTPUT == 2 || OUTPUT == 5
          return readFeatureIndex(at);
        #else
          return 0u;
        #endif
      }
      vec4 applyInstanceColor(vec4 color) { return color; }
    #endif

    /* How long a unit of the geometry is where it is drawn: on sheets, drawings are smaller than they are. */
    float getScale() { return length(u_modelView[0].xyz) * getInstanceScale(); }

    vec3 toEyeSpace(ivec2 at) {
      vec3 position = readPosition(at);
      #if ANIMATED && ATTRIBUTES
        position += getDisplacement(gl_VertexID);
      #elif ANIMATED
        position += getDisplacement(findTexel(at.y * u_vertParams.x + at.x, u_vertParams.y).y);
      #endif
      return (u_modelView * vec4(placeInstance(position), 1.0)).xyz;
    }`,
};

/** Finds out how a feature is drawn, see `FeatureLookup`. */
export const features: DrawSnippet = {
  name: "features",
  frameUniforms: {
    u_excludeNonLocatable: ["bool", (uniform, frame) => uniform.setInt(frame.excludeNonLocatable ? 1 : 0)],
  },
  drawUniforms: {
    u_featureLUT: [
      "highp usampler2D",
      (uniform, { lookup }) => {
        if (lookup) uniform.setTexture(lookup.texture);
      },
    ],
    u_featureLUTWidth: ["int", (uniform, { lookup }) => uniform.setInt(lookup?.texture.width ?? 1)],
    /** Which vertices are drawn: 0 all, 1 the opaque ones, 2 the translucent ones. */
    u_alphaTest: ["int", (uniform, { alphaTest }) => uniform.setInt(alphaTest), "0"],
    /** Whether the view draws what is translucent as if it were opaque. */
    u_isOpaque: [
      "bool",
      (uniform, { command }) => uniform.setInt(command.branch.viewFlags.transparency ? 0 : 1),
      "false",
    ],
    /** Added to the index of a feature; 0 where there are no features. */
    u_batchBase: [
      "uint",
      (uniform, { batchBase, command }) => {
        const hasFeatures =
          command.primitive.geometry.vertices.table.featureIndexType !== FeatureIndexType.Empty ||
          command.primitive.instances?.hasFeatures;
        uniform.setUint(hasFeatures ? batchBase : 0);
      },
    ],
  },
  vertex: /* glsl */ `
    struct Feature {
      uint flags;
      float weight;
      uint lineCode;
      vec4 color;
      vec4 lineColor;
    };

    const uint kLineRgb = 1u;
    const uint kRgb = 2u;
    const uint kAlpha = 4u;
    const uint kLineAlpha = 8u;
    const uint kFlashed = 16u;
    const uint kNonLocatable = 32u;
    const uint kLineCode = 64u;
    const uint kWeight = 128u;
    const uint kHilited = 256u;
    const uint kEmphasized = 512u;
    const uint kAlwaysTranslucent = 1024u;
    const uint kInvisibleDuringPick = 2048u;
    const uint kInvisible = 4096u;
    const uint kIgnoreMaterial = 8192u;

    #if FEATURES
      uvec4 readFeatureTexel(int index) {
        return texelFetch(u_featureLUT, ivec2(index % u_featureLUTWidth, index / u_featureLUTWidth), 0);
      }

      Feature readFeature(uint index) {
        int at = int(index) * 3;
        uvec4 first = readFeatureTexel(at);
        Feature feature;
        feature.flags = first.x | (first.y << 8u);
        feature.weight = float(first.z);
        feature.lineCode = first.w;
        feature.color = vec4(readFeatureTexel(at + 1)) / 255.0;
        feature.lineColor = vec4(readFeatureTexel(at + 2)) / 255.0;
        return feature;
      }
    #else
      Feature readFeature(uint index) { return Feature(0u, 0.0, 0u, vec4(0.0), vec4(0.0)); }
    #endif

    /* Whether what is being drawn leaves the feature out. */
    bool isOmitted(Feature feature) {
      uint omitting = kInvisible;
      #if OUTPUT == 2
        omitting |= kInvisibleDuringPick;
        if (u_excludeNonLocatable) omitting |= kNonLocatable;
      #elif OUTPUT == 3 && !CLASSIFIED
        if ((feature.flags & (kHilited | kFlashed | kEmphasized)) == 0u) return true;
      #endif
      return (feature.flags & omitting) != 0u;
    }

    float applyTransparencyFlag(float alpha, Feature feature) {
      return u_isOpaque && (feature.flags & kAlwaysTranslucent) == 0u ? 1.0 : alpha;
    }

    /* Whether another pass draws things of this alpha. */
    bool isOtherAlpha(float alpha) {
      return (u_alphaTest == 1 && alpha < 1.0) || (u_alphaTest == 2 && alpha >= 1.0);
    }

    /* Where a vertex goes that isn't drawn: outside of the view, all of a triangle in one point. */
    const vec4 kNowhere = vec4(2.0, 2.0, 0.5, 1.0);`,
};

/** Drops what a clip cuts away, or colours it as the view's clip style says. */
export const clips: DrawSnippet = {
  name: "clips",
  drawUniforms: {
    u_clips: [
      "highp sampler2D",
      (uniform, { clip }) => {
        if (clip) uniform.setTexture(clip.texture);
      },
    ],
    u_numClipRows: ["int", (uniform, { clip }) => uniform.setInt(clip?.numRows ?? 0)],
    /** Colours inside and outside of the clip, and where it cuts; alpha 0 for none, or the width of the cut in pixels. */
    u_clipColors: [
      "vec4[3]",
      (uniform, { frame, command }) => {
        const { insideColor, outsideColor, colorizeIntersection, intersectionStyle } = frame.plan.clipStyle;
        const cut = colorizeIntersection ? intersectionStyle : undefined;
        const isDisabled = command.branch.isClipStyleDisabled;
        const toRow = (color: RgbProps | undefined, w = 1) =>
          color && !isDisabled ? [color.r / 255, color.g / 255, color.b / 255, w] : [0, 0, 0, 0];
        const width = (cut?.width ?? 0) * frame.pixelRatio;
        uniform.setVec4s([...toRow(insideColor), ...toRow(outsideColor), ...toRow(cut?.color, width)]);
      },
    ],
  },
  fragment: /* glsl */ `
    #if CLIP
      /*
       * Returns how far inside of the clip a point is: less than 0 outside. Rows with a normal are planes. One without
       * ends a convex set; with w = 0 also the union that it is in.
       */
      float getClipDistance(vec3 eyePosition) {
        const float kFar = 1e30;
        float inAll = kFar;
        float inUnion = -kFar;
        float inSet = kFar;
        for (int i = 0; i < u_numClipRows; i++) {
          vec4 row = texelFetch(u_clips, ivec2(0, i), 0);
          if (row.xyz != vec3(0.0)) {
            inSet = min(inSet, dot(row.xyz, eyePosition) - row.w);
            continue;
          }
          inUnion = max(inUnion, inSet);
          inSet = kFar;
          if (row.w > 0.0) continue;
          inAll = min(inAll, inUnion);
          inUnion = -kFar;
        }
        return inAll;
      }

      #if OUTPUT == 6
        /* Returns how many sets of a union hold a point or have it behind them, multiplied over all unions. */
        float countClipSets(vec3 eyePosition) {
          float inAll = 1.0;
          float inUnion = 0.0;
          float inSet = 1.0;
          for (int i = 0; i < u_numClipRows; i++) {
            vec4 row = texelFetch(u_clips, ivec2(0, i), 0);
            if (row.xyz != vec3(0.0)) {
              /* Planes that keep the viewer cut away only what lies behind. */
              bool keepsViewer = u_frustum.z > 0.0 ? row.w <= 0.0 : row.z > -1e-6;
              inSet = !keepsViewer && dot(row.xyz, eyePosition) < row.w ? 0.0 : inSet;
              continue;
            }
            inUnion += inSet;
            inSet = 1.0;
            if (row.w > 0.0) continue;
            inAll *= inUnion;
            inUnion = 0.0;
          }
          return inAll;
        }
      #endif

      /* Returns the colour with what the clip does to it; without alpha where nothing is left. */
      vec4 clipColor(vec4 color, vec3 eyePosition) {
        float inside = getClipDistance(eyePosition);
        float pixel = fwidth(inside);
        if (inside < 0.0) return u_clipColors[1].a > 0.0 ? vec4(u_clipColors[1].rgb, color.a) : vec4(0.0);
        if (inside < pixel * u_clipColors[2].a) return vec4(u_clipColors[2].rgb, color.a);
        return u_clipColors[0].a > 0.0 ? vec4(u_clipColors[0].rgb, color.a) : color;
      }
    #endif`,
};

/** Whether light makes surfaces brighter and darker. Edges go with their surfaces. */
function isDrawnLit({ command: { primitive, branch } }: DrawParams): boolean {
  const { geometry } = primitive;
  const { lighting, renderMode } = branch.viewFlags;
  const mayBeLit = geometry instanceof SurfaceGeometry ? geometry.isLit : geometry.isEdge;
  return mayBeLit && lighting && renderMode === RenderMode.SmoothShade;
}

/** Writes what the program is for. `v_feature` is the picked feature's number, `v_emphasis` how it stands out. */
export const outputs: DrawSnippet = {
  name: "outputs",
  frameUniforms: {
    u_sceneDepth: [
      "highp sampler2D",
      (uniform, { sceneDepth }) => {
        if (sceneDepth) uniform.setTexture(sceneDepth);
      },
    ],
    u_openings: [
      "highp sampler2D",
      (uniform, { openings }) => {
        if (openings) uniform.setTexture(openings);
      },
    ],
    u_isVolume: ["bool", (uniform, { isVolume }) => uniform.setInt(isVolume ? 1 : 0)],
    /** While most elements are faded, near ones don't stand out among them. */
    u_isFadeOutActive: ["bool", (uniform, { plan }) => uniform.setInt(plan.isFadeOutActive ? 1 : 0)],
  },
  drawUniforms: {
    /** How flashes are marked: 1 for what gets brighter, less for what takes on the hilite colour. */
    u_flashMark: ["float", (uniform, draw) => uniform.setFloat(isDrawnLit(draw) ? 1 : 0.5)],
    u_planar: ["uint", (uniform, { command }) => uniform.setUint(command.primitive.geometry.isPlanar ? 8 : 0)],
  },
  vertex: /* glsl */ `
    #if OUTPUT == 1 || OUTPUT == 2
      out float v_depthFraction;
    #endif
    #if OUTPUT == 2 || OUTPUT == 5
      flat out uint v_feature;
    #endif
    #if OUTPUT == 3 || OUTPUT == 5
      flat out vec3 v_emphasis;
    #endif
    #if CLIP || CLASSIFIED || TEXTURED || SHINY
      out vec3 v_eyePosition;
    #endif

    /* Sets what the fragment shader needs beside colours. */
    void setOutputs(vec3 eyePosition, uint featureIndex, Feature feature) {
      #if OUTPUT == 1 || OUTPUT == 2
        v_depthFraction = getDepthFraction(eyePosition.z);
      #endif
      #if OUTPUT == 2 || OUTPUT == 5
        v_feature = u_batchBase == 0u ? 0u : u_batchBase + featureIndex;
      #endif
      #if OUTPUT == 3 || OUTPUT == 5
        uint flags = feature.flags;
        v_emphasis = vec3((flags & kHilited) != 0u, (flags & kFlashed) != 0u, (flags & kEmphasized) != 0u);
      #endif
      #if CLIP || CLASSIFIED || TEXTURED || SHINY
        v_eyePosition = eyePosition;
      #endif
    }`,
  fragment: /* glsl */ `
    #if OUTPUT == 1 || OUTPUT == 2
      in float v_depthFraction;
    #endif
    #if CLIP || CLASSIFIED || TEXTURED || SHINY
      in vec3 v_eyePosition;
    #endif

    #if OUTPUT == 0
      out vec4 fragColor;
      void writeOutputs(vec4 color, uint kind) { fragColor = vec4(color.rgb * color.a, color.a); }
    #elif OUTPUT == 1
      layout(location = 0) out vec4 fragSum;
      layout(location = 1) out vec4 fragWeight;

      /* Near things count more, so that the nearest colour prevails without any sorting. */
      void writeOutputs(vec4 color, uint kind) {
        float weight = color.a * (u_isFadeOutActive ? 1.0 : mix(0.05, 10.0, v_depthFraction * v_depthFraction));
        fragSum = vec4(color.rgb * weight, color.a);
        fragWeight = vec4(weight, 0.0, 0.0, color.a);
      }
    #elif OUTPUT == 2
      flat in uint v_feature;
      out uvec2 fragPick;

      /* The lowest bits of the distance make room for the kind of geometry, with 8 for planar ones. */
      void writeOutputs(vec4 color, uint kind) {
        uint distance = floatBitsToUint(clamp(v_depthFraction, 1e-7, 1.0)) & ~15u;
        uint feature = v_feature;
        #if LAYERED
          if (g_layerFeature > 0u && u_batchBase > 0u) feature = u_batchBase + g_layerFeature - 1u;
        #endif
        #if CLASSIFIED
          if (g_marks.x > 0.5) feature = u_classifierBase + uint(g_marks.x + 0.5);
        #endif
        fragPick = uvec2(feature, distance | kind | u_planar);
      }
    #elif OUTPUT == 3
      flat in vec3 v_emphasis;
      out vec4 fragEmphasis;

      /* Red: hilited. Green: hilited and not hidden. Blue: flashed and not hidden. Alpha: emphasized. */
      void writeOutputs(vec4 color, uint kind) {
        float depth = texelFetch(u_sceneDepth, ivec2(gl_FragCoord.xy), 0).r;
        /* The scene has the depth of another point of the pixel where edges are smoothed. */
        float slack = depth * 1e-4 + fwidth(gl_FragCoord.z) + (u_frustum.z > 0.0 ? 0.0 : 1e-6);
        float isSeen = gl_FragCoord.z >= depth - slack ? 1.0 : 0.0;
        vec3 emphasis = v_emphasis;
        #if CLASSIFIED
          emphasis = max(emphasis, g_marks.yzw);
        #endif
        fragEmphasis = vec4(emphasis.x, emphasis.x * isSeen, emphasis.y * isSeen * u_flashMark, emphasis.z * isSeen);
      }
    #elif OUTPUT == 5
      flat in uint v_feature;
      flat in vec3 v_emphasis;
      layout(location = 0) out vec4 fragColor;
      layout(location = 1) out vec4 fragMarks;

      /* See VolumeMap for how bodies are counted. */
      void writeOutputs(vec4 color, uint kind) {
        float count = u_isVolume && gl_FrontFacing ? -1.0 : 1.0;
        fragColor = vec4(color.rgb, 1.0) * count;
        fragMarks = vec4(float(v_feature), v_emphasis) * count;
      }
    #elif OUTPUT == 6
      out vec4 fragCount;
      void writeOutputs(vec4 color, uint kind) {
        float count = gl_FrontFacing ? -1.0 : 1.0;
        fragCount = vec4(count, count, 0.0, 0.0);
        #if CLIP
          float isKept = getClipDistance(v_eyePosition) < 0.0 ? 0.0 : 1.0;
          fragCount = vec4(count * isKept, count * countClipSets(v_eyePosition), max(count, 0.0) * (1.0 - isKept), 0.0);
        #endif
      }
    #else
      void writeOutputs(vec4 color, uint kind) {}
    #endif`,
};
