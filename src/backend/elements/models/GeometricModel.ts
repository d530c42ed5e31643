import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { GeometricModel2dProps, GeometricModelProps } from "#common/element/ModelProps.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Model } from "./Model.ts";

/** Holds elements that can be seen. */
export class GeometricModel extends Model {
  static override readonly className: string = "GeometricModel";
  /** Another one whenever geometry in the model changes. */
  geometryGuid?: GuidString;

  constructor(props: GeometricModelProps, varnix: VarnixDb) {
    super(props, varnix);
    this.geometryGuid = props.geometryGuid;
  }

  /** The box around all elements; null without any. Nothing else happens until it is found. */
  queryExtents(): Range3d {
    return Range3d.fromJSON(this.varnix.nativeDb.queryModelExtents(this.id).modelExtents);
  }

  /** The box around all elements; null without any. */
  queryRange(): Promise<Range3d> {
    return this.varnix.models.queryRange(this.id);
  }
}

export class GeometricModel3d extends GeometricModel {
  static override readonly className: string = "GeometricModel3d";
  /** Whether what the model shows is a plan of the world, seen from above. */
  declare isPlanProjection?: boolean;
}

/** A drawing, a sheet or the like. */
export class GeometricModel2d extends GeometricModel {
  static override readonly className: string = "GeometricModel2d";
  /** Where the model's (0, 0) really is: the offset of all its coordinates. */
  globalOrigin?: Point2d;

  constructor(props: GeometricModel2dProps, varnix: VarnixDb) {
    super(props, varnix);
    if (props.globalOrigin) this.globalOrigin = Point2d.fromJSON(props.globalOrigin);
  }

  override toJSON(): GeometricModel2dProps {
    const props: GeometricModel2dProps = super.toJSON();
    if (this.globalOrigin) props.globalOrigin = Point2d.fromJSON(this.globalOrigin);
    return props;
  }
}
