import { LightSettings } from "#common/display/LightSettings.ts";
import { FillFlags } from "#common/render/FillFlags.ts";
import { MonochromeMode } from "#common/render/MonochromeMode.ts";
import { RenderTextureType } from "#common/render/RenderTexture.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { DrawParams } from "#frontend/webgl/draw/DrawParams.ts";
import type { Material } from "#frontend/webgl/graphics/Material.ts";
import { SurfaceGeometry } from "#frontend/webgl/graphics/SurfaceGeometry.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { setColor } from "./setColor.ts";
import type { DrawSnippet } from "./vertices.ts";

/** Colours that a whole view changes. */
export const viewColors: DrawSnippet = {
  name: "viewColors",
  drawUniforms: {
    /** The colour of monochrome views. Alpha: 0 for none, 1 for all alike, 2 for the brightness of the own colour. */
    u_monochrome: [
      "vec4",
      (uniform, { frame, command }) => {
        const { monoColor, monochromeMode } = frame.plan;
        const { r, g, b } = monoColor.colors;
        const mode = monochromeMode === MonochromeMode.Flat ? 1 : 2;
        uniform.set4(r / 255, g / 255, b / 255, command.branch.viewFlags.monochrome ? mode : 0);
      },
      "vec4(0.0)",
    ],
    u_reverseWhiteOnWhite: ["bool", (uniform, draw) => uniform.setInt(wantWhiteReversal(draw) ? 1 : 0), "false"],
  },
  common: /* glsl */ `
    vec3 applyMonochrome(vec3 rgb) {
      if (u_monochrome.a == 0.0) return rgb;
      return u_monochrome.a == 1.0 ? u_monochrome.rgb : u_monochrome.rgb * dot(rgb, vec3(0.3, 0.59, 0.11));
    }`,
  vertex: /* glsl */ `
    vec3 applyViewColors(vec3 rgb) {
      if (u_monochrome.a > 0.0) return applyMonochrome(rgb);
      return u_reverseWhiteOnWhite && rgb == vec3(1.0) ? vec3(0.0) : rgb;
    }`,
};

/** White lines and unlit white surfaces would vanish on a white background. */
function wantWhiteReversal({ frame, command }: DrawParams): boolean {
  const { plan } = frame;
  const { viewFlags } = command.branch;
  if (!viewFlags.whiteOnWhiteReversal) return false;
  if (!plan.whiteOnWhiteReversal.ignoreBackgroundColor && plan.bgColor.getRgb() !== ColorDef.white.getRgb())
    return false;
  const { geometry } = command.primitive;
  if (!(geometry instanceof SurfaceGeometry)) return true;
  if (geometry.texture?.type === RenderTextureType.Glyph) return true;
  const { fillFlags } = geometry.surface;
  if ((fillFlags & FillFlags.Background) !== 0 || geometry.wantTextures(viewFlags)) return false;
  const { renderMode } = viewFlags;
  const hasFillsOnly = renderMode === RenderMode.Wireframe || renderMode === RenderMode.HiddenLine;
  if (hasFillsOnly) return (fillFlags & FillFlags.Always) !== 0;
  return !viewFlags.visibleEdges && !(geometry.isLit && viewFlags.lighting);
}

function getSurface({ command }: DrawParams): SurfaceGeometry | undefined {
  const { geometry } = command.primitive;
  return geometry instanceof SurfaceGeometry ? geometry : undefined;
}

/** Directions of pictures on facets are rounded to this many steps for each axis. */
const directionSteps = 4096;

/** Returns where the mesh's origin lies in the model. */
function getModelOrigin({ command }: DrawParams): XYAndZ {
  const { matrix, origin } = command.branch.transform;
  return matrix.multiplyTransposeXYZ(origin.x, origin.y, origin.z);
}

/**
 * Whether a surface is drawn lit, opaque and in its own colours, as most are: then `PLAIN` programs, which have constants
 * in place of many uniforms, draw the same.
 */
export function isPlain(draw: DrawParams): boolean {
  return getSurface(draw)?.isLit === true && draw.command.branch.viewFlags.lighting && hasOwnColors(draw);
}

/** Whether a surface is drawn opaque and in the colours that it has itself. */
function hasOwnColors(draw: DrawParams): boolean {
  const { command, alphaTest, lookup } = draw;
  const { viewFlags, isViewCoords } = command.branch;
  const geometry = getSurface(draw);
  return (
    geometry !== undefined &&
    (!geometry.material || hasPictureOnly(geometry.material)) &&
    geometry.texture?.isTranslucent !== true &&
    (geometry.surface.fillFlags & FillFlags.Background) === 0 &&
    !geometry.vertices.table.hasTranslucency &&
    viewFlags.renderMode === RenderMode.SmoothShade &&
    // Features and instances may be translucent where their mesh isn't.
    !lookup?.anyTranslucent &&
    !command.primitive.instances?.hasOverrides &&
    !viewFlags.monochrome &&
    !isViewCoords &&
    alphaTest === 0 &&
    !wantWhiteReversal(draw)
  );
}

/** Whether a material changes nothing but the picture. */
function hasPictureOnly({ diffuseColor, diffuseWeight, specularWeight, alpha }: Material): boolean {
  return !diffuseColor && diffuseWeight === 1 && specularWeight === 0 && alpha === 1;
}

/**
 * Whether a plain surface shows nothing but its picture, on triangles that are lit all over alike: then `FACETED` programs,
 * which do far less for each pixel, draw the same.
 */
export function isFaceted(draw: DrawParams): boolean {
  const geometry = getSurface(draw);
  if (!geometry?.hasFacets || !geometry.texture) return false;
  const { texture, material, surface } = geometry;
  // Features may have colours of their own in place of the picture.
  if (draw.lookup || draw.animation || texture.hasLayers || texture.type === RenderTextureType.Glyph) return false;
  if (surface.textureMapping) return surface.textureMapping.isTinted !== true;
  return material?.textureMapping?.params.weight === 1;
}

/**
 * Whether a surface shows nothing but the texels of an opaque picture, as signs and photographed surfaces do: then `BARE` programs
 * draw the same, which do nothing else.
 */
export function isBare(draw: DrawParams): boolean {
  const geometry = getSurface(draw);
  if (!geometry?.texture || geometry.isLit || geometry.isTextureProjected || geometry.hasConstantLod) return false;
  if (geometry.texture.type === RenderTextureType.Glyph || geometry.surface.textureMapping?.isTinted) return false;
  if (
    draw.lookup ||
    draw.animation ||
    draw.clip ||
    draw.classification ||
    draw.contours ||
    draw.command.primitive.layers
  )
    return false;
  return (geometry.material?.textureMapping?.params.weight ?? 1) === 1 && hasOwnColors(draw);
}

/** Surfaces that shine less have highlights at the corners of their triangles alone, which takes less time. */
const leastShine = 0.25;

/** Whether a surface shines so strongly that highlights in the middle of large triangles would be missed. */
export function isShiny(draw: DrawParams): boolean {
  const { viewFlags } = draw.command.branch;
  const surface = getSurface(draw);
  const isLit = surface?.isLit && viewFlags.lighting && viewFlags.renderMode === RenderMode.SmoothShade;
  if (!isLit || !viewFlags.materials) return false;
  const { specularIntensity } = draw.frame.plan.lights ?? LightSettings.defaults;
  return (surface.material?.specularWeight ?? 0) * specularIntensity >= leastShine;
}

/** Triangles. Light is worked out at their corners, except how the viewer's changes over them, and strong highlights. */
export const surface: DrawSnippet = {
  name: "surface",
  frameUniforms: {
    /** What is taken off the depth in clip space to move something away by the size of a pixel. */
    u_depthPerPixel: [
      "float",
      (uniform, { projection, camera }) => {
        const toClip = projection[11] === 0 ? projection[10] : projection[14];
        // Surfaces in view coordinates keep their depth.
        uniform.setFloat(projection === camera.projection ? toClip * camera.pixelSize : 0);
      },
    ],
    /** In clip space, at distance 1. */
    u_pixelSize: ["vec2", (uniform, { width, height }) => uniform.set2(2 / width, 2 / height)],
    /** The mean cosine of the angles between the middle of the view and what its pixels show. */
    u_meanCosine: [
      "float",
      (uniform, { projection: p }) => {
        const isPerspective = p[11] !== 0;
        uniform.setFloat(isPerspective ? 1 / Math.sqrt(1 + (1 / p[0] ** 2 + 1 / p[5] ** 2) / 3) : 1);
      },
    ],
  },
  drawUniforms: {
    /** See `ViewLights`. */
    u_lights: [
      "vec4[4]",
      (uniform, { frame, command }) =>
        uniform.setConstantVec4s((command.branch.getLights(frame.camera) ?? frame.lights).values),
    ],
    /** 1 where the surface is lit; 2 for light in view coordinates. */
    u_lighting: [
      "int",
      (uniform, draw) => {
        const { viewFlags, isViewCoords } = draw.command.branch;
        const surface = getSurface(draw);
        const reflectsLight = !viewFlags.materials || surface?.material?.diffuseWeight !== 0;
        const isLit =
          surface?.isLit && reflectsLight && viewFlags.lighting && viewFlags.renderMode === RenderMode.SmoothShade;
        uniform.setInt(isLit ? (isViewCoords ? 2 : 1) : 0);
      },
      "1",
    ],
    /** The colour that a material or the view gives the surface; alpha is -1 for none. */
    u_surfaceColor: [
      "vec4",
      (uniform, draw) => {
        const { viewFlags } = draw.command.branch;
        const geometry = getSurface(draw);
        const material = viewFlags.materials ? geometry?.material : undefined;
        const fillFlags = geometry?.surface.fillFlags ?? 0;
        const isBlank = viewFlags.renderMode === RenderMode.HiddenLine && (fillFlags & FillFlags.Always) === 0;
        if (isBlank || (fillFlags & FillFlags.Background) !== 0) setColor(uniform, draw.frame.plan.bgColor);
        else if (material?.diffuseColor) setColor(uniform, material.diffuseColor);
        else uniform.set4(0, 0, 0, -1);
      },
      "vec4(0.0, 0.0, 0.0, -1.0)",
    ],
    /** Brightness in light, strength and exponent of highlights, alpha. */
    u_material: [
      "vec4",
      (uniform, draw) => {
        const material = draw.command.branch.viewFlags.materials ? getSurface(draw)?.material : undefined;
        uniform.set4(
          material?.diffuseWeight ?? 1,
          material?.specularWeight ?? 0,
          material?.specularExponent ?? 1,
          material?.alpha ?? 1,
        );
      },
      "vec4(1.0, 0.0, 1.0, 1.0)",
    ],
    /** Surfaces that aren't more opaque than this are left out; -1 for none. */
    u_omittedAlpha: [
      "float",
      (uniform, { command, frame }) => {
        const { renderMode } = command.branch.viewFlags;
        const edges = command.branch.edges ?? frame.plan.hline;
        const hasHiddenLines = renderMode === RenderMode.HiddenLine || renderMode === RenderMode.SolidFill;
        uniform.setFloat(hasHiddenLines && edges ? Math.min(1.001 - edges.transThreshold, 0.998) : -1);
      },
      "-1.0",
    ],
    u_texture: [
      "sampler2D",
      (uniform, draw) => {
        const surface = getSurface(draw);
        const texture = surface?.texture ?? surface?.normalMap;
        if (texture) uniform.setTexture(texture.handle);
      },
    ],
    /** In place of `u_texture` where vertices say which picture they show. */
    u_pictures: [
      "highp sampler2DArray",
      (uniform, draw) => {
        const texture = getSurface(draw)?.texture;
        if (texture) uniform.setTexture(texture.handle);
      },
    ],
    u_normalMap: [
      "sampler2D",
      (uniform, draw) => {
        const map = getSurface(draw)?.normalMap;
        if (map) uniform.setTexture(map.handle);
      },
    ],
    /** How strong the normal map is to the right and upwards. */
    u_normalScale: [
      "vec2",
      (uniform, draw) => {
        const { scale = 1, greenUp = false } = getSurface(draw)?.material?.textureMapping?.normalMapParams ?? {};
        uniform.set2(scale, greenUp ? scale : -scale);
      },
    ],
    /** For pictures that look equally large at each distance: repetitions and offset. 0 repetitions for all others. */
    u_constantLod: [
      "vec3",
      (uniform, draw) => {
        const params = getSurface(draw)?.material?.textureMapping?.params;
        const { repetitions, offset } = params?.constantLodParams ?? { repetitions: 0, offset: { x: 0, y: 0 } };
        uniform.set3(params?.useConstantLod ? repetitions : 0, offset.x, offset.y);
      },
    ],
    /** The least and the greatest distance that count, and in parallel views the distance of all things. */
    u_lodDistances: [
      "vec3",
      (uniform, draw) => {
        const { camera, height } = draw.frame;
        const params = getSurface(draw)?.material?.textureMapping?.params.constantLodParams;
        const all = camera.isPerspective ? 0 : camera.pixelSize * height;
        uniform.set3(params?.minDistClamp ?? 1, params?.maxDistClamp ?? 1, all);
      },
    ],
    u_uvOrigin: [
      "vec2",
      (uniform, { command }) => {
        const origin = command.primitive.geometry.vertices.table.uvParams?.origin;
        if (origin) uniform.set2(origin.x, origin.y);
      },
    ],
    u_uvStep: [
      "vec2",
      (uniform, { command }) => {
        const scale = command.primitive.geometry.vertices.table.uvParams?.scale;
        if (scale) uniform.set2(scale.x === 0 ? 0 : 1 / scale.x, scale.y === 0 ? 0 : 1 / scale.y);
      },
    ],
    /**
     * From metres on a facet to the texture, for textures that vertices say nothing of. The last number of the first row is 1 for
     * surfaces that enclose nothing, as ground does.
     */
    u_projection2d: [
      "vec4[2]",
      (uniform, draw) => {
        const geometry = getSurface(draw);
        const params = geometry?.material?.textureMapping?.params;
        if (!params) return;
        const { matrix, origin } = params.textureMatrix.toTransform();
        const m = matrix.coffs;
        uniform.setVec4s([m[0], m[1], origin.x, geometry.surface.isClosed ? 0 : 1, m[3], m[4], origin.y, 0]);
      },
    ],
    /** Where the mesh's origin lies in the model. Small, as floats are coarse: sizes that double fit into 1,024. */
    u_pictureOrigin: [
      "vec3",
      (uniform, draw) => {
        const { x, y, z } = getModelOrigin(draw);
        const toNear = (value: number) => value - Math.round(value / 1024) * 1024;
        uniform.set3(toNear(x), toNear(y), toNear(z));
      },
    ],
    /**
     * The part of a picture that lies between the origins of the model and the mesh, for a 4,096th of each axis: so pictures go
     * on from tile to tile. Floats are too coarse for whole distances. The rows are for x and y of the facet in the
     * picture's x, then in its y.
     */
    u_pictureSteps: [
      "vec4[4]",
      (uniform, draw) => {
        const matrix = getSurface(draw)?.material?.textureMapping?.params.textureMatrix.toTransform().matrix.coffs;
        if (!matrix) return;
        const { x, y, z } = getModelOrigin(draw);
        const toStep = (distance: number) => distance / directionSteps - Math.round(distance / directionSteps);
        const toRow = (scale: number) => [toStep(x * scale), toStep(y * scale), toStep(z * scale), 0];
        uniform.setVec4s([matrix[0], matrix[1], matrix[3], matrix[4]].flatMap(toRow));
      },
    ],
    /** How much of the texture's colour is seen (-1 to colour it), and 1 for textures that belong to the material. */
    u_textureWeight: [
      "vec2",
      (uniform, draw) => {
        const surface = getSurface(draw);
        const isShown = surface?.wantTextures(draw.command.branch.viewFlags);
        // Glyphs have the colour of their surface.
        const isGlyph = surface?.texture?.type === RenderTextureType.Glyph;
        const isTinted = isGlyph || surface?.surface.textureMapping?.isTinted === true;
        const weight = isTinted ? -1 : (surface?.material?.textureMapping?.params.weight ?? 1);
        uniform.set2(isShown ? weight : 0, surface?.surface.textureMapping ? 0 : 1);
      },
    ],
  },
  common: /* glsl */ `
    /* Before what is the same all over a triangle: that needn't be worked out for each pixel. */
    #if FACETED
      #define FACET flat
    #else
      #define FACET
    #endif

    /* The light on a side that faces these lights so much: the sun, the viewer, the sky. Never quite black. */
    vec3 getLight(vec3 facing) {
      float direct = max(facing.x, 0.0) * u_lights[0].w + max(facing.y, 0.0) * u_lights[1].w;
      return (u_lights[1].rgb + u_lights[2].rgb * facing.z + direct) * u_material.x + 1e-3;
    }

    float getHighlight(vec3 normal, vec3 toEye) {
      float aligned = max(dot(normal, normalize(u_lights[0].xyz + toEye)), 0.0);
      return pow(aligned, u_material.z) * u_material.y * u_lights[2].w;
    }

    vec3 getFacing(vec3 normal, vec3 toEye) {
      return vec3(dot(normal, u_lights[0].xyz), dot(normal, toEye), dot(normal, u_lights[3].xyz));
    }

    /* From a place on a facet, along its axes: they have whole numbers of steps. */
    vec2 toPicture(vec3 place, vec3 u, vec3 v) {
      const float kSteps = float(${directionSteps});
      vec3 at = vec3(dot(u, place), dot(v, place), 1.0);
      vec2 before = vec2(
        dot(u * kSteps, u_pictureSteps[0].xyz) + dot(v * kSteps, u_pictureSteps[1].xyz),
        dot(u * kSteps, u_pictureSteps[2].xyz) + dot(v * kSteps, u_pictureSteps[3].xyz)
      );
      return vec2(dot(u_projection2d[0].xyz, at), dot(u_projection2d[1].xyz, at)) + fract(before);
    }`,
  vertex: /* glsl */ `
    FACET out vec3 v_color;
    #if !PLAIN
      out float v_alpha;
    #endif
    #if FACETED
      /* What v_viewerLight is multiplied with at the front and at the back. */
      flat out vec2 v_viewerWeights;
    #endif
    #if OUTPUT <= 1 && !NORMAL_MAPPED
      /*
       * How much the light from the viewer brightens the front and the back, times the distance from the viewer. That
       * light changes all over a large wall, but this product is the same at all its corners.
       */
      out float v_viewerLight;
      #if !CULLED
        FACET out vec3 v_backColor;
        #if !FACETED
          out float v_backViewerLight;
        #endif
      #endif
    #endif
    #if TEXTURED || LAYERED
      #if !PROJECTED
        in vec2 a_uv;
      #endif
      out vec2 v_uv;
    #endif
    #if PICTURES
      in uint a_layer;
      flat out float v_layer;
    #endif
    #if PROJECTED || CONSTANT_LOD
      out vec3 v_place;
    #endif
    #if PROJECTED
      out vec3 v_facing;
    #endif
    #if TEXTURED && !FACETED
      /* The colour below the texture, and how much of the texture is seen; -1 to colour the texture. */
      out vec4 v_ground;
    #endif
    #if NORMAL_MAPPED || SHINY
      out vec3 v_normal;
    #endif

    in vec2 a_normal;

    float getStrongest(vec3 light) { return max(light.r, max(light.g, light.b)); }

    /* Normals are octahedra unfolded to a square, with the lower half outside. Bytes have no exact 0: 128 stands for it. */
    vec3 unfoldNormal(vec2 bytes) {
      vec2 xy = bytes / 127.5 - 1.0;
      xy *= step(0.004, abs(xy));
      vec3 normal = vec3(xy, 1.0 - abs(xy.x) - abs(xy.y));
      float fold = max(-normal.z, 0.0);
      normal.xy -= vec2(normal.x < 0.0 ? -fold : fold, normal.y < 0.0 ? -fold : fold);
      return normal;
    }

    #if PROJECTED
      /*
       * Upright on walls; from above, by x and y, on all that is level, and on ground: its facets slope each way, but show one
       * picture.
       */
      vec2 projectCorner() {
        vec3 normal = normalize(v_facing);
        vec3 size = abs(normal);
        bool isGround = u_projection2d[0].w == 1.0 && size.z > max(size.x, size.y);
        vec2 across = isGround ? vec2(0.0) : vec2(-normal.y, normal.x);
        vec3 u = vec3(1.0, 0.0, 0.0);
        vec3 v = vec3(0.0, 1.0, 0.0);
        /* Normals are rounded: the direction of a slope that is hardly seen would be off by many degrees. */
        if (length(across) > 0.05) {
          u = vec3(normalize(across), 0.0);
          v = cross(normal, u);
        }
        const float kSteps = float(${directionSteps});
        return toPicture(v_place, round(u * kSteps) / kSteps, round(v * kSteps) / kSteps);
      }
    #endif

    /* From the plane of the surface to the eye, along its normal. In parallel views: how much it faces the viewer. */
    float getPlaneDistance(vec3 normal, vec3 eyePosition) {
      return u_projection[3].w == 0.0 ? -dot(normal, eyePosition) : normal.z;
    }

    /*
     * The graphics card moves corners to a grid that is finer than pixels. That would tilt slanted surfaces, and others in
     * their plane would show through: so corners are moved there along their surface.
     */
    void settleCorner(vec3 normal, vec3 eyePosition) {
      const float kSubpixels = float(SUBPIXELS);
      float distance = max(gl_Position.w, 1e-4);
      float perDistance = 1.0 / distance;
      vec2 place = gl_Position.xy * (0.5 * u_viewport * perDistance);
      vec2 move = round(place * kSubpixels) / kSubpixels - place;
      gl_Position.xy += move * (u_pixelSize * distance);
      float facing = getPlaneDistance(normal, eyePosition) * perDistance;
      float perFacing = 1.0 / max(abs(facing), 0.01);
      float sinking = dot(normal.xy, move) * sign(facing) * perFacing;
      /* Of surfaces in one plane, always the one with the lowest rank is seen. */
      sinking += 0.0025 * float(a_vertexFeature >> 27u) * min(perFacing, 33.0);
      gl_Position.z -= u_depthPerPixel * sinking;
    }

    #if BARE
    void main() {
      vec3 eyePosition = toEyeSpace(ivec2(0));
      gl_Position = u_projection * vec4(eyePosition, 1.0);
      v_uv = u_uvOrigin + a_uv * u_uvStep;
      #if PICTURES
        v_layer = float(a_layer);
      #endif
      settleCorner(normalize(u_normalMatrix * turnInstance(unfoldNormal(a_normal))), eyePosition);
    }
    #else
    /* Without branches, which cost more than what they would save where the processor draws. */
    void main() {
      uint featureIndex = getFeatureIndex(ivec2(0));
      Feature feature = readFeature(featureIndex);
      vec4 color = applyInstanceColor(readColor(ivec2(0)));
      bool hasMaterial = u_surfaceColor.a >= 0.0 && (feature.flags & kIgnoreMaterial) == 0u;
      color.rgb = hasMaterial ? u_surfaceColor.rgb : color.rgb;
      color.a *= u_material.w;
      color.rgb = (feature.flags & kRgb) != 0u ? feature.color.rgb : color.rgb;
      color.a = (feature.flags & kAlpha) != 0u ? feature.color.a : color.a;
      bool isTooClear = color.a <= u_omittedAlpha && (feature.flags & kAlwaysTranslucent) == 0u;
      color.a = applyTransparencyFlag(color.a, feature);

      vec3 eyePosition = toEyeSpace(ivec2(0));
      #if TEXTURED || THEMATIC && !LAYERED
        /* Texels and themes may make it translucent: that is for the fragments to tell. */
        bool isLeftOut = isTooClear || isOmitted(feature) || (u_alphaTest == 1 && color.a < 0.99);
      #else
        bool isLeftOut = isTooClear || isOmitted(feature) || isOtherAlpha(color.a);
      #endif
      gl_Position = isLeftOut ? kNowhere : u_projection * vec4(eyePosition, 1.0);
      setOutputs(eyePosition, featureIndex, feature);
      #if CONTOURED
        setContours(eyePosition, featureIndex);
      #endif
      #if (TEXTURED || LAYERED) && !PROJECTED
        v_uv = u_uvOrigin + a_uv * u_uvStep;
      #endif
      #if PICTURES
        v_layer = float(a_layer);
      #endif
      #if OUTPUT <= 1
        color.rgb = applyViewColors(color.rgb);
        #if PROJECTED || CONSTANT_LOD
          v_place = placeInstance(readPosition(ivec2(0)));
        #endif
        #if CONSTANT_LOD
          v_place += u_pictureOrigin;
        #endif
        #if PROJECTED
          v_facing = turnInstance(unfoldNormal(a_normal));
          v_uv = projectCorner();
        #endif
        #if TEXTURED && FACETED
          color.rgb = vec3(1.0);
        #elif TEXTURED
          bool isBare = u_textureWeight.y == 1.0 && (feature.flags & kIgnoreMaterial) != 0u;
          bool isTinted = u_textureWeight.x > 0.0 && (feature.flags & kRgb) != 0u;
          v_ground = vec4(color.rgb, isBare ? 0.0 : isTinted ? -1.0 : u_textureWeight.x);
          /* Only light is left, to multiply the mixture with. */
          color.rgb = vec3(1.0);
        #endif
        #if THEMATIC
          v_ownColor = color.rgb;
          color.rgb = vec3(1.0);
        #endif
        vec3 ownNormal = unfoldNormal(a_normal);
        #if ANIMATED
          if (u_animatedNormals.x >= 0.0) {
            float before = readAuxWord(gl_VertexID, u_animatedNormals.x);
            float after = readAuxWord(gl_VertexID, u_animatedNormals.y);
            vec3 first = unfoldNormal(vec2(mod(before, 256.0), floor(before / 256.0)));
            vec3 second = unfoldNormal(vec2(mod(after, 256.0), floor(after / 256.0)));
            ownNormal = mix(first, second, u_animatedNormals.z);
          }
        #endif
        vec3 normal = normalize(u_normalMatrix * turnInstance(ownNormal));
        #if THEMATIC
          v_thematicPoint = eyePosition;
          v_thematicValue = getThematicValue(eyePosition, normal);
        #endif
        #if NORMAL_MAPPED
          v_normal = normal;
        #else
          vec3 facing = vec3(dot(normal, u_lights[0].xyz), 0.0, dot(normal, u_lights[3].xyz));
          vec3 frontLight = getLight(facing);
          vec3 backLight = getLight(-facing);
          vec3 front = color.rgb * frontLight;
          vec3 back = color.rgb * backLight;
          /* From the eye to the plane of the surface. */
          float distance = abs(getPlaneDistance(normal, eyePosition));
          float viewerLight = u_lighting == 0 ? 0.0 : distance * u_lights[1].w * u_material.x * u_meanCosine;
          #if FACETED
            v_viewerLight = viewerLight;
            v_viewerWeights = 1.0 / vec2(getStrongest(frontLight), getStrongest(backLight));
          #else
            v_viewerLight = viewerLight / getStrongest(frontLight);
          #endif
          #if SHINY
            v_normal = normal;
          #elif !PLAIN
            vec3 toEye = u_lighting == 2 ? vec3(0.0, 0.0, 1.0) : getToEye(eyePosition);
            if (u_material.y > 0.0) {
              front += getHighlight(normal, toEye);
              back += getHighlight(-normal, toEye);
            }
          #endif
          #if !CULLED
            #if !FACETED
              v_backViewerLight = viewerLight / getStrongest(backLight);
            #endif
            v_backColor = u_lighting == 0 ? color.rgb : back;
          #endif
          color.rgb = u_lighting == 0 ? color.rgb : front;
        #endif
      #else
        vec3 normal = normalize(u_normalMatrix * turnInstance(unfoldNormal(a_normal)));
      #endif
      settleCorner(normal, eyePosition);
      v_color = color.rgb;
      #if !PLAIN
        v_alpha = color.a;
      #endif
    }
    #endif`,
  fragment: /* glsl */ `
    FACET in vec3 v_color;
    #if !PLAIN
      in float v_alpha;
    #endif
    #if FACETED
      flat in vec2 v_viewerWeights;
    #endif
    #if OUTPUT <= 1 && !NORMAL_MAPPED
      in float v_viewerLight;
      #if !CULLED
        FACET in vec3 v_backColor;
        #if !FACETED
          in float v_backViewerLight;
        #endif
      #endif

      vec3 addViewerLight(vec3 rgb) {
        #if FACETED && CULLED
          float part = v_viewerLight * v_viewerWeights.x;
        #elif FACETED
          rgb = gl_FrontFacing ? rgb : v_backColor;
          float part = v_viewerLight * (gl_FrontFacing ? v_viewerWeights.x : v_viewerWeights.y);
        #else
          float part = v_viewerLight;
          #if !CULLED
            if (!gl_FrontFacing) {
              rgb = v_backColor;
              part = v_backViewerLight;
            }
          #endif
        #endif
        return min(rgb + rgb * (part * gl_FragCoord.w), 1.0);
      }
    #endif
    #if TEXTURED || LAYERED
      in vec2 v_uv;
    #endif
    #if PICTURES
      flat in float v_layer;
    #endif
    #if TEXTURED && !FACETED
      in vec4 v_ground;
    #endif
    #if PROJECTED || CONSTANT_LOD
      in vec3 v_place;
    #endif
    #if PROJECTED && !FACETED
      in vec3 v_facing;

      /* On curved surfaces by the nearest of the axes, else as the corners say. */
      vec2 projectPicture() {
        bool isCurved = dot(fwidth(v_facing), vec3(1.0)) > 1e-4;
        if (!isCurved) return v_uv;
        vec3 size = abs(v_facing);
        bool isLevel = size.z > max(size.x, size.y);
        vec3 u = isLevel ? vec3(1.0, 0.0, 0.0)
          : size.x > size.y ? vec3(0.0, sign(v_facing.x), 0.0) : vec3(-sign(v_facing.y), 0.0, 0.0);
        return toPicture(v_place, u, isLevel ? vec3(0.0, 1.0, 0.0) : vec3(0.0, 0.0, 1.0));
      }
    #endif

    #if CONSTANT_LOD
      /* From above, twice as large at twice the distance: what lies between is a mixture of two sizes. */
      vec4 readPicture(sampler2D picture, vec2 uv) {
        float distance = u_lodDistances.z > 0.0 ? u_lodDistances.z : length(v_eyePosition);
        float level = log2(clamp(distance, u_lodDistances.x, u_lodDistances.y));
        float scale = u_constantLod.x / exp2(floor(level));
        vec2 place = vec2(v_place.x, -v_place.y) + u_constantLod.yz;
        vec2 dx = dFdx(place) * scale;
        vec2 dy = dFdy(place) * scale;
        vec4 small = textureGrad(picture, place * scale, dx, dy);
        vec4 large = textureGrad(picture, place * scale * 0.5, dx * 0.5, dy * 0.5);
        return mix(small, large, fract(level));
      }
    #elif TEXTURED
      /* Pictures have their top row first. */
      vec4 readPicture(sampler2D picture, vec2 uv) { return texture(picture, vec2(uv.x, 1.0 - uv.y)); }
    #endif

    #if NORMAL_MAPPED || SHINY
      in vec3 v_normal;
    #endif

    #if SHINY
      vec3 addHighlight(vec3 rgb) {
        if (u_lighting == 0) return rgb;
        vec3 normal = normalize(gl_FrontFacing ? v_normal : -v_normal);
        vec3 toEye = u_lighting == 2 ? vec3(0.0, 0.0, 1.0) : getToEye(v_eyePosition);
        return min(rgb + getHighlight(normal, toEye), 1.0);
      }
    #endif

    #if NORMAL_MAPPED
      /* Lights a surface that is as uneven as its normal map says. */
      vec3 lightUneven(vec3 rgb, vec2 uv) {
        vec3 toRight = dFdx(v_eyePosition);
        vec3 toTop = dFdy(v_eyePosition);
        vec2 uvRight = dFdx(uv);
        vec2 uvTop = dFdy(uv);
        vec3 normal = normalize(gl_FrontFacing ? v_normal : -v_normal);
        /* Where the picture's right and top lie on the surface. */
        vec3 u = cross(toTop, normal) * uvRight.x + cross(normal, toRight) * uvTop.x;
        vec3 v = cross(toTop, normal) * uvRight.y + cross(normal, toRight) * uvTop.y;
        float size = max(length(u), length(v));
        vec3 bump = readPicture(u_normalMap, uv).xyz * 2.0 - 1.0;
        bump.xy *= u_normalScale / max(size, 1e-30);
        normal = normalize(u * bump.x + v * bump.y + normal * bump.z);
        vec3 toEye = u_lighting == 2 ? vec3(0.0, 0.0, 1.0) : getToEye(v_eyePosition);
        float highlight = u_material.y > 0.0 ? getHighlight(normal, toEye) : 0.0;
        return min(rgb * getLight(getFacing(normal, toEye)) + highlight, 1.0);
      }
    #endif

    #if BARE
    void main() {
      #if PICTURES
        vec3 rgb = texture(u_pictures, vec3(v_uv.x, 1.0 - v_uv.y, v_layer)).rgb;
      #else
        vec3 rgb = readPicture(u_texture, v_uv).rgb;
      #endif
      writeOutputs(vec4(rgb, 1.0), 2u);
    }
    #else
    void main() {
      #if PLAIN
        vec4 color = vec4(v_color, 1.0);
      #else
        vec4 color = vec4(v_color, v_alpha);
      #endif
      #if LAYERED
        vec4 pictures = mixLayers(v_uv);
        if (pictures.a < 0.004) discard;
      #endif
      #if OUTPUT <= 1
        #if PROJECTED && !FACETED
          vec2 uv = projectPicture();
        #elif TEXTURED
          vec2 uv = v_uv;
        #endif
        #if NORMAL_MAPPED
          color.rgb = lightUneven(color.rgb, uv);
        #else
          color.rgb = addViewerLight(color.rgb);
        #endif
        #if LAYERED
          vec3 ground = applyMonochrome(pictures.rgb / pictures.a);
          #if THEMATIC
            ground = getThematicColor(ground).rgb;
          #endif
          color = vec4(color.rgb * ground, color.a * pictures.a);
        #elif THEMATIC
          vec4 theme = getThematicColor(v_ownColor);
          if (theme.a < 0.004) discard;
          color.rgb *= theme.rgb;
          if (!u_isOpaque) color.a *= theme.a;
        #endif
        #if TEXTURED && FACETED
          color.rgb *= readPicture(u_texture, uv).rgb;
        #elif TEXTURED
          #if PICTURES
            vec4 texel = texture(u_pictures, vec3(uv.x, 1.0 - uv.y, v_layer));
          #else
            vec4 texel = u_textureWeight.x != 0.0 ? readPicture(u_texture, uv) : vec4(1.0);
          #endif
          if (texel.a < 0.004) discard;
          /* Textures hold premultiplied colours. */
          vec3 rgb = applyMonochrome(texel.rgb / texel.a);
          color.rgb *= v_ground.a < 0.0 ? v_ground.rgb * rgb : mix(v_ground.rgb, rgb, v_ground.a);
          if (!u_isOpaque) color.a *= mix(1.0, texel.a, abs(v_ground.a));
        #endif
        #if SHINY
          color.rgb = addHighlight(color.rgb);
        #endif
        #if TEXTURED && !FACETED || THEMATIC && !LAYERED
          bool isOpaque = color.a >= 0.99;
          if (u_alphaTest == 1 && !isOpaque) discard;
          if (u_alphaTest == 2 && isOpaque) discard;
        #endif
      #endif
      #if CONTOURED
        color = addContours(color);
        if (color.a <= 0.0) discard;
      #endif
      #if CLASSIFIED
        color = classify(color, v_eyePosition);
        if (color.a <= 0.0) discard;
      #endif
      #if CLIP && OUTPUT != 6
        color = clipColor(color, v_eyePosition);
        if (color.a <= 0.0) discard;
      #endif
      #if OPENED
        vec3 openings = texelFetch(u_openings, ivec2(gl_FragCoord.xy), 0).rgb;
        bool isOpen = openings.r > 0.5 || min(openings.g, openings.b) > 0.5;
        if (!gl_FrontFacing && !isOpen) discard;
      #endif
      writeOutputs(color, 2u);
    }
    #endif`,
};
