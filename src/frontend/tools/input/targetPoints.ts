import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

const npcCenter = { x: 0.5, y: 0.5, z: 0.5 } as const;

/** Returns the point that a view turns about while nobody has chosen another one. It lies between front and rear. */
export function getDefaultTargetPointWorld(viewport: ScreenViewport): Point3d {
  const { view } = viewport;
  if (!view.allow3dManipulations()) return viewport.npcToWorld(npcCenter);
  const target = view.getTargetPoint();
  const npc = viewport.worldToNpc(target);
  if (npc.z >= 0 && npc.z <= 1) return target;
  npc.z = 0.5;
  return viewport.npcToWorld(npc);
}

/** Returns how near the plane is that the view turns about, from 0 at the rear to 1 at the front. */
export function getFocusPlaneNpc(viewport: ScreenViewport): number {
  return viewport.worldToNpc(getDefaultTargetPointWorld(viewport)).z;
}
