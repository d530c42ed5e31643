import type { ComponentPropsWithRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./Surface.css";

export interface SurfaceProps extends ComponentPropsWithRef<"div"> {
  /** How high it seems to lie above the page, from 0 to 5. */
  readonly elevation?: number;
}

/** A plain panel. */
export function Surface({ elevation, className, style, ...attributes }: SurfaceProps) {
  return (
    <div
      {...attributes}
      className={joinClasses("dxu-surface", className)}
      style={{ boxShadow: getSurfaceElevationValue(elevation), ...style }}
    />
  );
}

/** Returns the shadow of an elevation; `undefined` when there is none of that number. */
export function getSurfaceElevationValue(elevation: number | undefined): string | undefined {
  if (elevation === 0) return "none";
  return elevation && [1, 2, 3, 4, 5].includes(elevation) ? `var(--dxu-shadow-${elevation})` : undefined;
}
