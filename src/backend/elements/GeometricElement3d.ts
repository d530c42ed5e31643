/*
 * Gives elements in space their placement, and adds it to the record if it was given or has
 * changed. The constructor has a monitor note the placement's numbers, and toJSON compares them
 * with the current ones. Classes that add a relation read it after the base constructor has run,
 * and put it into the record that super.toJSON returns.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { Placement3d } from "#common/element/Placement3d.ts";
import { RelatedElement, type RelatedElementProps } from "#common/element/RelatedElement.ts";
import { GeometricElement, PlacementMonitor } from "./GeometricElement.ts";

/** An element in space. */
export class GeometricElement3d extends GeometricElement {
  static override readonly className: string = "GeometricElement3d";
  override placement: Placement3d;
  readonly #monitor: PlacementMonitor;

  constructor(props: GeometricElement3dProps, varnix: VarnixDb) {
    super(props, varnix);
    this.placement = Placement3d.fromJSON(props.placement);
    // Notes numbers rather than the placement object, so that a change made inside that object is
    // noticed too.
    this.#monitor = new PlacementMonitor(props, numbersOf(this.placement));
  }

  override is3d(): this is GeometricElement3d {
    return true;
  }

  override toJSON(): GeometricElement3dProps {
    const props: GeometricElement3dProps = super.toJSON();
    // If the record had no placement and origin.x goes from 0 to 5, the first number differs and
    // the placement is written. If the record had one, it is written even when nothing has moved.
    if (this.#monitor.isNeeded(numbersOf(this.placement))) props.placement = this.placement.toJSON();
    return props;
  }
}

/**
 * Flattens a placement to twelve numbers: three for the origin, three for the angles and six for
 * the box. A number left out here would let a change to it go unnoticed in elements that were made
 * without a placement.
 */
function numbersOf({ origin, angles: { yaw, pitch, roll }, bbox: { low, high } }: Placement3d): number[] {
  const turns = [yaw.radians, pitch.radians, roll.radians];
  return [origin.x, origin.y, origin.z, ...turns, low.x, low.y, low.z, high.x, high.y, high.z];
}

/** An element in space that explains others, and isn't there itself. */
export class GraphicalElement3d extends GeometricElement3d {
  static override readonly className: string = "GraphicalElement3d";
}

/** An element of the real world, now or planned. */
export class SpatialElement extends GeometricElement3d {
  static override readonly className: string = "SpatialElement";
}

export interface PhysicalElementProps extends GeometricElement3dProps {
  physicalMaterial?: RelatedElementProps;
}

/** Something that has a mass. */
export class PhysicalElement extends SpatialElement {
  static override readonly className: string = "PhysicalElement";
  physicalMaterial?: RelatedElement;

  constructor(props: PhysicalElementProps, varnix: VarnixDb) {
    super(props, varnix);
    // Stays undefined without a material, and toJSON then adds nothing for it.
    this.physicalMaterial = RelatedElement.fromJSON(props.physicalMaterial);
  }

  override toJSON(): PhysicalElementProps {
    const props: PhysicalElementProps = super.toJSON();
    if (this.physicalMaterial) props.physicalMaterial = this.physicalMaterial.toJSON();
    return props;
  }
}

/** A place that has no mass: a point, a line or a volume that matters. */
export class SpatialLocationElement extends SpatialElement {
  static override readonly className: string = "SpatialLocationElement";
}

export interface SectionDrawingLocationProps extends GeometricElement3dProps {
  sectionView?: RelatedElementProps;
}

/** Where in the world a section is drawn. */
export class SectionDrawingLocation extends SpatialLocationElement {
  static override readonly className: string = "SectionDrawingLocation";
  /** The view that shows the section. */
  sectionView: RelatedElement;

  constructor(props: SectionDrawingLocationProps, varnix: VarnixDb) {
    super(props, varnix);
    // Unlike a physical material, a missing view is replaced by a relation to nothing, so the
    // member can be used without a test for undefined.
    this.sectionView = RelatedElement.fromJSON(props.sectionView) ?? RelatedElement.none;
  }

  override toJSON(): SectionDrawingLocationProps {
    const props: SectionDrawingLocationProps = super.toJSON();
    // Written in any case, also when the element was made without a view.
    props.sectionView = this.sectionView.toJSON();
    return props;
  }
}
