import { NewtonEvaluatorRRtoRRD } from "#geometry/numerics/newton/NewtonEvaluatorRRtoRRD.ts";
import { type CurvePiece, createPlaceXY } from "./CurvePiece.ts";

/** From a place on one piece to one on the other: zero where they meet. */
export class CurveCurveIntersectionXYRRToRRD extends NewtonEvaluatorRRtoRRD {
  private readonly pieceP: CurvePiece;
  private readonly pieceQ: CurvePiece;
  private readonly p = createPlaceXY();
  private readonly q = createPlaceXY();

  constructor(pieceP: CurvePiece, pieceQ: CurvePiece) {
    super();
    this.pieceP = pieceP;
    this.pieceQ = pieceQ;
  }

  evaluate(u: number, v: number): boolean {
    const p = this.pieceP.evaluate(u, this.p);
    const q = this.pieceQ.evaluate(v, this.q);
    this.currentF.origin.set(p.x - q.x, p.y - q.y, 0);
    this.currentF.vectorU.set(p.dx, p.dy, 0);
    this.currentF.vectorV.set(-q.dx, -q.dy, 0);
    return true;
  }
}
