import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";

/**
 * Receives points of any nesting one by one. Chains start and end in balance; points come only within chains whose
 * entries are points, the leaves. This one does nothing: a subclass overrides what it needs.
 */
export class PointStreamXYZHandlerBase {
  startChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {}
  handleXYZ(_x: number, _y: number, _z: number): void {}
  endChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {}
}
