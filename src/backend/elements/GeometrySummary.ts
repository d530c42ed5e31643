/*
 * Turns a list of ids into one text, with a block per id in the order they were given. The
 * generator copies the options into its fields, then loads each element, picks an iterator over
 * its geometry and hands every entry to the summarizer for its kind. The summarizers append to one
 * array of lines, which is joined when the block ends. An error that reaches the block becomes its
 * last line, so the ids after it are still handled.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { GeometricElement2dProps, GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { BRepDataProps, GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { type GeometrySummaryRequestProps, GeometrySummaryVerbosity } from "#common/element/GeometrySummaryProps.ts";
import {
  GeometryStreamIterator,
  type GeometryStreamPrimitive,
  type IteratorEntry,
} from "#common/stream/GeometryStreamIterator.ts";
import { iterateElementGeometry } from "#common/stream/iterateElementGeometry.ts";
import type { GeometryParams } from "#common/symbology/GeometryParams.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { GeometryPart } from "./DefinitionElement.ts";
import { GeometricElement } from "./GeometricElement.ts";

/** Describes the geometry of elements as text, for those who look for what is wrong with it. */
export function generateGeometrySummaries(request: GeometrySummaryRequestProps, varnix: VarnixDb): string {
  return new ResponseGenerator(request, varnix).generate();
}

interface ElementGeometrySource {
  readonly iterator: Iterable<IteratorEntry>;
  /** Absent for a geometry part. */
  readonly geometricElement?: GeometricElement;
}

export class ResponseGenerator {
  readonly elementIds: readonly Id64String[];
  readonly varnix: VarnixDb;
  verbosity: GeometrySummaryVerbosity = GeometrySummaryVerbosity.Basic;
  includePlacement = false;
  includePartReferences = false;
  verboseSymbology = false;
  /** Whether numbers in JSON are cut to six digits behind the point. */
  wantSquish = true;

  constructor({ elementIds, options }: GeometrySummaryRequestProps, varnix: VarnixDb) {
    // Copied, so that a caller who changes the array afterwards doesn't change what is summarized.
    this.elementIds = [...elementIds];
    this.varnix = varnix;
    if (!options) return;
    this.verbosity = options.geometryVerbosity ?? GeometrySummaryVerbosity.Basic;
    // Only a literal `true` turns these three on. A truthy value such as 1 or "true" from loosely
    // typed JSON leaves them off.
    this.includePlacement = options.includePlacement === true;
    this.includePartReferences = options.includePartReferences === true;
    this.verboseSymbology = options.verboseSymbology === true;
  }

  /** What is wrong with one element stands in its place, and the others follow. */
  generate(): string {
    return this.elementIds.map((id) => this.generateSummary(id)).join("\n");
  }

  /**
   * The header goes in before anything can throw, so an error line still stands under the id it
   * belongs to.
   */
  private generateSummary(id: Id64String): string {
    const lines = [`[ ${id} ]`];
    try {
      const source = this.getElementGeom(id);
      if (!source) return [...lines, "Not a geometric element or geometry part"].join("\n");
      lines.push(source.geometricElement ? this.summarizeElement(source.geometricElement) : "(Geometry part)");
      let params: GeometryParams | undefined;
      for (const { geomParams, primitive } of source.iterator) {
        // Compared by reference: entries that share one params object share one symbology line,
        // which stands ahead of them. `params` starts undefined, so the first entry gets a line
        // too.
        if (geomParams !== params) lines.push(this.summarizeSymbology(geomParams));
        params = geomParams;
        this.summarizeEntry(lines, primitive);
      }
    } catch (error) {
      // Lines collected before the failure are kept, and the message follows them.
      lines.push(CorvaneError.getErrorMessage(error));
    }
    return lines.join("\n");
  }

  /**
   * Gives undefined for an element of another kind. An id without an element doesn't get that far:
   * `getElement` throws, and the block ends with the NotFound message.
   */
  getElementGeom(id: Id64String): ElementGeometrySource | undefined {
    const element = this.varnix.elements.getElement({ id, wantGeometry: true });
    const isPart = element instanceof GeometryPart;
    if (!isPart && !(element instanceof GeometricElement)) return undefined;
    // Where the element came with an entry array, that is walked. Otherwise the iterator is built
    // from the JSON form of the geometry.
    const entries = element.elementGeometryBuilderParams?.entryArray;
    if (isPart) {
      const geom: { geom?: GeometryStreamProps } = element.geom ? { geom: element.geom } : {};
      // A part is walked with "0" in the place where an element passes its category.
      return {
        iterator: entries ? iterateElementGeometry(entries, "0") : GeometryStreamIterator.fromGeometryPart(geom),
      };
    }
    if (entries) return { iterator: iterateElementGeometry(entries, element.category), geometricElement: element };
    // The placement comes after the spread so that its plain form wins over whatever `toJSON` put
    // under that name.
    const props = { ...element.toJSON(), placement: element.placement.toJSON() };
    const iterator = element.is2d()
      ? GeometryStreamIterator.fromGeometricElement2d(props as GeometricElement2dProps)
      : GeometryStreamIterator.fromGeometricElement3d(props as GeometricElement3dProps);
    return { iterator, geometricElement: element };
  }

  summarizeElement(element: GeometricElement): string {
    const lines = [`(${element.is2d() ? "2D" : "3D"}) Category: ${element.category}`, `Model: ${element.model}`];
    if (this.includePlacement) {
      lines.push(`Range: ${this.stringify(element.calculateRange3d())}`);
      lines.push(`Transform: ${this.stringify(element.getPlacementTransform())}`);
    }
    return lines.join("\n");
  }

  /**
   * Taking `subCategoryId` out and putting it back first makes it lead the JSON. Without
   * `verboseSymbology` the line is as short as "Symbology: sub-category 0x17".
   */
  private summarizeSymbology({ subCategoryId, ...params }: GeometryParams): string {
    return `Symbology: ${this.verboseSymbology ? this.stringify({ subCategoryId, ...params }) : `sub-category ${subCategoryId}`}`;
  }

  /**
   * A part reference is dropped unless `includePartReferences` is set. Its symbology line may
   * still appear, as `generateSummary` pushes that before it calls this.
   */
  private summarizeEntry(lines: string[], primitive: GeometryStreamPrimitive): void {
    if (primitive.type === "geometryQuery") this.summarizeGeometryQuery(lines, primitive.geometry);
    else if (primitive.type === "brep") this.summarizeBRep(lines, primitive.brep);
    else if (primitive.type !== "partReference") this.summarizePrimitive(lines, primitive);
    else if (this.includePartReferences) lines.push(`part: ${this.stringify(primitive.part)}`);
  }

  summarizePrimitive(lines: string[], primitive: GeometryStreamPrimitive & { type: "textString" | "image" }): void {
    const value = primitive.type === "textString" ? primitive.textString : primitive.image;
    this.summarizeValue(lines, primitive.type, value);
  }

  /**
   * Picks three fields by name, so whatever else the record holds stays out of the text even at
   * full verbosity.
   */
  summarizeBRep(lines: string[], { type, transform, faceSymbology }: BRepDataProps): void {
    this.summarizeValue(lines, "brep", { type, transform, faceSymbology });
  }

  /**
   * Relies on Basic, Detailed and Full rising in that order. A text gives "textString" at the
   * first, "textString: {...}" on one line at the second, and the name and the JSON on two lines
   * at the third.
   */
  private summarizeValue(lines: string[], type: string, value: object): void {
    if (this.verbosity <= GeometrySummaryVerbosity.Basic) lines.push(type);
    else if (this.verbosity <= GeometrySummaryVerbosity.Detailed) lines.push(`${type}: ${this.stringify(value)}`);
    else lines.push(`${type}:`, this.stringify(value));
  }

  /**
   * Unlike `summarizeValue`, the middle level writes no JSON of the geometry: it gives the range,
   * and for curve collections some facts about the curves. The whole geometry as JSON comes only
   * with Full.
   */
  summarizeGeometryQuery(lines: string[], query: GeometryQuery): void {
    const basic = this.summarizeGeometryQueryBasic(query);
    if (this.verbosity === GeometrySummaryVerbosity.Full) lines.push(`${basic}:`, this.geometryQueryToJson(query));
    else if (this.verbosity !== GeometrySummaryVerbosity.Detailed) lines.push(basic);
    else {
      const details = query instanceof CurveCollection ? this.summarizeCurveCollection(query) : "";
      lines.push(`${basic}:${details} range: ${this.stringify(query.range())}`);
    }
  }

  /**
   * Goes from the narrower name to the wider one: a swept solid is told as "linearSweep", and what
   * is neither a solid primitive, a curve primitive nor a curve collection falls back to its
   * category.
   */
  summarizeGeometryQueryBasic(query: GeometryQuery): string {
    if (query instanceof SolidPrimitive) return query.solidPrimitiveType;
    if (query instanceof CurvePrimitive) return query.curvePrimitiveType;
    return query instanceof CurveCollection ? query.curveCollectionType : query.geometryCategory;
  }

  /**
   * Catches its own errors so that geometry which can't be written costs one line. Left to
   * `generateSummary`, the error would end the block and the remaining entries would be lost.
   */
  geometryQueryToJson(query: GeometryQuery): string {
    try {
      return this.stringify(VarnixJson.Writer.toVarnixJson(query));
    } catch (error) {
      return CorvaneError.getErrorMessage(error);
    }
  }

  /**
   * Each piece starts with a space because the first one follows "name:" directly. A loop adds
   * `isInner` and a path `isOpen`; other collections have just the last two pieces. An outer loop
   * of four segments begins with " isInner: false", and the next line has "numCurves: 4".
   */
  summarizeCurveCollection(curves: CurveCollection): string {
    const pieces: string[] = [];
    if (curves instanceof Loop) pieces.push(` isInner: ${curves.isInner}`);
    else if (curves instanceof Path) pieces.push(` isOpen: ${!curves.isPhysicallyClosedCurve()}`);
    pieces.push(` numCurves: ${curves.collectCurvePrimitives().length}`, ` boundary: ${curves.qvfBoundaryType}`);
    return pieces.join("\n    ");
  }

  /**
   * `toFixed` rounds and `Number` drops the trailing zeros again: 1.23456789 becomes 1.234568, and
   * 2 stays 2. Anything smaller than half a millionth becomes 0.
   */
  private stringify(value: unknown): string {
    const squish = (_: string, member: unknown) =>
      typeof member === "number" && this.wantSquish ? Number(member.toFixed(6)) : member;
    // `JSON.stringify` returns undefined for an undefined value, which would otherwise show up as
    // that word in the text.
    return JSON.stringify(value, squish) ?? "";
  }
}
