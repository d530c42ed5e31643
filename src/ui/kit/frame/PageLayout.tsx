/*
 * Provides the frame of a page and a grid for its content, with the actual layout left to the
 * stylesheet. Most parts only merge a class with that of the caller. Grid items do more: they
 * translate their column props into CSS custom properties, one for each breakpoint, from which
 * styles can pick the one for the present width.
 */
import type { ComponentPropsWithRef, CSSProperties, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./PageLayout.css";

/** A page: its header, what stands at the side, and its content. */
function Root({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-layouts-page", className)} />;
}

export interface PageContentProps extends ComponentPropsWithRef<"div"> {
  /** Leaves room at the edges, and centres what is in it on wide screens. */
  readonly padded?: boolean;
}

function Content({ padded = false, className, children, ...attributes }: PageContentProps) {
  // The outer element keeps the full width and takes the caller's attributes; centring needs a
  // second element inside it, which is drawn only when padded.
  return (
    <div
      {...attributes}
      className={joinClasses("dxu-layouts-page-content", padded && "dxu-layouts-page-content-padded", className)}
    >
      {padded ? <div className="dxu-layouts-page-content-centered">{children}</div> : children}
    </div>
  );
}

export interface ToolsAreaProps extends Omit<ComponentPropsWithRef<"div">, "children"> {
  readonly left?: ReactNode;
  readonly right?: ReactNode;
}

/** The row of tools above the content. */
function ToolsArea({ left, right, className, ...attributes }: ToolsAreaProps) {
  // A side without content gets no element, so it leaves no empty box in the row.
  return (
    <div {...attributes} className={joinClasses("dxu-layouts-page-content-tools", className)}>
      {left && <div className="dxu-layouts-page-content-tools-left">{left}</div>}
      {right && <div className="dxu-layouts-page-content-tools-right">{right}</div>}
    </div>
  );
}

export const PageLayout = { Root, Content, ToolsArea };

/** Twelve columns. */
export function Grid({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return <div {...attributes} className={joinClasses("dxu-layouts-grid", className)} />;
}

/** The widths of the window, the narrowest first. */
const breakpoints = { mobile: "mobile", tablet: "tablet", smallMonitor: "small-monitor", monitor: "monitor" } as const;
/**
 * Either one value for all widths, or an object that names only the breakpoints it cares about.
 */
type PerBreakpoint<T> = T | { readonly [breakpoint in keyof typeof breakpoints]?: T };

export interface GridItemProps extends ComponentPropsWithRef<"div"> {
  readonly columnSpan?: PerBreakpoint<number>;
  readonly columnStart?: PerBreakpoint<number | "auto">;
}

export function GridItem({ columnSpan, columnStart, className, style, ...attributes }: GridItemProps) {
  // The caller's style comes last, so it can override a single property of these. The cast is
  // needed because `CSSProperties` doesn't know custom properties.
  const properties = { ...spread("span", columnSpan), ...spread("start", columnStart), ...style } as CSSProperties;
  return <div {...attributes} className={joinClasses("dxu-layouts-grid-item", className)} style={properties} />;
}

function spread(name: string, value: PerBreakpoint<number | string> | undefined): Record<string, number | string> {
  // A span of 6 gives four properties, from `--_dxu-grid-item-column-span-mobile` to
  // `--_dxu-grid-item-column-span-monitor`, all 6. `{ tablet: 4 }` gives only the one that ends in
  // `-tablet`.
  const entries = Object.entries(breakpoints).flatMap(([breakpoint, suffix]) => {
    const found = typeof value === "object" ? value[breakpoint as keyof typeof breakpoints] : value;
    // A breakpoint without a value is left out, so that a fallback in the stylesheet can apply.
    return found === undefined ? [] : [[`--_dxu-grid-item-column-${name}-${suffix}`, found] as const];
  });
  return Object.fromEntries(entries);
}
