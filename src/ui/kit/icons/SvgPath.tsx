import type { CSSProperties } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";

export interface SvgPathProps {
  readonly viewBoxWidth: number;
  readonly viewBoxHeight: number;
  /** Path data, the lowest first. */
  readonly paths: readonly string[];
  readonly className?: string;
  readonly style?: CSSProperties;
}

/** An icon in the colour of the text, drawn from path data. */
export function SvgPath({ viewBoxWidth, viewBoxHeight, paths, className, style }: SvgPathProps) {
  return (
    <svg
      className={joinClasses("core-icons-svgPath", className)}
      style={style}
      width="100%"
      height="100%"
      fill="currentColor"
      viewBox={`0 0 ${viewBoxWidth} ${viewBoxHeight}`}
      aria-hidden
    >
      {paths.map((path) => (
        <path key={path} d={path} />
      ))}
    </svg>
  );
}
