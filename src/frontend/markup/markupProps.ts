import type { SvgAttributes } from "./svgElements.ts";

/** How markup looks. Apps may change all of it; tools read it at each use. Lengths are in units of the view box. */
export interface MarkupProps {
  handles: {
    size: number;
    /** The line to the handle that turns elements, and below, that handle. */
    rotateLine: SvgAttributes;
    rotate: SvgAttributes;
    vertex: SvgAttributes;
    stretch: SvgAttributes;
    /** The frame around a selected element. */
    frame: SvgAttributes;
  };
  text: {
    /** What a new text begins with; `undefined` for a word in the user's language. */
    startValue: string | undefined;
    edit: { textBox: SvgAttributes };
    font: SvgAttributes;
  };
  /** What new shapes and texts get. */
  active: { color: string; strokeWidth: number; fill: string };
  result: {
    /** Whether the result has a picture of the view. */
    includesImage: boolean;
  };
}

const accent = "var(--dxu-accent, #27649c)";
const handle = { fill: "#fff", stroke: accent, "stroke-width": 1.75 };

export const markupProps: MarkupProps = {
  handles: {
    size: 9,
    rotateLine: { stroke: accent, "stroke-width": 1.75 },
    rotate: handle,
    vertex: handle,
    stretch: handle,
    frame: { stroke: accent, "stroke-width": 1, "stroke-dasharray": "4 3" },
  },
  text: {
    startValue: undefined,
    edit: { textBox: { stroke: accent, "stroke-dasharray": "4 3" } },
    font: { "font-family": "Inter Variable, sans-serif", "font-size": 20, "font-weight": 600 },
  },
  active: { color: "#d8342a", strokeWidth: 4, fill: "none" },
  result: { includesImage: true },
};
