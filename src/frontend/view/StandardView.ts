import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { StandardViewIndex, standardViewRotation } from "#geometry/matrices/StandardViewIndex.ts";

export const StandardViewId = StandardViewIndex;
export type StandardViewId = StandardViewIndex;

const rotations: readonly Matrix3d[] = Object.values(StandardViewId).map((id) => {
  const rotation = standardViewRotation(id);
  Object.freeze(rotation);
  return rotation;
});

export const StandardView = {
  /** Returns the rotation from the world to a standard view: its rows are the view's axes. It must not be changed. */
  getStandardRotation: (id: StandardViewId): Matrix3d => rotations[id] ?? rotations[StandardViewId.Top],
} as const;
