import type { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { DecorateContext } from "./DecorateContext.ts";

/** Who looked for the hit. */
export const HitSource = {
  None: 0,
  /** A click. */
  DataPoint: 1,
  /** Motion, to show what a click would take. */
  MotionLocate: 2,
  /** Motion, to snap. */
  Ferrix: 3,
  TentativeSnap: 4,
} as const;
export type HitSource = (typeof HitSource)[keyof typeof HitSource];

/** What kind of geometry was hit. Of hits at the same place, the lower number is the better one. */
export const HitPriority = {
  WireEdge: 0,
  PlanarEdge: 1,
  NonPlanarEdge: 2,
  SilhouetteEdge: 3,
  PlanarSurface: 4,
  NonPlanarSurface: 5,
  Unknown: 6,
  BackgroundMap: 7,
} as const;
export type HitPriority = (typeof HitPriority)[keyof typeof HitPriority];

export const HitDetailType = { Hit: 1, Snap: 2, Intersection: 3 } as const;
export type HitDetailType = (typeof HitDetailType)[keyof typeof HitDetailType];

export interface HitDetailProps {
  /** In the world. */
  readonly hitPoint: XYAndZ;
  readonly viewport: ScreenViewport;
  readonly hitSource: HitSource;
  /** The element or the decoration. */
  readonly sourceId: Id64String;
  readonly priority: HitPriority;
  /** From the point that was asked for, in pixels. */
  readonly distXY: number;
  /** How near the eye: 1 at the front of the view, 0 at its rear. */
  readonly distFraction: number;
  readonly subCategoryId?: Id64String;
  readonly geometryClass?: GeometryClass;
  /** The invalid id for decorations. */
  readonly modelId?: Id64String;
  readonly tileId?: string;
  /** The view on a sheet that shows the element. */
  readonly viewAttachmentId?: Id64String;
  /** Whether it is shown behind a drawing that is a section of it. */
  readonly inSectionDrawingAttachment?: boolean;
}

/** Something that lies under or near the cursor. */
export class HitDetail implements HitDetailProps {
  readonly hitPoint: Point3d;
  readonly viewport: ScreenViewport;
  readonly hitSource: HitSource;
  readonly sourceId: Id64String;
  readonly priority: HitPriority;
  readonly distXY: number;
  readonly distFraction: number;
  readonly subCategoryId?: Id64String;
  readonly geometryClass?: GeometryClass;
  readonly modelId?: Id64String;
  readonly tileId?: string;
  readonly viewAttachmentId?: Id64String;
  readonly inSectionDrawingAttachment?: boolean;

  constructor(props: HitDetailProps) {
    this.hitPoint = Point3d.createFrom(props.hitPoint);
    this.viewport = props.viewport;
    this.hitSource = props.hitSource;
    this.sourceId = props.sourceId;
    this.priority = props.priority;
    this.distXY = props.distXY;
    this.distFraction = props.distFraction;
    this.subCategoryId = props.subCategoryId;
    this.geometryClass = props.geometryClass;
    this.modelId = props.modelId;
    this.tileId = props.tileId;
    this.viewAttachmentId = props.viewAttachmentId;
    this.inSectionDrawingAttachment = props.inSectionDrawingAttachment;
  }

  /** The model that the view is of. */
  get varnix(): VarnixConnection {
    return this.viewport.varnix;
  }

  get isElementHit(): boolean {
    return Id64.isValid(this.sourceId) && !Id64.isTransientId64(this.sourceId) && !this.isModelHit;
  }

  /** Whether this is a model without elements, such as a scan. */
  get isModelHit(): boolean {
    return this.modelId !== undefined && this.modelId === this.sourceId;
  }

  get isMapHit(): boolean {
    return this.priority === HitPriority.BackgroundMap;
  }

  getHitType(): HitDetailType {
    return HitDetailType.Hit;
  }

  /** Whether both hit the same element or decoration. */
  isSameHit(other?: HitDetail): boolean {
    return other !== undefined && other.sourceId === this.sourceId && other.viewport.varnix === this.viewport.varnix;
  }

  getPoint(): Point3d {
    return this.hitPoint;
  }

  /** Makes the element stand out in the view that is decorated. */
  draw(context: DecorateContext): void {
    context.viewport.flashedId = this.sourceId;
  }

  clone(): HitDetail {
    return new HitDetail(this);
  }

  /** Returns a text or an element of the page; an empty text for nothing. */
  getToolTip(): Promise<HTMLElement | string> {
    return AppServices.viewManager.getToolTip(this);
  }
}
