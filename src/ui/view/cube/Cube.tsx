import type { ComponentPropsWithRef, CSSProperties, ReactNode } from "react";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { faceRotations } from "./cubeRotations.ts";
import type { Face } from "./Face.ts";
import "./Cube.css";

export interface CubeProps extends Omit<ComponentPropsWithRef<"div">, "children"> {
  /** What is on each side. */
  readonly faces: Readonly<Partial<Record<Face, ReactNode>>>;
  /** From the world to the view. */
  readonly rotMatrix: Matrix3d;
}

/** A cube that is seen as a view sees the world. */
export function Cube({ faces, rotMatrix, className, style, ...attributes }: CubeProps) {
  return (
    <div
      data-testid="components-cube"
      {...attributes}
      className={joinClasses("components-cube-css3d", className)}
      style={{ ...style, [cubeTurnProperty]: toCssMatrix(rotMatrix) } as CSSProperties}
    >
      {facePlaces.map(({ face, transform }) => (
        <div key={face} className="face" style={{ transform }}>
          {faces[face]}
        </div>
      ))}
    </div>
  );
}

/** The property that turns a cube. Set it on the cube's element to turn it without drawing it again. */
export const cubeTurnProperty = "--cube-turn";

/** Returns a rotation from the world to the view as a CSS transform, whose y axis points down. */
export function toCssMatrix({ coffs: [xx, xy, xz, yx, yy, yz, zx, zy, zz] }: Matrix3d): string {
  return `matrix3d(${[xx, -yx, zx, 0, -xy, yy, -zy, 0, xz, -yz, zz, 0, 0, 0, 0, 1].map(round).join()})`;
}

/** CSS doesn't read numbers such as 1e-17 in all places. */
const round = (value: number) => Math.round(value * 1e6) / 1e6;

const facePlaces = Array.from(faceRotations, ([face, rotation]) => ({
  face,
  transform: `var(${cubeTurnProperty}) ${toCssMatrix(rotation.transpose())} translateZ(var(--cube-half))`,
}));
