import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";

/**
 * How many strokes a curve gets, and how long it is: so that the sections of a swept body can agree on both before they
 * are stroked.
 */
export class StrokeCountMap {
  readonly primitive: CurvePrimitive | undefined;
  numStroke: number;
  curveLength: number;
  /** The curve's interval of a distance parameter along its chain. */
  a0 = 0;
  a1 = 0;
  /** One map for each part of a curve that is stroked part by part. */
  readonly componentData: StrokeCountMap[] | undefined;

  private constructor(
    primitive: CurvePrimitive | undefined,
    numStroke: number,
    curveLength: number,
    componentData?: StrokeCountMap[],
  ) {
    this.primitive = primitive;
    this.numStroke = numStroke;
    this.curveLength = curveLength;
    this.componentData = componentData;
  }

  /**
   * An empty map for a curve.
   * @param _parentMap the map of the curve that this one is part of: it gets the sums when the map is installed
   * @param componentData an empty list for a curve that is stroked part by part
   */
  static createWithCurvePrimitiveAndOptionalParent(
    primitive: CurvePrimitive,
    _parentMap?: StrokeCountMap,
    componentData?: StrokeCountMap[],
  ): StrokeCountMap {
    return new StrokeCountMap(primitive, 0, 0, componentData);
  }

  /** A map without a curve. */
  static createWithComponentIndex(numStroke: number = 0, curveLength: number = 0): StrokeCountMap {
    return new StrokeCountMap(undefined, numStroke, curveLength);
  }

  /** Adds to the totals, and adds a map for the part when the parts are kept. */
  addToCountAndLength(numStroke: number, curveLength: number): void {
    this.componentData?.push(StrokeCountMap.createWithComponentIndex(numStroke, curveLength));
    this.numStroke += numStroke;
    this.curveLength += curveLength;
  }

  /** Whether both have the same number of parts or none, and with `enforceCounts` also the same strokes in each. */
  isCompatibleComponentStructure(other: StrokeCountMap, enforceCounts: boolean): boolean {
    if (enforceCounts && this.numStroke !== other.numStroke) return false;
    const { componentData: parts } = this;
    const { componentData: otherParts } = other;
    if (!parts || !otherParts) return parts === otherParts;
    return (
      parts.length === otherParts.length &&
      (!enforceCounts || parts.every((part, i) => part.numStroke === otherParts[i].numStroke))
    );
  }
}
