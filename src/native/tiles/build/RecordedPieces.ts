// As a whole: browsers that make tiles for tests have none, and would refuse to import a part of it.
import zlib from "node:zlib";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LineShape, Matrix3x4, Shape } from "#native/tiles/shapes/Shape.ts";
import type { Appearances } from "./Appearances.ts";
import {
  Call,
  ElementFlag,
  type ElementNotes,
  type ElementPlace,
  edgeCodes,
  numbersPerElement,
  type PieceRecord,
} from "./PieceRecorder.ts";
import { type IdPair, keyOfId, type PieceTarget, type Symbology } from "./TileBuilder.ts";

/** Elements whose pieces other threads have recorded. */
export class RecordedPieces {
  private readonly elements = new Map<number | string, RecordedElement>();

  /** @param allowInstancing whether the tile has to find out which shapes are the same */
  constructor(records: readonly PieceRecord[], appearances: Appearances, allowInstancing: boolean) {
    const known: KnownShapes | undefined = allowInstancing ? new Map() : undefined;
    for (const record of records) {
      const symbologies = record.symbologies.map((symbology) => appearances.share(symbology));
      const reader = new PieceReader(record, symbologies, known);
      for (let at = 0; at < record.elements.length; at += numbersPerElement) {
        const element = new RecordedElement(reader, record.elements, at);
        this.elements.set(keyOfId(element.id), element);
      }
    }
  }

  find(id: IdPair): RecordedElement | undefined {
    return this.elements.get(keyOfId(id));
  }
}

export class RecordedElement implements ElementNotes {
  readonly id: IdPair;
  readonly range: Range3d;
  readonly place: ElementPlace;
  readonly isCoarse: boolean;
  readonly hasLargeMesh: boolean;
  readonly isIncomplete: boolean;
  private readonly reader: PieceReader;
  private readonly firstCall: number;
  private readonly endOfCalls: number;

  constructor(reader: PieceReader, elements: Float64Array, at: number) {
    this.reader = reader;
    this.id = { lower: elements[at], upper: elements[at + 1] };
    const flags = elements[at + 2];
    this.place = flags & ElementFlag.Shown ? (flags & ElementFlag.Whole ? "whole" : "cut") : undefined;
    this.isCoarse = (flags & ElementFlag.Coarse) !== 0;
    this.hasLargeMesh = (flags & ElementFlag.LargeMesh) !== 0;
    this.isIncomplete = (flags & ElementFlag.Incomplete) !== 0;
    this.firstCall = elements[at + 3];
    this.endOfCalls = elements[at + 4];
    this.range = new Range3d(
      elements[at + 5],
      elements[at + 6],
      elements[at + 7],
      elements[at + 8],
      elements[at + 9],
      elements[at + 10],
    );
  }

  /** Adds its pieces. */
  addTo(target: PieceTarget): void {
    this.reader.repeatCalls(target, this, this.firstCall, this.endOfCalls);
  }
}

/** The shapes of all threads, by the checksums of their bytes. */
type KnownShapes = Map<number, { readonly bytes: Buffer; readonly shape: Shape }>;

/** Reads what a `PieceRecorder` has written. */
class PieceReader {
  private readonly calls: Float64Array;
  private readonly buffer: SharedArrayBuffer;
  private readonly floats: Float64Array;
  private readonly symbologies: readonly Symbology[];
  private readonly shapes = new Map<number, Shape>();
  private readonly known: KnownShapes | undefined;
  /** Where the next array begins. */
  private next = 0;

  constructor({ calls, shapes }: PieceRecord, symbologies: readonly Symbology[], known: KnownShapes | undefined) {
    this.calls = calls;
    this.buffer = shapes;
    this.floats = new Float64Array(shapes);
    this.symbologies = symbologies;
    this.known = known;
  }

  repeatCalls(target: PieceTarget, { id, range }: RecordedElement, start: number, end: number): void {
    const { calls, symbologies } = this;
    const features: number[] = [];
    target.beginElement(id);
    for (let at = start; at < end; ) {
      const call = calls[at];
      if (call === Call.Rank) {
        target.rankBody(id, calls[at + 1], calls[at + 2], range);
        at += 3;
        continue;
      }
      if (call === Call.Feature) {
        features.push(target.addFeature(id, { lower: calls[at + 1], upper: calls[at + 2] }, calls[at + 3]));
        at += 4;
        continue;
      }
      const place = calls[at + 1];
      const matrix = readMatrix(calls, at + 2);
      const symbology = symbologies[calls[at + 14]];
      const feature = features[calls[at + 15]];
      const elementRange = calls[at + 16] === 1 ? range : undefined;
      at += 17;
      if (call === Call.Lines) {
        target.addLines(this.readLines(place), matrix, symbology, feature, elementRange);
        continue;
      }
      const edges = calls[at] < 0 ? edgeCodes[-1 - calls[at]] : calls[at];
      target.addShape(this.findShape(place), matrix, symbology, feature, edges, elementRange, calls[at + 1]);
      at += 2;
    }
  }

  private findShape(place: number): Shape {
    let shape = this.shapes.get(place);
    if (!shape) {
      shape = this.readShape(place);
      if (this.known) shape = this.share(shape, place, this.known);
      this.shapes.set(place, shape);
    }
    return shape;
  }

  /** Returns the same shape of another thread, if there is one. */
  private share(shape: Shape, place: number, known: KnownShapes): Shape {
    const bytes = Buffer.from(this.buffer, 8 * place, 8 * (this.next - place));
    const key = zlib.crc32(bytes);
    const found = known.get(key);
    if (found?.bytes.equals(bytes)) return found.shape;
    known.set(key, { bytes, shape });
    return shape;
  }

  private readShape(place: number): Shape {
    const { floats } = this;
    const [pointsLength, normalsLength] = [floats[place + 1], floats[place + 2]];
    const [trianglesLength, silhouettesLength] = [floats[place + 3], floats[place + 4]];
    this.next = place + 5;
    return {
      isClosed: floats[place] === 1,
      points: this.takeFloats(pointsLength),
      normals: this.takeFloats(normalsLength),
      normalOfVertex: this.takeWords(pointsLength / 3),
      triangles: this.takeWords(trianglesLength),
      silhouettes: this.takeWords(silhouettesLength),
      edges: this.takeBytes(trianglesLength),
    };
  }

  private readLines(place: number): LineShape {
    const { floats } = this;
    const [pointsLength, linesLength] = [floats[place + 1], floats[place + 2]];
    this.next = place + 3;
    return {
      isPoints: floats[place] === 1,
      points: this.takeFloats(pointsLength),
      lines: this.takeWords(linesLength),
    };
  }

  private takeFloats(length: number): Float64Array {
    const start = this.next;
    this.next += length;
    return this.floats.subarray(start, this.next);
  }

  private takeWords(length: number): Uint32Array {
    const start = this.next;
    this.next += Math.ceil(length / 2);
    return new Uint32Array(this.buffer, 8 * start, length);
  }

  private takeBytes(length: number): Uint8Array {
    const start = this.next;
    this.next += Math.ceil(length / 8);
    return new Uint8Array(this.buffer, 8 * start, length);
  }
}

function readMatrix(m: Float64Array, at: number): Matrix3x4 {
  return [
    m[at],
    m[at + 1],
    m[at + 2],
    m[at + 3],
    m[at + 4],
    m[at + 5],
    m[at + 6],
    m[at + 7],
    m[at + 8],
    m[at + 9],
    m[at + 10],
    m[at + 11],
  ];
}
