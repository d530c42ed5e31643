import type { EdgeOptions } from "#common/tile/EdgeOptions.ts";
import type { VxtlDisplayParamsProps, VxtlMeshProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { BinaryBody } from "./BinaryBody.ts";
import { cutLines, cutShape } from "./cutShape.ts";
import { determinantOf, type LineShape, type Matrix3x4, multiplyMatrices, type Shape, turnInsideOut } from "./Shape.ts";
import { type TableScale, TileMesh } from "./TileMesh.ts";
import { type FeatureWords, type VxtlDescription, writeVxtl } from "./writeVxtl.ts";

/** An id in two numbers of 32 bits. */
export interface IdPair {
  readonly lower: number;
  readonly upper: number;
}

/** How a piece looks in the end, its sub-category taken into account. */
export interface Symbology {
  /** The number of a `ColorDef`, with its transparency. */
  readonly color: number;
  /** Of lines and edges, in pixels. */
  readonly width: number;
  readonly linePixels: number;
  /** What lies in one plane is drawn in the order of this number, the highest on top. */
  readonly priority: number;
}

export interface PositionOptions {
  /** Whether positions are 32-bit floats. */
  readonly isUnquantized?: boolean;
  /** Whether they count from the tree's origin instead of the middle of the tile. */
  readonly isAbsolute?: boolean;
}

/** Merges the pieces that a tile shows, and writes its content. */
export class TileBuilder {
  /** In the tree's coordinates. */
  readonly range: Range3d;
  triangleCount = 0;
  /** All positions in the tile are relative to it. */
  private readonly center: readonly [x: number, y: number, z: number];
  private readonly tableScale: TableScale | undefined;
  private readonly edges: EdgeOptions | false;
  private readonly groups = new Map<string, MeshGroup>();
  private readonly features = new FeatureList();

  constructor(range: Range3d, edges: EdgeOptions | false, positions: PositionOptions = {}) {
    this.range = range;
    this.edges = edges;
    const { low, high } = range;
    const { x, y, z } = positions.isAbsolute ? { x: 0, y: 0, z: 0 } : range.center;
    this.center = [x, y, z];
    const scale = (size: number) => (size > 0 ? 65535 / size : 1);
    if (!positions.isUnquantized)
      this.tableScale = {
        origin: [low.x - x, low.y - y, low.z - z],
        scale: [scale(high.x - low.x), scale(high.y - low.y), scale(high.z - low.z)],
      };
  }

  /** Returns the number by which pieces of the element are added. The same three always have the same number. */
  addFeature(element: IdPair, subCategory: IdPair, geometryClass: number): number {
    return this.features.add(element, subCategory, geometryClass);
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
    hasEdges: boolean,
    elementRange?: Range3d,
  ): void {
    const facing = determinantOf(matrix) < 0 ? turnInsideOut(shape) : shape;
    const placed = this.toTile(matrix);
    const cut = elementRange ? cutShape(facing, placed, this.range, elementRange, this.center) : facing;
    if (cut.triangles.length === 0) return;
    this.triangleCount += cut.triangles.length / 3;
    this.findMesh("mesh", symbology, cut.points.length / 3).addShape(
      cut,
      elementRange ? identity : placed,
      symbology.color,
      feature,
      hasEdges,
    );
  }

  /** Like `addShape`, for lines and points. */
  addLines(lines: LineShape, matrix: Matrix3x4, symbology: Symbology, feature: number, elementRange?: Range3d): void {
    const placed = this.toTile(matrix);
    const cut = elementRange ? cutLines(lines, placed, this.range, this.center) : lines;
    if (cut.lines.length === 0) return;
    this.findMesh(lines.isPoints ? "pointString" : "polyline", symbology, cut.points.length / 3).addLines(
      cut,
      elementRange ? identity : placed,
      symbology.color,
      feature,
    );
  }

  /** The content of the tile. Nothing can be added afterwards. */
  finish(description: VxtlDescription): Uint8Array<ArrayBuffer> {
    const body = new BinaryBody();
    const materials: Record<string, VxtlDisplayParamsProps> = {};
    const meshes: Record<string, VxtlMeshProps> = {};
    for (const { type, params, meshes: parts } of this.groups.values()) {
      const material = `m${Object.keys(materials).length}`;
      materials[material] = params;
      const primitives = parts.map((mesh) => mesh.toProps(body, material, type));
      meshes[`mesh${Object.keys(meshes).length}`] = { primitives };
    }
    const document = { rtcCenter: this.center, meshes, materials, bufferViews: body.bufferViews };
    const content = writeVxtl(description, this.features.toWords(), document, body);
    for (const group of this.groups.values()) for (const mesh of group.meshes) mesh.release();
    return content;
  }

  private toTile(matrix: Matrix3x4): Matrix3x4 {
    const placed = multiplyMatrices(identity, matrix, placedMatrix);
    placed[3] -= this.center[0];
    placed[7] -= this.center[1];
    placed[11] -= this.center[2];
    return placed;
  }

  private findMesh(type: MeshGroup["type"], { color, width, linePixels }: Symbology, vertexCount: number): TileMesh {
    const isTranslucent = color >>> 24 !== 0;
    const key = `${type}${isTranslucent ? "t" : ""}${width}:${linePixels}`;
    let group = this.groups.get(key);
    if (!group) {
      const params = {
        type: type === "mesh" ? "mesh" : "linear",
        lineColor: color,
        fillColor: color,
        ...(width > 0 && { width }),
        ...(linePixels !== 0 && { linePixels }),
      } as const;
      group = { type, params, meshes: [] };
      this.groups.set(key, group);
    }
    let mesh = group.meshes.at(-1);
    if (!mesh?.hasRoomFor(vertexCount)) {
      mesh = new TileMesh(this.tableScale, type === "mesh" && this.edges !== false);
      group.meshes.push(mesh);
    }
    return mesh;
  }
}

const identity: Matrix3x4 = Float64Array.of(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0);
const placedMatrix: Matrix3x4 = new Float64Array(12);

/** Pieces that can be drawn together. */
interface MeshGroup {
  readonly type: "mesh" | "polyline" | "pointString";
  readonly params: VxtlDisplayParamsProps;
  readonly meshes: TileMesh[];
}

/** The features of a tile, as the words of a packed feature table. */
class FeatureList {
  private readonly words: number[] = [];
  private readonly subCategories = new Map<string, number>();
  private readonly subCategoryWords: number[] = [];
  private lastElement: IdPair = { lower: 0, upper: 0 };
  /** Those of the last element, by their third word: elements come one after the other. */
  private readonly ofLastElement = new Map<number, number>();

  add(element: IdPair, subCategory: IdPair, geometryClass: number): number {
    if (element.lower !== this.lastElement.lower || element.upper !== this.lastElement.upper) {
      this.ofLastElement.clear();
      this.lastElement = element;
    }
    const key = `${subCategory.lower} ${subCategory.upper}`;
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
