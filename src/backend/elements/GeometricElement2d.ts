/*
 * Gives elements in two dimensions their placement, and adds it to the record if it was given or
 * has changed. The constructor has a monitor note the numbers of the placement, and toJSON
 * compares them with the current ones.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { GeometricElement2dProps } from "#common/element/ElementProps.ts";
import { Placement2d } from "#common/element/Placement2d.ts";
import { GeometricElement, PlacementMonitor } from "./GeometricElement.ts";

/** An element of a drawing or sheet. */
export class GeometricElement2d extends GeometricElement {
  static override readonly className: string = "GeometricElement2d";
  override placement: Placement2d;
  readonly #monitor: PlacementMonitor;

  constructor(props: GeometricElement2dProps, varnix: VarnixDb) {
    super(props, varnix);
    this.placement = Placement2d.fromJSON(props.placement);
    // Has to follow the assignment of the placement, whose starting numbers it notes.
    this.#monitor = new PlacementMonitor(props, numbersOf(this.placement));
  }

  override is2d(): this is GeometricElement2d {
    return true;
  }

  override toJSON(): GeometricElement2dProps {
    const props: GeometricElement2dProps = super.toJSON();
    // An element made without a placement and turned back to its starting angle counts as not
    // moved.
    if (this.#monitor.isNeeded(numbersOf(this.placement))) props.placement = this.placement.toJSON();
    return props;
  }
}

/**
 * The monitor compares position by position, so the order must be the same in each call.
 */
function numbersOf({ origin, angle, bbox: { low, high } }: Placement2d): number[] {
  return [origin.x, origin.y, angle.radians, low.x, low.y, high.x, high.y];
}

export class GraphicalElement2d extends GeometricElement2d {
  static override readonly className: string = "GraphicalElement2d";
}
