/*
 * Draws a small house as an SVG, coloured from a table with one row for each render mode. The
 * component looks up the row of its mode and paints three faces with it, adding a ground shadow or
 * the hidden edges for modes that have them. The picture is hidden from assistive technology, so
 * the control around it must carry the name of the mode.
 */
import type { ViewDisplayRenderModes } from "./renderModes.ts";

interface Look {
  /** The colours of the top, the left and the right side of a house. */
  readonly sides: readonly [top: string, left: string, right: string];
  /**
   * When absent, the stroke becomes "none" and the faces meet without lines, as in Shaded.
   */
  readonly edges?: string;
  readonly hasShadow?: boolean;
}

const brick = ["#e3c7a4", "#b98a62", "#d3a57b"] as const;

/**
 * The Record type makes a mode without a look a compile error, so the lookup needs no fallback.
 */
const looks: Readonly<Record<ViewDisplayRenderModes, Look>> = {
  Wireframe: { sides: ["none", "none", "none"], edges: "currentColor" },
  LineDrawing: { sides: ["#fff", "#fff", "#fff"], edges: "#1b2b3a" },
  SolidFill: { sides: ["#d3a57b", "#d3a57b", "#d3a57b"], edges: "#1b2b3a" },
  Shaded: { sides: brick },
  Modeling: { sides: ["#ecd6bb", "#d9b48f", "#e3c3a0"], edges: "#1b2b3a" },
  Chalk: { sides: ["#fff", "#dfe3e6", "#f0f2f4"], edges: "#6b7885" },
  Realistic: { sides: brick, hasShadow: true },
  Illustration: { sides: brick, edges: "#1b2b3a", hasShadow: true },
};

/** A small house in the look of a render mode. */
export function RenderModePicture({ mode }: { readonly mode: ViewDisplayRenderModes }) {
  const { sides, edges, hasShadow } = looks[mode];
  const [top, left, right] = sides;
  return (
    <svg className="vdImage" viewBox="0 0 48 48" width="48" height="48" aria-hidden="true">
      {hasShadow && <path d="M24 43 41 33.5 47 37 30 46.5Z" fill="#1b2b3a" opacity=".25" />}
      <g stroke={edges ?? "none"} strokeWidth="1.25" strokeLinejoin="round">
        {mode === "Wireframe" && <path d="M24 24V6M24 24 7 33.5M24 24 41 33.5" fill="none" opacity=".5" />}
        <path d="M7 15.5 24 25V43L7 33.5Z" fill={left} />
        <path d="M24 25 41 15.5V33.5L24 43Z" fill={right} />
        <path d="M24 6 41 15.5 24 25 7 15.5Z" fill={top} />
      </g>
    </svg>
  );
}
