import type { RootSubjectProps, VarnixProps } from "#common/element/VarnixProps.ts";
import type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
import type { GeographicCRSProps } from "#common/geo/GeographicCRSProps.ts";
import type { VarnixRpcProps } from "#common/rpc/VarnixRpcProps.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";

/** An open model as others get to know it. */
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
  readonly onEcefLocationChanged = new QoEvent<(previous: EcefLocationProps | undefined) => void>();
  readonly onGeographicCoordinateSystemChanged = new QoEvent<(previous: GeographicCRSProps | undefined) => void>();

  #name: string | undefined;
  #rootSubject: RootSubjectProps | undefined;
  #projectExtents: Range3d | undefined;
  #globalOrigin: Point3d | undefined;
  #ecefLocation: EcefLocationProps | undefined;
  #geographicCoordinateSystem: GeographicCRSProps | undefined;

  /** Says which of the open models this is. */
  abstract getRpcProps(): VarnixRpcProps;

  /** Sets all properties. The first time, only a location or coordinate system counts as a change. */
  initialize(name: string, props: VarnixProps): void {
    this.name = name;
    this.rootSubject = props.rootSubject;
    this.projectExtents = Range3d.fromJSON(props.projectExtents);
    this.globalOrigin = Point3d.fromJSON(props.globalOrigin);
    this.ecefLocation = props.ecefLocation;
    this.geographicCoordinateSystem = props.geographicCoordinateSystem;
  }

  getConnectionProps(): VarnixConnectionProps {
    const { ecefLocation, geographicCoordinateSystem } = this;
    return {
      name: this.name,
      rootSubject: this.rootSubject,
      projectExtents: this.projectExtents.toJSON(),
      globalOrigin: this.globalOrigin.toJSON(),
      ...(ecefLocation && { ecefLocation }),
      ...(geographicCoordinateSystem && { geographicCoordinateSystem }),
      ...this.getRpcProps(),
    };
  }

  get name(): string {
    return this.#name ?? "";
  }

  set name(name: string) {
    const previous = this.#name;
    if (previous === name) return;
    this.#name = name;
    if (previous !== undefined) this.onNameChanged.raiseEvent(previous);
  }

  get rootSubject(): RootSubjectProps {
    return this.#rootSubject ?? { name: "" };
  }

  set rootSubject(subject: RootSubjectProps) {
    const previous = this.#rootSubject;
    if (previous?.name === subject.name && previous.description === subject.description) return;
    this.#rootSubject = subject;
    if (previous) this.onRootSubjectChanged.raiseEvent(previous);
  }

  /** The volume that holds what is in the model, at least 1 m long in each direction. */
  get projectExtents(): Range3d {
    return this.#projectExtents ?? new Range3d();
  }

  set projectExtents(extents: Range3d) {
    const previous = this.#projectExtents;
    const next = extents.clone();
    next.ensureMinLengths(1);
    if (previous?.isAlmostEqual(next)) return;
    next.freeze();
    this.#projectExtents = next;
    if (previous) this.onProjectExtentsChanged.raiseEvent(previous);
  }

  get globalOrigin(): Point3d {
    return this.#globalOrigin ?? Point3d.createZero();
  }

  set globalOrigin(origin: Point3d) {
    const previous = this.#globalOrigin;
    if (previous?.isAlmostEqual(origin)) return;
    this.#globalOrigin = origin.clone();
    if (previous) this.onGlobalOriginChanged.raiseEvent(previous);
  }

  /** Where the model lies on the earth, if anybody has said. */
  get ecefLocation(): EcefLocationProps | undefined {
    return this.#ecefLocation;
  }

  set ecefLocation(location: EcefLocationProps | undefined) {
    const previous = this.#ecefLocation;
    if (isSameRecord(previous, location)) return;
    this.#ecefLocation = location;
    this.onEcefLocationChanged.raiseEvent(previous);
  }

  get geographicCoordinateSystem(): GeographicCRSProps | undefined {
    return this.#geographicCoordinateSystem;
  }

  set geographicCoordinateSystem(system: GeographicCRSProps | undefined) {
    const previous = this.#geographicCoordinateSystem;
    if (isSameRecord(previous, system)) return;
    this.#geographicCoordinateSystem = system;
    this.onGeographicCoordinateSystemChanged.raiseEvent(previous);
  }
}

function isSameRecord(a: object | undefined, b: object | undefined): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b);
}
