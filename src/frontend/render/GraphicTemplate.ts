import type { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { BatchOptions, InstancedGraphicParams, RenderGeometry } from "./RenderSystem.ts";

/** Geometries that are drawn together, once or several times. */
export interface GraphicTemplateNode {
  readonly geometry: readonly RenderGeometry[];
  readonly instances?: InstancedGraphicParams;
}

/** What a graphic template is made of. */
export interface CreateGraphicTemplateArgs {
  readonly nodes: readonly GraphicTemplateNode[];
  /** Makes the features of the geometry distinguishable. */
  readonly batch?: {
    readonly options?: BatchOptions;
    /** The range of the features, in the coordinates of the geometry. */
    readonly range: Range3d;
    readonly featureTable: PackedFeatureTable;
  };
  readonly branch?: { readonly transform: Transform };
  /** Whether graphics made from the template leave its geometries when they are disposed of. */
  readonly noDispose?: boolean;
}

/** A description of a graphic with its geometry on the graphics card, to make any number of graphics of. */
export class GraphicTemplate {
  readonly nodes: readonly GraphicTemplateNode[];
  readonly batch: CreateGraphicTemplateArgs["batch"];
  readonly branch: CreateGraphicTemplateArgs["branch"];
  /** Whether one graphic can draw the template several times. */
  readonly isInstanceable: boolean;

  constructor({ nodes, batch, branch, noDispose }: CreateGraphicTemplateArgs) {
    this.nodes = nodes;
    this.batch = batch;
    this.branch = branch;
    this.isInstanceable = nodes.every(
      ({ instances, geometry }) => !instances && geometry.every(({ isInstanceable }) => isInstanceable),
    );
    for (const { geometry } of nodes) for (const part of geometry) part.noDispose = noDispose === true;
  }
}
