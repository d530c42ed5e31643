/*
 * Draws a text as plain and marked pieces, cut at the ranges that the caller passes. A position
 * moves once through the ranges: what lies before a range becomes a plain piece, the range itself
 * a mark, and the rest of the text follows at the end. Without ranges the text stays whole in a
 * `span`.
 */
import type { ComponentPropsWithRef, CSSProperties, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./FilteredText.css";

/** A part of a text; `end` is behind its last character. */
export interface TextMatch {
  readonly start: number;
  readonly end: number;
}

export interface FilteredTextProps extends ComponentPropsWithRef<"span"> {
  readonly value: string;
  /** In order, and without overlaps. */
  readonly matches?: readonly TextMatch[];
  readonly matchClassName?: string;
  readonly matchStyle?: CSSProperties;
}

/** A text in which what somebody looked for is highlighted. */
export function FilteredText({
  value,
  matches = [],
  matchClassName,
  matchStyle,
  className,
  ...attributes
}: FilteredTextProps) {
  const pieces: ReactNode[] = [];
  let position = 0;
  const addPlain = (end: number) => {
    // Nothing lies before a match at 0 or between two that touch, so no empty piece is made for
    // them.
    if (end <= position) return;
    pieces.push(
      <span key={position} className="uicore-partial-filtered-text">
        {value.slice(position, end)}
      </span>,
    );
  };
  // For "foobar" with a match from 3 to 5 the pieces are "foo", "ba" and "r", with the keys 0, 3
  // and 5.
  for (const { start, end } of matches) {
    addPlain(start);
    pieces.push(
      <mark key={start} className={joinClasses("uicore-filtered-text-match", matchClassName)} style={matchStyle}>
        {value.slice(start, end)}
      </mark>,
    );
    position = end;
  }
  if (matches.length > 0) addPlain(value.length);
  const shared = { ...attributes, className: joinClasses("uicore-filtered-text", className), title: value };
  return matches.length > 0 ? <div {...(shared as object)}>{pieces}</div> : <span {...shared}>{value}</span>;
}
