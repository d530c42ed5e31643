import { NewtonEvaluatorRRtoRRD } from "#geometry/numerics/newton/NewtonEvaluatorRRtoRRD.ts";
import { type CurvePiece, createPlaceXY, type PlaceXY } from "./CurvePiece.ts";

/** How far to either side of a place the change of direction is measured. */
const offset = 1.0e-5;

/**
 * Zero where two pieces are parallel and the way from one to the other is perpendicular to both. That is regular also
 * where they touch, unless they bend the same way.
 */
export class CurveCurveCloseApproachXYRRtoRRD extends NewtonEvaluatorRRtoRRD {
  private readonly pieceP: CurvePiece;
  private readonly pieceQ: CurvePiece;
  private readonly p = createPlaceXY();
  private readonly q = createPlaceXY();
  private readonly bendP = createPlaceXY();
  private readonly bendQ = createPlaceXY();

  constructor(pieceP: CurvePiece, pieceQ: CurvePiece) {
    super();
    this.pieceP = pieceP;
    this.pieceQ = pieceQ;
  }

  evaluate(u: number, v: number): boolean {
    const p = this.pieceP.evaluate(u, this.p);
    const q = this.pieceQ.evaluate(v, this.q);
    const { dx: bendPX, dy: bendPY } = findBend(this.pieceP, u, this.bendP);
    const { dx: bendQX, dy: bendQY } = findBend(this.pieceQ, v, this.bendQ);
    const x = p.x - q.x;
    const y = p.y - q.y;
    this.currentF.origin.set(p.dx * q.dy - p.dy * q.dx, x * p.dx + y * p.dy, 0);
    this.currentF.vectorU.set(bendPX * q.dy - bendPY * q.dx, p.dx * p.dx + p.dy * p.dy + x * bendPX + y * bendPY, 0);
    this.currentF.vectorV.set(p.dx * bendQY - p.dy * bendQX, -(q.dx * p.dx + q.dy * p.dy), 0);
    return true;
  }
}

/** The second derivative, as `dx` and `dy`. */
function findBend(piece: CurvePiece, parameter: number, result: PlaceXY): PlaceXY {
  const { dx: dx0, dy: dy0 } = piece.evaluate(parameter - offset, result);
  const after = piece.evaluate(parameter + offset, result);
  after.dx = (after.dx - dx0) / (2 * offset);
  after.dy = (after.dy - dy0) / (2 * offset);
  return after;
}
