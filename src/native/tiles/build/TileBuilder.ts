import { FillFlags } from "#common/render/FillFlags.ts";
import type { LittleBodies } from "#common/render/table/EdgeParams.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import type { EdgeOptions } from "#common/tile/EdgeOptions.ts";
import type {
  VxtlDisplayParamsProps,
  VxtlMaterialProps,
  VxtlMeshProps,
  VxtlPictureSourceProps,
  VxtlPrimitiveProps,
} from "#common/tile/VxtlDocumentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { BodyPicture } from "#native/tiles/bodies/Body.ts";
import { cutLines, cutShape } from "#native/tiles/shapes/cutShape.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import {
  determinantOf,
  identityMatrix,
  type LineShape,
  type Matrix3x4,
  type Shape,
  transformPoints,
  turnInsideOut,
} from "#native/tiles/shapes/Shape.ts";
import { type AnalyzedMesh, pickTriangles, writeAnalyzedMesh } from "./analyzedMesh.ts";
import { BinaryBody } from "./BinaryBody.ts";
import { LineDensity } from "./LineDensity.ts";
import { PictureMesh } from "./PictureMesh.ts";
import { PlaneRanks } from "./PlaneRanks.ts";
import { choosePlace, findSizeClass, openPlace } from "./placeBodies.ts";
import type { TableEncoder } from "./TableEncoder.ts";
import { measureSide } from "./TileContents.ts";
import { type BodyEdges, type TableScale, TileMesh } from "./TileMesh.ts";
import { type FeatureWords, type VxtlDescription, writeVxtl } from "./writeVxtl.ts";

/** An id in two numbers of 32 bits. */
export interface IdPair {
  readonly lower: number;
  readonly upper: number;
}

/** A key for maps. Strings take much longer, so only ids that numbers can't hold are ones. */
export function keyOfId({ lower, upper }: IdPair): number | string {
  return upper < 0x200000 ? upper * 2 ** 32 + lower : `${lower} ${upper}`;
}

/** How a piece looks in the end, its sub-category taken into account. */
export interface Symbology {
  /** The number of a `ColorDef`, with its transparency. */
  readonly color: number;
  /** The width of lines and edges, in pixels. */
  readonly width: number;
  readonly linePixels: number;
  /** What lies in one plane is drawn in the order of this number, the highest on top. */
  readonly priority: number;
  /** `FillFlags`. */
  readonly fillFlags: number;
  /** Whether light makes no difference to it. */
  readonly isUnlit?: boolean;
  /** The id of the sub-category. */
  readonly subCategory: string;
  readonly material?: { readonly id: string; readonly props: VxtlMaterialProps };
}

export interface TileBuilderOptions extends PositionOptions {
  readonly edges: EdgeOptions | false;
  /** Whether bodies that return often come once, with all their places. */
  readonly allowInstancing?: boolean;
  /** Whether each sub-category has a mesh of its own, which pages can draw over others. */
  readonly hasLayers?: boolean;
  /** Whether all that the tile shows lies in one plane. */
  readonly isPlanar?: boolean;
  /** Packs large tables. */
  readonly encoder?: TableEncoder;
  /** What moves or is cut by one of its nodes has meshes of its own. */
  readonly timeline?: ModelTimeline;
}

export interface PositionOptions {
  /** Whether positions are 32-bit floats. */
  readonly isUnquantized?: boolean;
  /** Whether positions count from the tree's origin instead of the middle of the tile. */
  readonly isAbsolute?: boolean;
  /** How far whole bodies may reach out of the tile, in metres. */
  readonly margin?: number;
  /** Whether `finish` may be called with a `finestStep`. */
  readonly mayNeedFineSteps?: boolean;
}

/** Takes the pieces of elements. */
export type PieceTarget = Pick<
  TileBuilder,
  "triangleCount" | "beginElement" | "rankBody" | "addFeature" | "addShape" | "addLines" | "addPicture"
>;

/** Merges the pieces that a tile shows, and writes its content. */
export class TileBuilder {
  /** In the tree's coordinates. */
  readonly range: Range3d;
  triangleCount = 0;
  /** All positions in the tile are relative to it. */
  private readonly center: readonly [x: number, y: number, z: number];
  private readonly tableScale: TableScale | undefined;
  /** How far quantized positions lie apart at most, in metres. */
  private readonly step: number;
  private readonly options: TileBuilderOptions;
  /** Bodies that may become instances, by their shape and look. */
  private readonly repeated = new Map<Shape, Map<Symbology, RepeatedShape>>();
  private readonly groups = new Map<string, MeshGroup>();
  /** The groups, by their look and kind of mesh: keys take longer to make. */
  private readonly knownGroups = new Map<Symbology, Partial<Record<MeshKind, MeshGroup>>>();
  private readonly pictures = new Map<string, PictureGroup>();
  private readonly analyzedMeshes: [Symbology, MeshPlace, AnalyzedMesh][] = [];
  private readonly features = new FeatureList();
  /** The animation node of each feature. */
  private readonly nodeOfFeature: number[] = [];
  private animationNode = 0;
  /** The animation node, if it needs meshes of its own. */
  private meshNode: number | undefined;
  private pivot: XYAndZ | undefined;
  /** The rank of the body, see `VertexTable`. */
  private rank = 0;
  private readonly planeRanks = new PlaneRanks();

  constructor(range: Range3d, options: TileBuilderOptions) {
    this.range = range;
    this.options = options;
    const { low, high } = range;
    const { x, y, z } = options.isAbsolute ? { x: 0, y: 0, z: 0 } : range.center;
    this.center = [x, y, z];
    const { margin = 0 } = options;
    const scale = (size: number) => (size > 0 ? 65535 / (size + 2 * margin) : 1);
    this.step = Math.max(high.x - low.x, high.y - low.y, high.z - low.z) / 65535;
    if (!options.isUnquantized)
      this.tableScale = {
        origin: [low.x - x - margin, low.y - y - margin, low.z - z - margin],
        scale: [scale(high.x - low.x), scale(high.y - low.y), scale(high.z - low.z)],
      };
  }

  /**
   * Begins an element: all that is added from here on moves with its animation node.
   * @param pivot for an element that always faces the viewer: the point about which it turns
   */
  beginElement(elementId: IdPair, pivot?: XYAndZ): void {
    this.setPivot(pivot);
    const { timeline } = this.options;
    if (!timeline) return;
    this.animationNode = timeline.getTimelineForElement(elementId.lower, elementId.upper)?.batchId ?? 0;
    const meshNode = timeline.discreteBatchIds.has(this.animationNode) ? this.animationNode : undefined;
    if (meshNode !== this.meshNode) this.knownGroups.clear();
    this.meshNode = meshNode;
  }

  private setPivot(pivot: XYAndZ | undefined): void {
    if (pivot !== this.pivot) this.knownGroups.clear();
    this.pivot = pivot;
  }

  /**
   * Ranks what is added next among all that lies in one plane with it: the smallest is seen, as signs lie on walls and
   * markings on roads. Nearly all bodies have the same rank in all tiles.
   * @param cover the area that the body covers at most, in square metres
   * @param place among those that are about as large, see `placeBodies`
   * @param range around the whole element
   */
  rankBody(id: IdPair, cover: number, place: number, range: Range3d): void {
    // In drawings, priorities say it.
    if (this.options.isPlanar) return;
    const sizeClass = findSizeClass(cover);
    if (place !== openPlace) this.rank = 4 * sizeClass + place;
    else this.rank = this.planeRanks.add(range, cover, sizeClass, 4 * sizeClass + choosePlace(id));
  }

  /** Returns the number by which pieces of the element are added. The same three always have the same number. */
  addFeature(element: IdPair, subCategory: IdPair, geometryClass: number): number {
    const feature = this.features.add(element, subCategory, geometryClass);
    this.nodeOfFeature[feature] = this.animationNode;
    return feature;
  }

  /**
   * Adds facets.
   * @param matrix from the shape's coordinates to the tree's
   * @param elementRange around the whole element, when it reaches out of the tile and has to be cut
   */
  addShape(
    shape: Shape,
    matrix: Matrix3x4,
    symbology: Symbology,
    feature: number,
    edges: BodyEdges,
    elementRange?: Range3d,
    hem?: number,
  ): void {
    const facing = determinantOf(matrix) < 0 ? turnInsideOut(shape) : shape;
    const placed = this.toTile(matrix);
    if (facing.analysis) {
      const picked = elementRange ? pickTriangles(facing, matrix, this.range) : facing;
      this.triangleCount += picked.triangles.length / 3;
      const mesh = {
        shape: picked,
        matrix: placed,
        color: symbology.color,
        feature,
        edges: typeof edges === "number" && edges,
      };
      if (picked.triangles.length > 0) this.analyzedMeshes.push([symbology, this.placeOf(symbology), mesh]);
      return;
    }
    // Two layers of glass would be seen.
    const isGlass = symbology.color >>> 24 !== 0;
    const isLarge = elementRange && measureSide(elementRange) > 2 * measureSide(this.range);
    const sideOverlap = isLarge ? largeOverlap : tileOverlap;
    const overlap = this.tableScale && !this.options.isPlanar && !isGlass ? sideOverlap : 0;
    const cut = elementRange
      ? cutShape(facing, placed, this.range, elementRange, this.center, isGlass ? 0 : hem, overlap)
      : facing;
    if (cut.triangles.length === 0) return;
    this.triangleCount += cut.triangles.length / 3;
    const rankedFeature = (feature | (this.rank << 27)) >>> 0;
    const { allowInstancing, timeline, isPlanar } = this.options;
    // Bodies at many places can't be moved apart. In drawings, the last one has to lie on top.
    if (allowInstancing && !timeline && !isPlanar && !this.pivot && cut === shape)
      this.addRepeated(shape, placed, symbology, rankedFeature, edges);
    else this.addMerged(cut, elementRange ? identityMatrix : placed, symbology, rankedFeature, edges);
  }

  private addMerged(shape: Shape, placed: Matrix3x4, symbology: Symbology, feature: number, edges: BodyEdges): void {
    this.findMesh("mesh", symbology, shape.points.length / 3, shape.isClosed, toLittleBodies(edges)).addShape(
      shape,
      placed,
      symbology.color,
      feature,
      edges,
    );
  }

  private addRepeated(shape: Shape, placed: Matrix3x4, symbology: Symbology, feature: number, edges: BodyEdges): void {
    let looks = this.repeated.get(shape);
    if (!looks) {
      looks = new Map();
      this.repeated.set(shape, looks);
    }
    let bodies = looks.get(symbology);
    if (!bodies) {
      bodies = { matrices: [], features: [], edges };
      looks.set(symbology, bodies);
    }
    for (const value of placed) bodies.matrices.push(value);
    bodies.features.push(feature);
  }

  /** Like `addShape`, for lines and points. */
  addLines(lines: LineShape, matrix: Matrix3x4, symbology: Symbology, feature: number, elementRange?: Range3d): void {
    const placed = this.toTile(matrix);
    const hasPattern = symbology.linePixels !== 0;
    const cut = elementRange ? cutLines(lines, placed, this.range, this.center, hasPattern) : lines;
    if (cut.lines.length === 0) return;
    this.findMesh(lines.isPoints ? "pointString" : "polyline", symbology, cut.points.length / 3).addLines(
      cut,
      elementRange ? identityMatrix : placed,
      symbology.color,
      feature,
    );
  }

  /**
   * Adds facets that show a picture.
   * @param matrix from the shape's coordinates to the tree's
   */
  addPicture(
    shape: Shape,
    matrix: Matrix3x4,
    symbology: Symbology,
    feature: number,
    { picture, placement, elementRange }: PicturePlace,
  ): void {
    const placed = this.toTile(matrix);
    const cut = elementRange
      ? cutShape(shape, placed, this.range, elementRange, this.center)
      : { ...shape, points: transformPoints(shape.points, placed) };
    if (cut.triangles.length === 0) return;
    this.triangleCount += cut.triangles.length / 3;
    const color = (0xffffff | (symbology.color & 0xff000000)) >>> 0;
    const key = `${color}:${symbology.fillFlags}:${this.keyOfPlace(symbology)}`;
    let group = this.pictures.get(key);
    if (!group) {
      group = { color, fillFlags: symbology.fillFlags, place: this.placeOf(symbology), meshes: [] };
      this.pictures.set(key, group);
    }
    let mesh = group.meshes.at(-1);
    if (!mesh?.hasRoomFor(cut.points.length / 3)) {
      mesh = new PictureMesh();
      group.meshes.push(mesh);
    }
    // Among each other as all bodies, but before the board that a picture fills.
    const rank = this.rank < 4 ? 0 : this.rank >> 1;
    mesh.addShape(cut, this.toTile(placement), picture, (feature | (rank << 27)) >>> 0);
  }

  /**
   * The content of the tile. Nothing can be added afterwards.
   * @param incompleteElements those of which something can't be shown
   * @param finestStep how far quantized positions may lie apart, in metres: else they stay floats
   */
  finish(
    description: VxtlDescription,
    incompleteElements: readonly Id64String[],
    finestStep = Number.POSITIVE_INFINITY,
  ): Uint8Array<ArrayBuffer> {
    if (!this.options.isPlanar) this.markDenseLines();
    this.setPivot(undefined);
    const instances = this.takeInstances();
    const body = new BinaryBody();
    const materials: Record<string, VxtlDisplayParamsProps> = {};
    const meshes: Record<string, VxtlMeshProps> = {};
    const { isPlanar, encoder } = this.options;
    const addMesh = (params: VxtlDisplayParamsProps, { pivot, ...place }: MeshPlace, create: PrimitiveMaker) => {
      const material = `m${Object.keys(materials).length}`;
      materials[material] = params;
      // Drawings have the colours that they were given.
      if (isPlanar && params.type === "mesh") materials[material] = { ...params, ignoreLighting: true };
      const [x, y, z] = this.center;
      const primitives = create(material).map((primitive) => ({
        ...primitive,
        ...(isPlanar && { isPlanar }),
        ...(pivot && { viewIndependentOrigin: [pivot.x - x, pivot.y - y, pivot.z - z] }),
      }));
      meshes[`mesh${Object.keys(meshes).length}`] = { primitives, ...place };
    };
    const { tableScale } = this;
    if (tableScale && this.options.mayNeedFineSteps && this.step <= finestStep)
      for (const { place, meshes } of this.groups.values())
        if (!place.pivot) for (const mesh of meshes) mesh.quantize(tableScale);
    for (const { type, params, place, meshes: parts } of this.groups.values())
      addMesh(params, place, (material) => parts.map((mesh) => mesh.toProps(body, material, type, { encoder })));
    for (const [shape, symbology, bodies] of instances)
      addMesh(toDisplayParams("mesh", symbology), this.placeOf(symbology), (material) => [
        createInstances(shape, symbology, bodies, this.options.edges !== false, body, material),
      ]);
    for (const [symbology, place, mesh] of this.analyzedMeshes)
      addMesh(toDisplayParams("mesh", symbology), place, (material) => [
        writeAnalyzedMesh(mesh, this.options.edges !== false, body, material),
      ]);
    for (const { color, fillFlags, place, meshes } of this.pictures.values())
      for (const mesh of meshes)
        addMesh(toPictureParams(mesh.pictures, color, fillFlags), place, (material) => {
          const primitive = mesh.toProps(body, material, color);
          return primitive ? [primitive] : [];
        });
    const isAnimated = this.nodeOfFeature.some((node) => node !== 0);
    const animationNodeIds = isAnimated
      ? body.add(new Uint8Array(Uint32Array.from(this.nodeOfFeature).buffer))
      : undefined;
    const document = {
      rtcCenter: this.center,
      meshes,
      materials,
      bufferViews: body.bufferViews,
      animationNodeIds,
      ...(incompleteElements.length > 0 && { incompleteElements }),
    };
    const content = writeVxtl(description, this.features.toWords(), document, body);
    for (const group of this.groups.values()) for (const mesh of group.meshes) mesh.release();
    return content;
  }

  /** Notes at the vertices of lines how close to each other these run: pages let them fade where they would hide all. */
  private markDenseLines(): void {
    const lines = [...this.groups.values()].flatMap(({ type, meshes }) => (type === "polyline" ? meshes : []));
    if (lines.length === 0) return;
    for (const mesh of lines) {
      const densities: LineDensity[] = [];
      mesh.forEachSegment((x0, y0, x1, y1, _from, _to, color) => {
        densities[color % maxLineColors] ??= new LineDensity(this.range, this.center);
        densities[color % maxLineColors].add(x0, y0, x1, y1);
      });
      mesh.forEachSegment((x0, y0, x1, y1, from, to, color) => {
        const code = densities[color % maxLineColors].findGapCode(x0, y0, x1, y1);
        mesh.setRank(from, code);
        mesh.setRank(to, code);
      });
    }
  }

  /** Merges what isn't repeated often enough, and returns the rest. */
  private takeInstances(): [Shape, Symbology, RepeatedShape][] {
    const instances: [Shape, Symbology, RepeatedShape][] = [];
    for (const [shape, looks] of this.repeated)
      for (const [symbology, bodies] of looks) {
        const { matrices, features, edges } = bodies;
        if (features.length >= minInstances) instances.push([shape, symbology, bodies]);
        else
          for (const [i, feature] of features.entries())
            this.addMerged(shape, matrices.slice(12 * i, 12 * i + 12), symbology, feature, edges);
      }
    return instances;
  }

  private keyOfPlace({ subCategory }: Symbology): string {
    const { pivot } = this;
    const turn = pivot ? `:${pivot.x} ${pivot.y} ${pivot.z}` : "";
    return `${this.options.hasLayers ? subCategory : ""}:${this.meshNode ?? ""}${turn}`;
  }

  private placeOf({ subCategory }: Symbology): MeshPlace {
    return {
      ...(this.options.hasLayers && { layer: subCategory }),
      ...(this.meshNode !== undefined && { animationNode: this.meshNode }),
      ...(this.pivot && { pivot: this.pivot }),
    };
  }

  private toTile(m: Matrix3x4): Matrix3x4 {
    const [x, y, z] = this.center;
    return [m[0], m[1], m[2], m[3] - x, m[4], m[5], m[6], m[7] - y, m[8], m[9], m[10], m[11] - z];
  }

  private findMesh(
    type: MeshGroup["type"],
    symbology: Symbology,
    vertexCount: number,
    isClosed = false,
    bodies?: LittleBodies,
  ): TileMesh {
    const kind: MeshKind = `${isClosed ? "closed" : type}${bodies ?? ""}`;
    let known = this.knownGroups.get(symbology);
    if (!known) {
      known = {};
      this.knownGroups.set(symbology, known);
    }
    known[kind] ??= this.findGroup(type, kind, symbology);
    const { meshes } = known[kind];
    let mesh = meshes.at(-1);
    if (!mesh?.hasRoomFor(vertexCount)) {
      // What turns may reach out of the box that quantized positions span.
      const tableScale = this.options.mayNeedFineSteps || this.pivot ? undefined : this.tableScale;
      mesh = new TileMesh(tableScale, type === "mesh" && this.options.edges !== false, isClosed, bodies);
      meshes.push(mesh);
    }
    return mesh;
  }

  private findGroup(type: MeshGroup["type"], kind: MeshKind, symbology: Symbology): MeshGroup {
    const { color, width, linePixels, material, fillFlags, isUnlit } = symbology;
    const isTranslucent = color >>> 24 !== 0;
    const key = `${kind}${isTranslucent ? "t" : ""}${isUnlit ? "u" : ""}${width}:${linePixels}:${fillFlags}:${material?.id}:${this.keyOfPlace(symbology)}`;
    let group = this.groups.get(key);
    if (!group) {
      group = { type, params: toDisplayParams(type, symbology), place: this.placeOf(symbology), meshes: [] };
      this.groups.set(key, group);
    }
    return group;
  }
}

/** What a mesh belongs to besides its tile. */
type MeshPlace = Pick<VxtlMeshProps, "layer" | "animationNode"> & { readonly pivot?: XYAndZ };

/** Pieces that can be drawn together. */
interface MeshGroup {
  readonly type: "mesh" | "polyline" | "pointString";
  readonly params: VxtlDisplayParamsProps;
  readonly place: MeshPlace;
  readonly meshes: TileMesh[];
}

/** What a group consists of. Closed bodies have meshes of their own, and so have little ones. */
type MeshKind = `${MeshGroup["type"] | "closed"}${"" | LittleBodies}`;

function toLittleBodies(edges: BodyEdges): LittleBodies | undefined {
  return typeof edges === "string" ? edges : undefined;
}

/** Surfaces with pictures that can be drawn together. */
interface PictureGroup {
  /** White, with the transparency of the surfaces. */
  readonly color: number;
  readonly fillFlags: number;
  readonly place: MeshPlace;
  readonly meshes: PictureMesh[];
}

/** Where a picture lies, whatever has been cut off the surface. */
interface PicturePlace {
  readonly picture: BodyPicture;
  /** From the picture's square to the tree. */
  readonly placement: Matrix3x4;
  /** Around the whole element, when it reaches out of the tile and has to be cut. */
  readonly elementRange?: Range3d;
}

type PrimitiveMaker = (material: string) => VxtlPrimitiveProps[];

/** One shape at many places: 12 numbers of a matrix and a feature for each. */
interface RepeatedShape {
  readonly matrices: number[];
  readonly features: number[];
  readonly edges: BodyEdges;
}

/** How far shapes reach into the next tile, in sizes of their own: rounding moves them by less, so that no gaps open. */
const tileOverlap = 2 / 65535;
/**
 * `tileOverlap` for elements that are much larger than the tile: some pixels, as their surfaces may be seen at so flat an
 * angle that single pixels between two tiles would stay empty.
 */
const largeOverlap = 1 / 128;

/** Where lines have more colours, some count as one. */
const maxLineColors = 100;

/** Shapes that are repeated less often are merged. */
const minInstances = 16;

function toDisplayParams(
  type: MeshGroup["type"],
  { color, width, linePixels, material, fillFlags, isUnlit }: Symbology,
) {
  return {
    type: type === "mesh" ? "mesh" : "linear",
    lineColor: color,
    fillColor: color,
    ...(width > 0 && { width }),
    ...(linePixels !== 0 && { linePixels }),
    ...(fillFlags !== FillFlags.None && { fillFlags }),
    ...(material && { material: material.props }),
    ...(isUnlit && { ignoreLighting: true }),
  } as const;
}

function toPictureParams(
  pictures: readonly VxtlPictureSourceProps[],
  color: number,
  fillFlags: number,
): VxtlDisplayParamsProps {
  return {
    type: "mesh",
    lineColor: color,
    fillColor: color,
    // Drawings show their areas only with one of the flags.
    fillFlags: fillFlags || FillFlags.Always,
    ignoreLighting: true,
    pictures,
  };
}

function createInstances(
  shape: Shape,
  { color }: Symbology,
  { matrices, features, edges }: RepeatedShape,
  wantsEdges: boolean,
  body: BinaryBody,
  material: string,
): VxtlPrimitiveProps {
  const { low, high } = measurePoints(shape.points);
  const scale = (size: number) => (size > 0 ? 65535 / size : 1);
  const mesh = new TileMesh(
    { origin: [low.x, low.y, low.z], scale: [scale(high.x - low.x), scale(high.y - low.y), scale(high.z - low.z)] },
    wantsEdges,
    false,
    toLittleBodies(edges),
  );
  // Instances have features of their own, but share their rank.
  mesh.addShape(shape, identityMatrix, color, (features[0] & 0xf8000000) >>> 0, edges);
  const featureIds = new Uint8Array(3 * features.length);
  for (const [i, feature] of features.entries()) {
    featureIds[3 * i] = feature;
    featureIds[3 * i + 1] = feature >>> 8;
    featureIds[3 * i + 2] = feature >>> 16;
  }
  const instances = {
    count: features.length,
    transformCenter: [0, 0, 0],
    featureIds: body.add(featureIds),
    transforms: body.add(new Uint8Array(Float32Array.from(matrices).buffer)),
  };
  return mesh.toProps(body, material, "mesh", { instances });
}

/** The features of a tile, as the words of a packed feature table. */
class FeatureList {
  private readonly words: number[] = [];
  private readonly subCategories = new Map<number | string, number>();
  private readonly subCategoryWords: number[] = [];
  private lastElement: IdPair = { lower: 0, upper: 0 };
  /** The symbologies of the last element, keyed by their third word: elements come one after the other. */
  private readonly ofLastElement = new Map<number, number>();

  add(element: IdPair, subCategory: IdPair, geometryClass: number): number {
    if (element.lower !== this.lastElement.lower || element.upper !== this.lastElement.upper) {
      this.ofLastElement.clear();
      this.lastElement = element;
    }
    const key = keyOfId(subCategory);
    let subCategoryIndex = this.subCategories.get(key);
    if (subCategoryIndex === undefined) {
      subCategoryIndex = this.subCategories.size;
      this.subCategories.set(key, subCategoryIndex);
      this.subCategoryWords.push(subCategory.lower, subCategory.upper);
    }
    const word = ((geometryClass << 24) | subCategoryIndex) >>> 0;
    let index = this.ofLastElement.get(word);
    if (index === undefined) {
      index = this.words.push(element.lower, element.upper, word) / 3 - 1;
      this.ofLastElement.set(word, index);
    }
    return index;
  }

  toWords(): FeatureWords {
    return {
      data: Uint32Array.from([...this.words, ...this.subCategoryWords]),
      count: this.words.length / 3,
      numSubCategories: this.subCategories.size,
    };
  }
}
