/*
 * Lays out children with inline flex styles, and draws the lines that separate them. Named
 * distances become pixel numbers before they reach the style.
 */
import type { ComponentPropsWithRef, CSSProperties, ElementType } from "react";

const gaps = { "3xs": 2, "2xs": 4, xs: 8, s: 12, m: 16, l: 24, xl: 32 } as const;

export interface FlexProps extends ComponentPropsWithRef<"div"> {
  /**
   * `string & {}` admits any CSS length while editors still suggest the names of the table.
   */
  readonly gap?: keyof typeof gaps | (string & {});
  readonly flexDirection?: CSSProperties["flexDirection"];
  readonly alignItems?: CSSProperties["alignItems"];
  readonly justifyContent?: CSSProperties["justifyContent"];
  readonly flexWrap?: CSSProperties["flexWrap"];
  readonly display?: "flex" | "inline-flex";
  readonly as?: ElementType;
}

/** Puts things into a row or a column. */
export function Flex({
  gap = "xs",
  flexDirection,
  alignItems = flexDirection?.startsWith("column") ? undefined : "center",
  justifyContent,
  flexWrap,
  display = "flex",
  as: Root = "div",
  style,
  ...attributes
}: FlexProps) {
  // "m" becomes 16, which React writes as 16px; a value that isn't in the table, such as "1rem",
  // goes on unchanged.
  const distance = gaps[gap as keyof typeof gaps] ?? gap;
  const layout = { display, flexDirection, alignItems, justifyContent, flexWrap, gap: distance };
  // The caller's style comes last and so wins over the layout.
  return <Root {...attributes} style={{ ...layout, ...style }} />;
}

/** A line between things that stand beside or below each other. */
export function Divider({ orientation = "horizontal" }: { readonly orientation?: "horizontal" | "vertical" }) {
  const line = "1px solid var(--dxu-line)";
  // Browsers give an `hr` borders and margins of their own; both are cleared so that a single edge
  // draws the line.
  const style: CSSProperties =
    orientation === "vertical"
      ? { border: "none", borderInlineStart: line, alignSelf: "stretch", margin: 0 }
      : { border: "none", borderTop: line, width: "100%", margin: 0 };
  return <hr aria-orientation={orientation} style={style} />;
}
