/*
 * Draws a side of the cube as three rows of three buttons and reports a click with the direction
 * of the clicked cell. The direction comes from the side's rotation and is also written on the
 * button, rounded, as text. `markCells` compares that text, so an edge or a corner is marked on
 * each side that shares it.
 */
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { faceRotations } from "./cubeRotations.ts";
import { Face } from "./Face.ts";

export interface NavigationCubeFaceProps {
  readonly face: Face;
  readonly label: string;
  readonly onCellClick: (direction: Vector3d, face: Face) => void;
}

const sideClasses: Readonly<Record<Face, string>> = {
  [Face.None]: "",
  [Face.Front]: "cube-front",
  [Face.Back]: "cube-back",
  [Face.Right]: "cube-right",
  [Face.Left]: "cube-left",
  [Face.Top]: "cube-top",
  [Face.Bottom]: "cube-bottom",
};

const steps = [-1, 0, 1] as const;

/** A side of the cube. Each of its nine cells leads to another direction: of the side, its edges and its corners. */
export function NavigationCubeFace({ face, label, onCellClick }: NavigationCubeFaceProps) {
  // `Face.None` has no rotation, so nothing is drawn for it.
  const rotation = faceRotations.get(face);
  if (!rotation) return null;
  const [right, up, out] = [rotation.rowX(), rotation.rowY(), rotation.rowZ()];
  return (
    <div className={`nav-cube-face ${sideClasses[face]}`}>
      {steps.map((down) => (
        <div key={down} className={down === 0 ? "face-row cube-center" : "face-row"}>
          {steps.map((across) => {
            // Rows run from the top, so `down` counts against `up`. The top right cell of the
            // front gives (0, -1, 0) + (1, 0, 0) + (0, 0, 1) = (1, -1, 1), and so does the bottom
            // right cell of the top.
            const direction = out.plus3Scaled(right, across, up, -down, out, 0);
            return (
              <button
                key={across}
                type="button"
                tabIndex={-1}
                data-direction={[direction.x, direction.y, direction.z].map(Math.round).join()}
                className={across === 0 ? "face-cell cube-center" : "face-cell"}
                onClick={() => onCellClick(direction, face)}
              >
                {across === 0 && down === 0 && label}
              </button>
            );
          })}
        </div>
      ))}
    </div>
  );
}

/** Marks the cells that lead to a direction, on all sides of the cube; none without one. */
export function markCells(cube: Element, className: "cube-hover" | "cube-active", direction?: string): void {
  for (const cell of cube.querySelectorAll<HTMLElement>(".face-cell"))
    cell.classList.toggle(className, direction !== undefined && cell.dataset.direction === direction);
}
