import type { LittleBodies } from "#common/render/table/EdgeParams.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { LineShape, Matrix3x4, Shape } from "#native/tiles/shapes/Shape.ts";
import type { IdPair, PieceTarget, Symbology } from "./TileBuilder.ts";
import type { BodyEdges } from "./TileMesh.ts";

/** The pieces of some elements of a tile, for the thread that writes it. */
export interface PieceRecord {
  /** `numbersPerElement` for each. */
  readonly elements: Float64Array;
  /** The calls that add the pieces. */
  readonly calls: Float64Array;
  /** What the pieces add, in units of 8 bytes. */
  readonly shapes: SharedArrayBuffer;
  readonly symbologies: readonly Symbology[];
}

/** Whether an element is cut at the sides of a tile; `undefined` when the tile doesn't show it. */
export type ElementPlace = "whole" | "cut" | undefined;

/** What a tile has to know of an element besides its pieces. */
export interface ElementNotes {
  readonly id: IdPair;
  readonly range: Range3d;
  readonly place: ElementPlace;
  /** The rest is as in `ElementAdder`. */
  readonly isCoarse: boolean;
  readonly hasLargeMesh: boolean;
  readonly isIncomplete: boolean;
}

/** Both halves of the id, `ElementFlag`s, the first call and the end of the calls, low x, y, z and high x, y, z. */
export const numbersPerElement = 11;
export const ElementFlag = { Shown: 1, Whole: 2, Coarse: 4, LargeMesh: 8, Incomplete: 16 } as const;

/** What calls say of edges other than breadths, which are positive: -1 for the first one, and so on. */
export const edgeCodes: readonly (false | LittleBodies)[] = [false, "little", "thin"];
/** Each is followed by its arguments, as the methods of `PieceRecorder` write them. */
export const Call = { Rank: 0, Feature: 1, Shape: 2, Lines: 3 } as const;

/** Notes which pieces elements have, so that another thread can add them to a tile: that takes a fraction of the time. */
export class PieceRecorder implements PieceTarget {
  triangleCount = 0;
  private readonly elements = new Tape();
  private readonly calls = new Tape();
  private readonly shapes = new Tape();
  private readonly placeOfShape = new Map<Shape | LineShape, number>();
  private readonly symbologies = new Map<Symbology, number>();
  private firstCall = 0;
  private featureCount = 0;
  /** Whether the element has pieces that can't be sent. */
  private isRefused = false;

  beginElement(_element: IdPair, pivot?: XYAndZ): void {
    this.firstCall = this.calls.length;
    this.featureCount = 0;
    this.isRefused = pivot !== undefined;
  }

  /** Without this call, the other thread makes the element itself. */
  endElement({ id, range, place, ...notes }: ElementNotes): void {
    const { elements, calls, firstCall } = this;
    if (this.isRefused) {
      calls.length = firstCall;
      return;
    }
    elements.add(id.lower);
    elements.add(id.upper);
    elements.add(
      (place ? ElementFlag.Shown : 0) |
        (place === "whole" ? ElementFlag.Whole : 0) |
        (notes.isCoarse ? ElementFlag.Coarse : 0) |
        (notes.hasLargeMesh ? ElementFlag.LargeMesh : 0) |
        (notes.isIncomplete ? ElementFlag.Incomplete : 0),
    );
    elements.add(firstCall);
    elements.add(calls.length);
    for (const { x, y, z } of [range.low, range.high]) {
      elements.add(x);
      elements.add(y);
      elements.add(z);
    }
  }

  rankBody(_element: IdPair, cover: number, place: number): void {
    this.calls.add(Call.Rank);
    this.calls.add(cover);
    this.calls.add(place);
  }

  /** The number is only good for the same element. */
  addFeature(_element: IdPair, subCategory: IdPair, geometryClass: number): number {
    const { calls } = this;
    calls.add(Call.Feature);
    calls.add(subCategory.lower);
    calls.add(subCategory.upper);
    calls.add(geometryClass);
    return this.featureCount++;
  }

  addShape(
    shape: Shape,
    matrix: Matrix3x4,
    symbology: Symbology,
    feature: number,
    edges: BodyEdges,
    elementRange?: Range3d,
    hem = 0,
  ): void {
    if (shape.analysis) {
      this.isRefused = true;
      return;
    }
    this.triangleCount += shape.triangles.length / 3;
    this.addCall(Call.Shape, this.findPlace(shape, addShape), matrix, symbology, feature, elementRange);
    this.calls.add(typeof edges === "number" ? edges : -1 - edgeCodes.indexOf(edges));
    this.calls.add(hem);
  }

  addLines(lines: LineShape, matrix: Matrix3x4, symbology: Symbology, feature: number, elementRange?: Range3d): void {
    this.addCall(Call.Lines, this.findPlace(lines, addLines), matrix, symbology, feature, elementRange);
  }

  addPicture(): void {
    this.isRefused = true;
  }

  finish(): PieceRecord {
    return {
      elements: new Float64Array(this.elements.toShared()),
      calls: new Float64Array(this.calls.toShared()),
      shapes: this.shapes.toShared(),
      symbologies: [...this.symbologies.keys()],
    };
  }

  private addCall(
    call: number,
    place: number,
    matrix: Matrix3x4,
    symbology: Symbology,
    feature: number,
    elementRange: Range3d | undefined,
  ): void {
    const { calls, symbologies } = this;
    let index = symbologies.get(symbology);
    if (index === undefined) {
      index = symbologies.size;
      symbologies.set(symbology, index);
    }
    calls.add(call);
    calls.add(place);
    for (let i = 0; i < 12; i++) calls.add(matrix[i]);
    calls.add(index);
    calls.add(feature);
    // It is always that of the element.
    calls.add(elementRange ? 1 : 0);
  }

  private findPlace<T extends Shape | LineShape>(shape: T, write: (tape: Tape, shape: T) => void): number {
    const known = this.placeOfShape.get(shape);
    if (known !== undefined) return known;
    const place = this.shapes.length;
    this.placeOfShape.set(shape, place);
    write(this.shapes, shape);
    return place;
  }
}

/** The lengths of all arrays come first. */
function addShape(tape: Tape, shape: Shape): void {
  const { points, normals, normalOfVertex, triangles, edges, silhouettes, isClosed } = shape;
  tape.add(isClosed ? 1 : 0);
  tape.add(points.length);
  tape.add(normals.length);
  tape.add(triangles.length);
  tape.add(silhouettes.length);
  tape.addFloats(points);
  tape.addFloats(normals);
  tape.addWords(normalOfVertex);
  tape.addWords(triangles);
  tape.addWords(silhouettes);
  tape.addBytes(edges);
}

function addLines(tape: Tape, { points, lines, isPoints }: LineShape): void {
  tape.add(isPoints ? 1 : 0);
  tape.add(points.length);
  tape.add(lines.length);
  tape.addFloats(points);
  tape.addWords(lines);
}

/** Numbers and arrays one after the other, in a buffer that grows. */
class Tape {
  /** In units of 8 bytes, at which everything begins. */
  length = 0;
  private floats = new Float64Array(2 ** 13);
  private words = new Uint32Array(this.floats.buffer);
  private bytes = new Uint8Array(this.floats.buffer);

  add(value: number): void {
    if (this.length === this.floats.length) this.reserve(1);
    this.floats[this.length++] = value;
  }

  addFloats(values: Float64Array): void {
    this.reserve(values.length);
    this.floats.set(values, this.length);
    this.length += values.length;
  }

  addWords(values: Uint32Array): void {
    const size = Math.ceil(values.length / 2);
    this.reserve(size);
    this.words.set(values, 2 * this.length);
    this.length += size;
  }

  addBytes(values: Uint8Array): void {
    const size = Math.ceil(values.length / 8);
    this.reserve(size);
    this.bytes.set(values, 8 * this.length);
    this.length += size;
  }

  toShared(): SharedArrayBuffer {
    const shared = new SharedArrayBuffer(8 * this.length);
    new Float64Array(shared).set(this.floats.subarray(0, this.length));
    return shared;
  }

  private reserve(size: number): void {
    if (this.length + size <= this.floats.length) return;
    const larger = new Float64Array(Math.max(this.length + size, 2 * this.floats.length));
    larger.set(this.floats.subarray(0, this.length));
    this.floats = larger;
    this.words = new Uint32Array(larger.buffer);
    this.bytes = new Uint8Array(larger.buffer);
  }
}
