/*
 * Rebuilds a curve or a nested collection while the target announces itself. Each collection that
 * starts puts an empty peer on a stack, curves go into the topmost one, and each that ends is
 * taken off and added to its parent. The outermost one becomes the result. Subclasses change what
 * replaces a curve and leave the structure to this class.
 */
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { RecursiveCurveProcessor } from "./RecursiveCurveProcessor.ts";

/** Builds a collection of the same structure with other curves in it. */
export class CloneCurvesContext extends RecursiveCurveProcessor {
  protected _result: AnyCurve | undefined = undefined;
  private readonly transform: Transform | undefined;
  private readonly stack: CurveCollection[] = [];

  constructor(transform?: Transform) {
    super();
    this.transform = transform;
  }

  /** A copy, transformed when a transform is given. Curves that can't take it are left out. */
  static clone(target: AnyCurve, transform?: Transform): AnyCurve | undefined {
    return new CloneCurvesContext(transform).build(target);
  }

  protected build(target: AnyCurve): AnyCurve | undefined {
    target.announceToCurveProcessor(this);
    return this._result;
  }

  /** What takes the place of a curve. */
  protected doClone(curve: CurvePrimitive): CurvePrimitive | CurvePrimitive[] | undefined {
    return this.transform ? curve.cloneTransformed(this.transform) : curve.clone();
  }

  override startCurveCollection(collection: CurveCollection): void {
    this.stack.push(collection.cloneEmptyPeer());
  }

  override endCurveCollection(_collection: CurveCollection): void {
    const finished = this.stack.pop();
    // An empty stack means that the outermost collection has ended. Inner ones join their parent
    // only here, when they are complete.
    if (this.stack.length === 0) this._result = finished;
    else this.stack.at(-1)?.tryAddChild(finished);
  }

  override announceCurvePrimitive(curve: CurvePrimitive): void {
    const made = this.doClone(curve);
    const parent = this.stack.at(-1);
    if (!parent) {
      // A curve that was announced on its own has no collection to go into, so several
      // replacements are held together by a path.
      this._result = Array.isArray(made) ? Path.createArray(made) : made;
      return;
    }
    for (const replacement of Array.isArray(made) ? made : [made]) parent.tryAddChild(replacement);
  }
}
