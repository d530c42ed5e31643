/*
 * Defines coordinate systems as definition elements, of which the 2d one adds an origin and an
 * angle. Its constructor turns the plain values of a record into geometry objects, and toJSON
 * turns them back. The static serialize works on a record instead of an object and puts the angle
 * into the row as a number. The two createCode methods use different code specs, so the same name
 * in the same model gives different codes.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Code } from "#common/element/Code.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import type { AngleProps, XYProps } from "#geometry/foundation/XYZProps.ts";
import type { InstanceRow } from "#native/VarnixNative.ts";
import { DefinitionElement } from "./DefinitionElement.ts";

/** Axes in which people work in a view, where the world's don't suit. */
export class AuxCoordSystem extends DefinitionElement {
  static override readonly className: string = "AuxCoordSystem";
}

export interface AuxCoordSystem2dProps extends ElementProps {
  origin?: XYProps;
  /** A bare number is in degrees. */
  angle?: AngleProps;
}

export class AuxCoordSystem2d extends AuxCoordSystem {
  static override readonly className: string = "AuxCoordSystem2d";
  origin?: Point2d;
  /** Absent when the axes aren't turned. */
  angle?: Angle;

  constructor(props: AuxCoordSystem2dProps, varnix: VarnixDb) {
    super(props, varnix);
    this.origin = props.origin && Point2d.fromJSON(props.origin);
    const angle = Angle.fromJSON(props.angle);
    // An angle of 0 is held as undefined, so toJSON adds none for it, while 30 stays an Angle.
    this.angle = angle.degrees === 0 ? undefined : angle;
  }

  static override serialize(props: AuxCoordSystem2dProps, varnix: VarnixDb): InstanceRow {
    const row = super.serialize(props, varnix);
    // The row takes a number of degrees, whatever form the angle came in. A missing angle or a
    // bare 0 leaves the inherited row as it is.
    return props.angle ? { ...row, angle: Angle.fromJSON(props.angle).degrees } : row;
  }

  override toJSON(): AuxCoordSystem2dProps {
    const { origin, angle } = this;
    const props: AuxCoordSystem2dProps = super.toJSON();
    // Set after the call to super, so that these plain forms replace whatever it put under the
    // same names.
    if (origin) props.origin = origin.toJSON();
    if (angle) props.angle = angle.toJSON();
    return props;
  }

  static createCode(varnix: VarnixDb, scopeModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.auxCoordSystem2d, scopeModelId, codeValue);
  }
}

export class AuxCoordSystem3d extends AuxCoordSystem {
  static override readonly className: string = "AuxCoordSystem3d";
}

export class AuxCoordSystemSpatial extends AuxCoordSystem3d {
  static override readonly className: string = "AuxCoordSystemSpatial";

  static createCode(varnix: VarnixDb, scopeModelId: Id64String, codeValue: string): Code {
    return this.makeCode(varnix, FundoCodeSpec.auxCoordSystemSpatial, scopeModelId, codeValue);
  }
}
