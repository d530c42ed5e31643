import type { FrustumPlanes } from "#common/frustum/FrustumPlanes.ts";
import type { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { Map4d } from "#geometry/matrices/Map4d.ts";
import type { SceneContext } from "./SceneContext.ts";
import { type TileDrawArgParams, TileDrawArgs } from "./TileDrawArgs.ts";
import type { TileTreeReference } from "./TileTreeReference.ts";

/** Takes the graphics that a reference draws, in place of a scene. */
export interface GraphicsCollector {
  addGraphic(graphic: RenderGraphic): void;
}

/** Collects what a reference draws outside of a scene, for example to draw it from above onto a texture. */
export class GraphicsCollectorDrawArgs extends TileDrawArgs {
  private readonly collector: GraphicsCollector;
  private readonly collectorPlanes: FrustumPlanes;
  private readonly collectorMap: Map4d;

  private constructor(
    params: TileDrawArgParams,
    planes: FrustumPlanes,
    worldToViewMap: Map4d,
    collector: GraphicsCollector,
  ) {
    super(params);
    this.collectorPlanes = planes;
    this.collectorMap = worldToViewMap;
    this.collector = collector;
  }

  /** Returns `undefined` while the reference can't be drawn. */
  static create(
    context: SceneContext,
    collector: GraphicsCollector,
    reference: TileTreeReference,
    planes: FrustumPlanes,
    worldToViewMap: Map4d,
  ): GraphicsCollectorDrawArgs | undefined {
    const params = reference.createDrawArgParams(context);
    return params && new GraphicsCollectorDrawArgs(params, planes, worldToViewMap, collector);
  }

  override get frustumPlanes(): FrustumPlanes {
    return this.collectorPlanes;
  }

  override get worldToViewMap(): Map4d {
    return this.collectorMap;
  }

  override get shouldCollectClassifierGraphics(): boolean {
    return false;
  }

  override drawGraphics(): void {
    const graphic = this.produceGraphics();
    if (graphic) this.collector.addGraphic(graphic);
  }

  /** Adds graphics of any kind, in the coordinates of the tree. */
  drawGraphicsWithType(_type: unknown, graphics: GraphicBranch): void {
    if (graphics.isEmpty) return;
    const graphic = this.context.createBranch(graphics, this.location);
    if (graphic) this.collector.addGraphic(graphic);
  }
}
