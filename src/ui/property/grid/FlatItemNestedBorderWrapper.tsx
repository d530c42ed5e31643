import type { ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";

export interface FlatItemNestedBorderWrapperProps {
  /** How many frames stand around the row. */
  readonly borderCount: number;
  /** How many of them end below it, counted from the inside. */
  readonly bottomBorderCount?: number;
  readonly className?: string;
  readonly children?: ReactNode;
}

/** Draws the frames of the categories that a row is nested in. */
export function FlatItemNestedBorderWrapper({
  borderCount,
  bottomBorderCount = 0,
  className,
  children,
}: FlatItemNestedBorderWrapperProps) {
  if (borderCount <= 0) return <div className={className}>{children}</div>;
  const hasBottom = bottomBorderCount >= borderCount;
  return (
    <div className={joinClasses("nested-border-middle", hasBottom && "nested-border-bottom")}>
      <FlatItemNestedBorderWrapper
        borderCount={borderCount - 1}
        bottomBorderCount={hasBottom ? bottomBorderCount - 1 : bottomBorderCount}
        className={className}
      >
        {children}
      </FlatItemNestedBorderWrapper>
    </div>
  );
}
