/**
 * A corner of a line's triangles: its vertex, the vertices before and after it on the line, and where the corner goes.
 * One object can serve all corners.
 */
export class PolylineVertex {
  isSegmentStart = false;
  isPolylineStartOrEnd = false;
  vertexIndex = 0;
  prevIndex = 0;
  nextIndex = 0;

  init(
    isSegmentStart: boolean,
    isPolylineStartOrEnd: boolean,
    vertexIndex: number,
    prevIndex: number,
    nextIndex: number,
  ): void {
    this.isSegmentStart = isSegmentStart;
    this.isPolylineStartOrEnd = isPolylineStartOrEnd;
    this.vertexIndex = vertexIndex;
    this.prevIndex = prevIndex;
    this.nextIndex = nextIndex;
  }

  /**
   * Returns the number that tells shaders where the corner goes. It is a sum: 3 beside the line, 6 where the sides of two
   * segments meet, 9 beside the line next to a joint, 12 at the tip of a joint, or 96 on the line itself; 24 for the other
   * side; 48 at the end of a segment. A joint has neither side nor end.
   */
  computeParam(negatePerp: boolean, adjacentToJoint = false, joint = false, noDisplacement = false): number {
    if (joint) return 12;
    const kind = noDisplacement ? 96 : adjacentToJoint ? 9 : this.isPolylineStartOrEnd ? 3 : 6;
    return kind + (negatePerp ? 24 : 0) + (this.isSegmentStart ? 0 : 48);
  }
}
