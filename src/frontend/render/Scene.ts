import type { IDisposable } from "#core/disposal/dispose.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { GraphicList } from "./RenderGraphic.ts";
import type { RenderMemoryStatistics } from "./RenderMemoryStatistics.ts";

/** Colours the ground or a reality model by the elements of another model. Made by the render system. */
export interface RenderPlanarClassifier extends IDisposable {
  collectStatistics(statistics: RenderMemoryStatistics): void;
}

/** An image of tiles that is laid over a ground or a reality model. Made by the render system. */
export interface RenderTextureDrape extends IDisposable {
  collectStatistics(statistics: RenderMemoryStatistics): void;
}

/** What a target draws of the model. The graphics stay with the tiles that own them. */
export class Scene {
  /** Drawn as the normal, depth-tested part of the scene. */
  readonly foreground: GraphicList = [];
  /** Drawn behind all others. */
  readonly background: GraphicList = [];
  /** Drawn atop all others. */
  readonly overlay: GraphicList = [];
  /** By the id of the classifying model. */
  readonly planarClassifiers = new Map<Id64String, RenderPlanarClassifier>();
  readonly textureDrapes = new Map<Id64String, RenderTextureDrape>();
  /** The classifier whose volumes colour what they hold, and its model. */
  volumeClassifier?: { readonly classifier: object; readonly modelId: Id64String };
}
