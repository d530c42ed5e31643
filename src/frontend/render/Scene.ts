import type { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import type { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { GraphicList } from "./RenderGraphic.ts";
import type { RenderMemoryStatistics } from "./RenderMemoryStatistics.ts";

/** What a planar classifier lays over surfaces, seen from above. Graphics are in the world and stay with their owners. */
export interface PlanarClassifierContent {
  /** The elements that tell the parts of the surfaces apart. */
  readonly graphics: GraphicList;
  /** How parts inside and outside of the elements look; without one they stay as they are. */
  readonly classifier?: SpatialClassifier;
  /** What cuts holes into the surfaces. */
  readonly mask?: { readonly graphics: GraphicList; readonly settings: PlanarClipMaskSettings };
}

/**
 * Colours the ground or a reality model by the elements of another model. Made by the render system; branches name it as
 * `classifierOrDrape`.
 */
export interface RenderPlanarClassifier extends IDisposable {
  /** Takes over what the frames from now on show. */
  update(content: PlanarClassifierContent): void;
  collectStatistics(statistics: RenderMemoryStatistics): void;
}

/** An image of tiles that is laid over a ground or a reality model. Made by the render system. */
export interface RenderTextureDrape extends IDisposable {
  /** Takes over what the frames from now on show. Only `graphics` is read. */
  update(content: Pick<PlanarClassifierContent, "graphics">): void;
  collectStatistics(statistics: RenderMemoryStatistics): void;
}

/** What a target draws of the model. The graphics stay with the tiles that own them. */
export class Scene {
  /** Whether all tiles are there that the view wants, in their full detail. */
  isComplete = true;
  /** Drawn as the normal, depth-tested part of the scene. */
  readonly foreground: GraphicList = [];
  /** Drawn behind all others. */
  readonly background: GraphicList = [];
  /** Drawn atop all others. */
  readonly overlay: GraphicList = [];
  /** Keyed by the id of the classifying model. */
  readonly planarClassifiers = new Map<Id64String, RenderPlanarClassifier>();
  readonly textureDrapes = new Map<Id64String, RenderTextureDrape>();
  /**
   * The classifier whose bodies colour the measured points and photographed surfaces that they hold, and its model. The
   * bodies are graphics of the scene, in batches of the type `VolumeClassifier`.
   */
  volumeClassifier?: { readonly classifier: SpatialClassifier; readonly modelId: Id64String };
}
