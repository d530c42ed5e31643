import type { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import type {
  SpatialClassifierInsideDisplay,
  SpatialClassifierOutsideDisplay,
} from "#common/display/SpatialClassifiers.ts";
import type { RenderPlan } from "#frontend/render/RenderPlan.ts";
import type { DataTexture, TextureHandle } from "#frontend/webgl/gl/TextureHandle.ts";
import type { MeshAnimation } from "#frontend/webgl/graphics/AuxLookup.ts";
import type { DrawCommand } from "#frontend/webgl/graphics/RenderCommands.ts";
import type { Camera } from "./Camera.ts";
import type { ClipTexture } from "./ClipTexture.ts";
import type { ContourLines } from "./ContourLines.ts";
import type { FeatureLookup } from "./FeatureLookup.ts";
import type { ThematicColors } from "./ThematicColors.ts";
import type { ViewLights } from "./ViewLights.ts";

/** What a program writes. The numbers are those of `OUTPUT` in shaders. */
export const ProgramOutput = {
  /** A colour. */
  Color: 0,
  /** Colours of translucent things, to be mixed whatever their order. */
  Translucent: 1,
  /** Which feature it is, how near, and of what kind. */
  Pick: 2,
  /** How features stand out. */
  Emphasis: 3,
  /** Only depth. */
  Depth: 4,
  /** Colours and features of elements that classify others. */
  Classifier: 5,
  /** How many bodies a clip has opened, see `FrameParams.openings`. */
  Openings: 6,
} as const;
export type ProgramOutput = (typeof ProgramOutput)[keyof typeof ProgramOutput];

/** What stays the same while a list of commands is drawn. */
export interface FrameParams {
  readonly output: ProgramOutput;
  readonly camera: Camera;
  readonly plan: RenderPlan;
  /** From eye or view coordinates to clip space, column after column. */
  readonly projection: Float32Array;
  /** In device pixels. */
  readonly width: number;
  readonly height: number;
  /** Device pixels in a CSS pixel: line weights are in CSS pixels. */
  readonly pixelRatio: number;
  readonly lights: ViewLights;
  readonly lineCodes: TextureHandle;
  /** While surfaces are coloured by values, such as heights. */
  readonly thematic: ThematicColors | undefined;
  /** While surfaces show lines at even heights. */
  readonly contours: ContourLines | undefined;
  /** The colours of meshes that bring numbers for them. */
  readonly analysisColors: ThematicColors | undefined;
  /** How far animated meshes have come, from 0 to 1. */
  readonly analysisFraction: number;
  /** Whether hidden edges are being drawn. */
  readonly isHiddenEdges: boolean;
  /** Whether surfaces look as uneven as their normal maps say. */
  readonly displayNormalMaps: boolean;
  /** Whether features that tools can't locate are left out of picks. */
  readonly excludeNonLocatable: boolean;
  /** Whether picks leave out features that are drawn like all others. */
  readonly hasPickExclusions: boolean;
  /** The depth of the scene, for what shows whether it is hidden. */
  readonly sceneDepth: TextureHandle | undefined;
  /** Where in each pixel that depth is, see `FrameBuffer`. */
  readonly depthPlace?: readonly [x: number, y: number];
  /** How far behind their place the surfaces are there, see `LinesOfScene`. */
  readonly surfaceOffset?: readonly [slope: number, steps: number];
  /** Whether surfaces give way to edges, see `areEdgesHeld`. */
  readonly areEdgesFree?: boolean;
  /**
   * Tells where the view looks into translucent bodies through a cut. Only there, backs are drawn: otherwise whole glass would
   * be denser beside a cut. For each pixel:
   * - red: the number of backs that the clip keeps, minus that of fronts. Above 0, a body is open.
   * - blue: the number of backs that the clip cuts away. Their fronts may stay, and make red too small.
   * - green: in place of red where blue is above 0. It counts once for each convex set of the clip, as if that kept all that lies
   *   behind it, so that these fronts have their backs.
   */
  readonly openings?: TextureHandle;
  /** Whether bodies are being counted: their backs up, their fronts down. */
  readonly isVolume?: boolean;
}

/** Where surfaces lie within elements that tell their parts apart. */
export interface Classification {
  readonly kind: ClassificationKind;
  /** Colours of the elements; without alpha where there is none. Volumes: sums, with how many there are as alpha. */
  readonly color: TextureHandle;
  /** The element's number, and whether it is hilited, flashed and emphasized. */
  readonly marks: TextureHandle;
  /** What cuts holes. */
  readonly mask: TextureHandle | undefined;
  readonly maskSettings: PlanarClipMaskSettings | undefined;
  readonly inside: SpatialClassifierInsideDisplay;
  readonly outside: SpatialClassifierOutsideDisplay;
  /** From eye coordinates to the textures, column after column. */
  readonly eyeToMap: Float32Array;
}

/** The numbers are those of shaders. */
export const ClassificationKind = { Planar: 0, Volume: 1, Drape: 2 } as const;
export type ClassificationKind = (typeof ClassificationKind)[keyof typeof ClassificationKind];

/** One draw. The same object serves all draws of a list. */
export interface DrawParams {
  readonly frame: FrameParams;
  readonly command: DrawCommand;
  readonly lookup: FeatureLookup | undefined;
  readonly animation: MeshAnimation | undefined;
  /** What a surface is coloured by in place of its own colour. */
  readonly thematic: ThematicColors | undefined;
  /** The lines on a surface, and which group its features belong to, see `FeatureLookup.getContourGroups`. */
  readonly contours: { readonly lines: ContourLines; readonly groups: DataTexture | number } | undefined;
  readonly clip: ClipTexture | undefined;
  readonly classification: Classification | undefined;
  /** Added to the numbers of the classification's elements when they are picked. */
  readonly classifierBase: number;
  /** Which vertices are drawn: 0 all, 1 the opaque ones, 2 the translucent ones. */
  readonly alphaTest: 0 | 1 | 2;
  /** Whether lines and edges are drawn as lines of the graphics card. */
  readonly isThin: boolean;
  /** Whether the backs of triangles are left out. */
  readonly isCulled: boolean;
  /** Whether the backs of triangles are drawn only where `FrameParams.openings` says so. */
  readonly isOpened: boolean;
  /** Added to the index of a feature when it is picked. */
  readonly batchBase: number;
}
