/*
 * Collects the vertices of one mesh and turns them into arguments for drawing. Each vertex is
 * spread over parallel arrays, and triangles and lines refer to it by the index that `addVertex`
 * returns. A colour has to be inserted in `colorMap` first, since a vertex carries only its index.
 * Once everything is collected, `toMeshArgs` yields the surface with its edges and
 * `toPolylineArgs` the lines or dots, and both derive their colour and feature tables from the
 * same arrays.
 */
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import type { MeshArgs } from "#common/render/table/createMeshParams.ts";
import type { PolylineArgs } from "#common/render/table/createPolylineParams.ts";
import { computePolylineCumulativeDistances } from "#common/render/table/createPolylineParams.ts";
import { PolylineTypeFlags } from "#common/render/table/PolylineParams.ts";
import { GradientFlags } from "#common/symbology/Gradient.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { AuxChannel, AuxChannelData } from "#geometry/mesh/AuxChannel.ts";
import { ColorMap } from "./ColorMap.ts";
import { createMeshEdges, type MeshEdgeCreationOptions } from "./createMeshEdges.ts";
import { type DisplayParams, RegionEdgeType } from "./DisplayParams.ts";
import { TriangleList } from "./TriangleList.ts";

/** What a mesh consists of. */
export const MeshPrimitiveType = { Mesh: 0, Polyline: 1, Point: 2 } as const;
export type MeshPrimitiveType = (typeof MeshPrimitiveType)[keyof typeof MeshPrimitiveType];

export interface MeshVertex {
  readonly position: XYAndZ;
  /** An `OctEncodedNormal`. */
  readonly normal?: number;
  readonly uv?: XAndY;
  /** The index in the mesh's colours. */
  readonly color: number;
  /** The index of the feature. */
  readonly feature?: number;
}

/** Triangles, lines or points that are drawn together, while they are collected. */
export class Mesh {
  readonly type: MeshPrimitiveType;
  readonly displayParams: DisplayParams;
  readonly isPlanar: boolean;
  readonly is2d: boolean;
  /**
   * Holds the position objects that were passed in, not copies. The array itself is handed out
   * with the arguments, so adding vertices later would change those too.
   */
  readonly points: XYAndZ[] = [];
  readonly normals: number[] = [];
  readonly uvs: XAndY[] = [];
  readonly colorMap = new ColorMap();
  readonly triangles = new TriangleList();
  /** The vertices of each line. */
  readonly polylines: number[][] = [];
  /** Animation channels, with values for each vertex. */
  readonly auxChannels: AuxChannel[] = [];
  /**
   * For each vertex, an index in `colorMap`, not the colour itself.
   */
  private readonly colors: number[] = [];
  /**
   * Stays empty when no vertex has a feature.
   */
  private readonly features: number[] = [];

  constructor(type: MeshPrimitiveType, displayParams: DisplayParams, isPlanar: boolean, is2d = false) {
    this.type = type;
    this.displayParams = displayParams;
    this.isPlanar = isPlanar;
    this.is2d = is2d;
  }

  /**
   * Dots count as well, because they are kept in `polylines`. Vertices that no triangle or line
   * refers to don't count.
   */
  get isEmpty(): boolean {
    return this.triangles.isEmpty && this.polylines.length === 0;
  }

  /** Returns the index of the new vertex. */
  addVertex({ position, normal, uv, color, feature }: MeshVertex): number {
    this.points.push(position);
    // Optional values are appended only when given, so either all vertices of a mesh have one or
    // none does. If vertex 0 had no normal but vertex 1 did, that normal would end up at index 0.
    if (normal !== undefined) this.normals.push(normal);
    if (uv) this.uvs.push(uv);
    this.colors.push(color);
    if (feature !== undefined) this.features.push(feature);
    return this.points.length - 1;
  }

  /** Gives the vertex that was added last the values that channels have at `index`. All vertices need some, or none. */
  addAuxValues(channels: readonly AuxChannel[], index: number): void {
    // Channels are matched by their place in the list, so each call has to pass the same ones in
    // the same order.
    channels.forEach(({ data, dataType, name, inputName, entriesPerValue: size }, i) => {
      // The first vertex creates the channel with the inputs of its source but no values. Later
      // vertices find it and only append.
      this.auxChannels[i] ??= new AuxChannel(
        data.map(({ input }) => new AuxChannelData(input, [])),
        dataType,
        name,
        inputName,
      );
      data.forEach(({ values }, j) => {
        // With 3 entries per value, index 2 copies entries 6 to 8. Their place in the result says
        // which vertex they belong to, so this has to run once after each `addVertex`, before the
        // next.
        this.auxChannels[i].data[j].values.push(...values.slice(index * size, (index + 1) * size));
      });
    });
  }

  /** Returns the surface; `undefined` without triangles. */
  toMeshArgs(edgeOptions?: MeshEdgeCreationOptions): MeshArgs | undefined {
    if (this.triangles.isEmpty) return undefined;
    const { displayParams, points, normals } = this;
    const { width, linePixels, fillFlags, ignoreLighting, material, textureMapping } = displayParams;
    // May be `undefined` even when there are options, which the result passes on.
    const edges = edgeOptions && createMeshEdges(this, edgeOptions);
    const texture = textureMapping?.texture;
    // Normals are dropped when lighting is ignored. Texture coordinates count only if there are as
    // many as points, because a shorter list couldn't be matched to the vertices. Edges are at
    // least 1 pixel wide, even where the width is 0.
    return {
      points,
      vertIndices: this.triangles.indices,
      normals: normals.length > 0 && !ignoreLighting ? normals : undefined,
      colors: this.createColorIndex(),
      features: this.createFeatureIndex(),
      fillFlags,
      isPlanar: this.isPlanar,
      material,
      textureMapping: texture && this.uvs.length === points.length ? { texture, uvParams: this.uvs } : undefined,
      edges: edges && { ...edges, width: Math.max(1, width), linePixels },
    };
  }

  /** Returns the lines, or the points; `undefined` when no line has a vertex. */
  toPolylineArgs(): PolylineArgs | undefined {
    // A mesh that holds nothing but empty lines gives `undefined` here, although `isEmpty` is
    // false for it.
    const polylines = this.polylines.filter((line) => line.length > 0);
    if (polylines.length === 0) return undefined;
    const { displayParams, points } = this;
    const { width, linePixels, gradient, regionEdgeType } = displayParams;
    let type: PolylineTypeFlags = PolylineTypeFlags.Normal;
    if (regionEdgeType === RegionEdgeType.Outline) {
      // The outline of a plain fill counts as an edge, and so does that of a gradient with the
      // `Outline` flag. With any other gradient, the line gets the type `Outline`.
      const isEdge = !gradient || (gradient.flags & GradientFlags.Outline) !== 0;
      type = isEdge ? PolylineTypeFlags.Edge : PolylineTypeFlags.Outline;
    }
    // Distances along the lines are computed only for a pattern. For solid lines, spreading
    // `false` adds no property.
    const hasPattern = linePixels !== LinePixels.Solid;
    return {
      width: Math.max(1, width),
      linePixels,
      flags: { isPlanar: this.isPlanar, isDisjoint: this.type === MeshPrimitiveType.Point, type },
      polylines,
      points,
      colors: this.createColorIndex(),
      features: this.createFeatureIndex(),
      ...(hasPattern && { cumulativeDistances: computePolylineCumulativeDistances({ points, polylines }) }),
    };
  }

  /**
   * With a single colour the result is uniform, and the indices of the vertices go unused.
   */
  private createColorIndex(): ColorIndex {
    const colors = new ColorIndex();
    this.colorMap.toColorIndex(colors, this.colors);
    return colors;
  }

  /**
   * Features 7, 7, 7 give a uniform index with the ID 7. Features 7, 7, 9 give a non-uniform one
   * that lists all three, one for each vertex. Without features, the index stays as it was
   * constructed.
   */
  private createFeatureIndex(): FeatureIndex {
    const { features } = this;
    const index = new FeatureIndex();
    if (features.length === 0) return index;
    const isUniform = features.every((feature) => feature === features[0]);
    index.type = isUniform ? FeatureIndexType.Uniform : FeatureIndexType.NonUniform;
    index.featureID = features[0];
    if (!isUniform) index.featureIDs = Uint32Array.from(features);
    return index;
  }
}
