import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeographicCRS } from "#common/geo/GeographicCRS.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { GeoServiceStatus } from "#core/errors/GeoServiceStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RootSubjectProps, VarnixProps } from "./VarnixProps.ts";
import type { VarnixRpcProps } from "./VarnixRpcProps.ts";

/** A model that the backend has open, as others get to know it. */
export type VarnixConnectionProps = VarnixProps & VarnixRpcProps;

/** An open model: what holds for it as a whole, and events for changes of that. Each tells the value of before. */
export abstract class Varnix {
  /** What the model is about. */
  static readonly rootSubjectId: Id64String = "0x1";
  /** Holds the root subject and all partitions. */
  static readonly repositoryModelId: Id64String = "0x1";

  readonly onNameChanged = new QoEvent<(previous: string) => void>();
  readonly onRootSubjectChanged = new QoEvent<(previous: RootSubjectProps) => void>();
  readonly onProjectExtentsChanged = new QoEvent<(previous: Range3d) => void>();
  readonly onGlobalOriginChanged = new QoEvent<(previous: Point3d) => void>();
  readonly onEcefLocationChanged = new QoEvent<(previous: EcefLocation | undefined) => void>();
  readonly onGeographicCoordinateSystemChanged = new QoEvent<(previous: GeographicCRS | undefined) => void>();

  private _name: string | undefined;
  private _rootSubject: RootSubjectProps | undefined;
  private _projectExtents: Range3d | undefined;
  private _globalOrigin: Point3d | undefined;
  private _ecefLocation: EcefLocation | undefined;
  private _geographicCoordinateSystem: GeographicCRS | undefined;

  /** Says which of the open models this is. */
  abstract getRpcProps(): VarnixRpcProps;

  /** Sets all properties. The first time, only a location or coordinate system counts as a change. */
  initialize(name: string, props: VarnixProps): void {
    this.name = name;
    this.rootSubject = props.rootSubject;
    this.projectExtents = Range3d.fromJSON(props.projectExtents);
    this.globalOrigin = Point3d.fromJSON(props.globalOrigin);
    const location = props.ecefLocation && new EcefLocation(props.ecefLocation);
    this.ecefLocation = location?.isValid ? location : undefined;
    const { geographicCoordinateSystem: system } = props;
    this.geographicCoordinateSystem = system && new GeographicCRS(system);
  }

  getConnectionProps(): VarnixConnectionProps {
    const { ecefLocation, geographicCoordinateSystem } = this;
    return {
      name: this.name,
      rootSubject: this.rootSubject,
      projectExtents: this.projectExtents.toJSON(),
      globalOrigin: this.globalOrigin.toJSON(),
      ...(ecefLocation && { ecefLocation: ecefLocation.toJSON() }),
      ...(geographicCoordinateSystem && { geographicCoordinateSystem: geographicCoordinateSystem.toJSON() }),
      ...this.getRpcProps(),
    };
  }

  get name(): string {
    return this._name ?? "";
  }

  set name(name: string) {
    const previous = this._name;
    if (previous === name) return;
    this._name = name;
    if (previous !== undefined) this.onNameChanged.raiseEvent(previous);
  }

  get rootSubject(): RootSubjectProps {
    return this._rootSubject ?? { name: "" };
  }

  set rootSubject(subject: RootSubjectProps) {
    const previous = this._rootSubject;
    if (previous?.name === subject.name && previous.description === subject.description) return;
    this._rootSubject = subject;
    if (previous) this.onRootSubjectChanged.raiseEvent(previous);
  }

  /** The volume that holds what is in the model, at least 1 m long in each direction. */
  get projectExtents(): Range3d {
    return this._projectExtents ?? new Range3d();
  }

  set projectExtents(extents: Range3d) {
    const previous = this._projectExtents;
    const next = extents.clone();
    next.ensureMinLengths(1);
    if (previous?.isAlmostEqual(next)) return;
    next.freeze();
    this._projectExtents = next;
    if (previous) this.onProjectExtentsChanged.raiseEvent(previous);
  }

  /** Where the coordinates begin that people know. Their coordinates are those of the model minus this point. */
  get globalOrigin(): Point3d {
    return this._globalOrigin ?? Point3d.createZero();
  }

  set globalOrigin(origin: Point3d) {
    const previous = this._globalOrigin;
    if (previous?.isAlmostEqual(origin)) return;
    this._globalOrigin = origin.clone();
    if (previous) this.onGlobalOriginChanged.raiseEvent(previous);
  }

  // The model's place on the earth

  /** `undefined` when the model has no geographic location. */
  get ecefLocation(): EcefLocation | undefined {
    return this._ecefLocation;
  }

  set ecefLocation(location: EcefLocation | undefined) {
    if (location && !(location instanceof EcefLocation)) throw refuse("ecefLocation", "EcefLocation");
    const previous = this._ecefLocation;
    if (previous && location ? previous.isAlmostEqual(location) : previous === location) return;
    this._ecefLocation = location;
    this.onEcefLocationChanged.raiseEvent(previous);
  }

  get isGeoLocated(): boolean {
    return this._ecefLocation !== undefined;
  }

  /** Returns the transform from the model's spatial coordinates to ECEF. */
  getEcefTransform(): Transform {
    if (!this._ecefLocation)
      throw new VarnixError(GeoServiceStatus.NoGeoLocation, `${this.name} has no place on the earth`);
    return this._ecefLocation.getTransform();
  }

  spatialToCartographicFromEcef(point: XYAndZ, result?: Cartographic): Cartographic {
    const place = Cartographic.fromEcef(this.getEcefTransform().multiplyPoint3d(point), result);
    if (!place) throw new VarnixError(VarnixStatus.BadArg, "The centre of the earth has no longitude and latitude");
    return place;
  }

  cartographicToSpatialFromEcef(position: Cartographic, result?: Point3d): Point3d {
    const point = this.getEcefTransform().multiplyInversePoint3d(position.toEcef(result), result);
    // The location is valid, and so has an inverse.
    return point ?? Point3d.createZero(result);
  }

  get geographicCoordinateSystem(): GeographicCRS | undefined {
    return this._geographicCoordinateSystem;
  }

  set geographicCoordinateSystem(system: GeographicCRS | undefined) {
    if (system && !(system instanceof GeographicCRS)) throw refuse("geographicCoordinateSystem", "GeographicCRS");
    const previous = this._geographicCoordinateSystem;
    if (previous && system ? previous.equals(system) : previous === system) return;
    this._geographicCoordinateSystem = system;
    this.onGeographicCoordinateSystemChanged.raiseEvent(previous);
  }

  get noGcsDefined(): boolean {
    return this._geographicCoordinateSystem?.horizontalCRS === undefined;
  }
}

/** Plain data would only fail later, where the property is read. */
function refuse(property: string, className: string): VarnixError {
  return new VarnixError(VarnixStatus.BadArg, `The ${property} of a model has to be an object of ${className}`);
}
