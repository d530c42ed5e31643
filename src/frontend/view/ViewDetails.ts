import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** In which plane the grid of a view lies. A greater number draws no grid. */
export const GridOrientationType = { View: 0, WorldXY: 1, WorldYZ: 2, WorldXZ: 3, AuxCoord: 4 } as const;
export type GridOrientationType = (typeof GridOrientationType)[keyof typeof GridOrientationType];

/** How a group of models is clipped, in addition to the clip of the whole view. */
export interface ModelClipGroupProps {
  readonly clip?: unknown;
  readonly models?: readonly Id64String[];
}

/** The JSON form, as `jsonProperties.viewDetails` of a view has it. */
export interface ViewDetailsProps {
  /** The id of the auxiliary coordinate system. */
  acs?: Id64String;
  /** How much taller than wide a square looks. */
  aspectSkew?: number;
  gridOrient?: GridOrientationType;
  gridPerRef?: number;
  gridSpaceX?: number;
  gridSpaceY?: number;
  /** The view's clip. */
  clip?: unknown;
  /** Whether the view can't be turned. */
  disable3dManipulations?: boolean;
  modelClipGroups?: readonly ModelClipGroupProps[];
}

/** The distance of the grid's lines, in metres, and after how many comes a stronger one. */
const defaultGridSpacing = 1;
const defaultGridsPerRef = 10;
const [minSkew, maxSkew] = [1e-4, 1e4];

/** Settings of a view that its class has no properties for. Changes go straight into the view's JSON. */
export class ViewDetails {
  /** Raised before the groups change, with the new ones. */
  readonly onModelClipGroupsChanged = new QoEvent<(groups: readonly ModelClipGroupProps[]) => void>();
  private readonly json: ViewDetailsProps;

  constructor(jsonProperties: { [name: string]: unknown }) {
    const details = jsonProperties.viewDetails;
    this.json = typeof details === "object" && details !== null ? details : {};
    jsonProperties.viewDetails = this.json;
  }

  /** The invalid id without a system of its own. */
  get auxiliaryCoordinateSystemId(): Id64String {
    return Id64.fromJSON(this.json.acs);
  }

  set auxiliaryCoordinateSystemId(id: Id64String) {
    this.json.acs = Id64.isValid(id) ? id : undefined;
  }

  /** 1 for a view that isn't distorted. */
  get aspectRatioSkew(): number {
    const { aspectSkew } = this.json;
    return typeof aspectSkew === "number" && aspectSkew > 0 ? Math.min(maxSkew, Math.max(minSkew, aspectSkew)) : 1;
  }

  set aspectRatioSkew(skew: number | undefined) {
    this.json.aspectSkew = skew === 1 ? undefined : skew;
  }

  get gridOrientation(): GridOrientationType {
    return this.json.gridOrient ?? GridOrientationType.WorldXY;
  }

  set gridOrientation(orientation: GridOrientationType) {
    this.json.gridOrient = orientation === GridOrientationType.WorldXY ? undefined : orientation;
  }

  /** How many grid lines lead from one emphasized line to the next. */
  get gridsPerRef(): number {
    return this.json.gridPerRef ?? defaultGridsPerRef;
  }

  set gridsPerRef(count: number) {
    this.json.gridPerRef = count === defaultGridsPerRef ? undefined : count;
  }

  /** In metres. */
  get gridSpacing(): Point2d {
    const x = this.json.gridSpaceX ?? defaultGridSpacing;
    return Point2d.create(x, this.json.gridSpaceY ?? x);
  }

  set gridSpacing({ x, y }: XAndY) {
    this.json.gridSpaceX = x === defaultGridSpacing ? undefined : x;
    this.json.gridSpaceY = y === x ? undefined : y;
  }

  /** The JSON form of the view's clip. */
  get clip(): unknown {
    return this.json.clip;
  }

  set clip(clip: unknown) {
    this.json.clip = clip;
  }

  get allow3dManipulations(): boolean {
    return this.json.disable3dManipulations !== true;
  }

  set allow3dManipulations(allow: boolean) {
    this.json.disable3dManipulations = allow ? undefined : true;
  }

  get modelClipGroups(): readonly ModelClipGroupProps[] {
    return this.json.modelClipGroups ?? [];
  }

  set modelClipGroups(groups: readonly ModelClipGroupProps[]) {
    this.onModelClipGroupsChanged.raiseEvent(groups);
    this.json.modelClipGroups = groups.length === 0 ? undefined : groups;
  }
}
