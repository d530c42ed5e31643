import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { LoopData } from "#geometry/topology/loopsFromCoordinates.ts";
import { RegionGroupOpType } from "./RegionOpTypes.ts";

/** Loops whose inside is what lies in an odd number of them. */
export class RegionGroupMember {
  readonly region: GeometryQuery | readonly LoopData[];
  readonly group: RegionGroup;
  private isIn = false;

  constructor(region: GeometryQuery | readonly LoopData[], group: RegionGroup) {
    this.region = region;
    this.group = group;
  }

  /** Goes across an edge of the member. */
  cross(): void {
    this.isIn = !this.isIn;
    this.group.countMember(this.isIn ? 1 : -1);
  }
}

/** One operand of a boolean operation. It knows whether the place that a search has got to is inside. */
export class RegionGroup {
  readonly operation: RegionGroupOpType;
  readonly members: RegionGroupMember[] = [];
  /** The members that the place is in. */
  private inCount = 0;

  constructor(operation: RegionGroupOpType) {
    this.operation = operation;
  }

  addMember(region: GeometryQuery | readonly LoopData[]): void {
    this.members.push(new RegionGroupMember(region, this));
  }

  countMember(change: number): void {
    this.inCount += change;
  }

  getInOut(): boolean {
    switch (this.operation) {
      case RegionGroupOpType.Union:
        return this.inCount > 0;
      case RegionGroupOpType.Intersection:
        return this.members.length > 0 && this.inCount === this.members.length;
      case RegionGroupOpType.Parity:
        return this.inCount % 2 === 1;
      default:
        return false;
    }
  }
}
