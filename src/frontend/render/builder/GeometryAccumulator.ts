import { type DisplayParams, DisplayParamsType } from "#common/render/mesh/DisplayParams.ts";
import { type Mesh, MeshPrimitiveType } from "#common/render/mesh/Mesh.ts";
import { MeshBuilderMap } from "#common/render/mesh/MeshBuilder.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { PrimitiveGeometry } from "./primitiveGeometry.ts";

export interface MeshOptions {
  /** The largest distance between a curve and its strokes. */
  readonly chordTolerance: number;
  readonly wantNormals: boolean;
  /** Whether what was added later lies over what was added before. */
  readonly preserveOrder: boolean;
  /** The index of the feature that all geometry belongs to. */
  readonly feature: number | undefined;
}

/** The geometry of a graphic while it is collected. */
export class GeometryAccumulator {
  readonly geometries: PrimitiveGeometry[] = [];

  get isEmpty(): boolean {
    return this.geometries.length === 0;
  }

  add(geometry: PrimitiveGeometry): void {
    if (!geometry.tileRange.isNull) this.geometries.push(geometry);
  }

  clear(): void {
    this.geometries.length = 0;
  }

  computeRange(): Range3d {
    const range = Range3d.createNull();
    for (const { tileRange } of this.geometries) range.extendRange(tileRange);
    return range;
  }

  /** Makes as few meshes as the looks of the geometry allow. */
  toMeshes(options: MeshOptions): Mesh[] {
    const { chordTolerance, wantNormals, preserveOrder, feature } = options;
    const strokeOptions = StrokeOptions.createForFacets();
    strokeOptions.chordTol = chordTolerance;
    strokeOptions.needNormals = wantNormals;
    const builders = new MeshBuilderMap(chordTolerance / 10);
    const getBuilder = (order: number, params: DisplayParams, type: MeshPrimitiveType, isPlanar: boolean) =>
      builders.getBuilder({
        order,
        params,
        type,
        hasNormals: type === MeshPrimitiveType.Mesh && wantNormals,
        isPlanar,
      });

    for (const [index, geometry] of this.geometries.entries()) {
      const { displayParams: params } = geometry;
      strokeOptions.needParams = params.isTextured;
      const facets = params.type === DisplayParamsType.Linear ? undefined : geometry.getPolyfaces(strokeOptions);
      // What is animated shares no mesh, as others may have other channels or none.
      const order = preserveOrder || facets?.polyface.data.auxData ? index + 1 : 0;
      if (facets) {
        const visitor = facets.polyface.createVisitor();
        const builder = getBuilder(order, params, MeshPrimitiveType.Mesh, facets.isPlanar);
        builder.addFromPolyface(visitor, {
          fillColor: params.fillColor.toJSON(),
          feature,
          textureMapping: params.textureMapping,
          includeNormals: wantNormals,
          hidesEdges: !facets.displayEdges,
        });
      }
      const lines = geometry.getStrokes(strokeOptions);
      if (!lines) continue;
      const type = lines.isDisjoint ? MeshPrimitiveType.Point : MeshPrimitiveType.Polyline;
      const builder = getBuilder(order, params, type, lines.isPlanar);
      for (const line of lines.strokes) builder.addPolyline(line, params.lineColor.toJSON(), feature);
    }
    return builders.meshes;
  }
}
