import { StrokeCountMap } from "./StrokeCountMap.ts";

/** Goes over the maps of curves that correspond in several sections, as many times as it wants. */
export abstract class StrokeCountMapMultipassVisitor {
  /** True to go on. */
  startSweeps(_chainIndex: number, _primitiveIndex: number, _componentIndex?: number): boolean {
    return true;
  }
  /** True to visit all maps once more, false when done. */
  abstract startPass(pass: number): boolean;
  /** False stops everything. */
  abstract visit(pass: number, map: StrokeCountMap): boolean;
  /** False stops everything. */
  endPass(_pass: number): boolean {
    return true;
  }
  /** True to go on with other curves. */
  endSweeps(_chainIndex: number, _primitiveIndex: number, _componentIndex?: number): boolean {
    return true;
  }
}

/** Gives all corresponding curves the largest stroke count among them. */
export class StrokeCountMapVisitorApplyMaxCount extends StrokeCountMapMultipassVisitor {
  readonly myMap: StrokeCountMap = StrokeCountMap.createWithComponentIndex();

  startPass(pass: number): boolean {
    if (pass === 0) this.myMap.numStroke = 0;
    return pass < 2;
  }

  visit(pass: number, map: StrokeCountMap): boolean {
    if (pass === 0) this.myMap.numStroke = Math.max(this.myMap.numStroke, map.numStroke);
    else if (pass === 1) map.numStroke = this.myMap.numStroke;
    return pass < 2;
  }
}

/** Gives all corresponding curves a distance interval as long as the longest of them. */
export class StrokeCountMapVisitorApplyMaxCurveLength extends StrokeCountMapMultipassVisitor {
  maxCurveLength = 0;

  startPass(pass: number): boolean {
    if (pass === 0) this.maxCurveLength = 0;
    return pass < 2;
  }

  visit(pass: number, map: StrokeCountMap): boolean {
    if (pass === 0) {
      this.maxCurveLength = Math.max(this.maxCurveLength, map.curveLength);
    } else if (pass === 1) {
      map.a0 = 0;
      map.a1 = this.maxCurveLength;
    }
    return pass < 2;
  }
}
