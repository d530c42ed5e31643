import type { ComponentPropsWithRef, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { OverflowContainer } from "./OverflowContainer.tsx";

const ellipsis = "…";

export interface MiddleTextTruncationProps {
  readonly text: string;
  /** How many characters stay at the end. */
  readonly endCharsCount?: number;
  /** Draws the text. It is given the shortened and the full one. */
  readonly textRenderer?: (shortText: string, text: string) => ReactNode;
}

/** A text that is shortened in the middle, so that its end stays in sight. */
export function MiddleTextTruncation({
  text,
  endCharsCount,
  textRenderer,
  className,
  style,
  ...attributes
}: MiddleTextTruncationProps & ComponentPropsWithRef<"div">) {
  return (
    <OverflowContainer
      title={text}
      {...attributes}
      className={joinClasses("dxu-middle-text-truncation", className)}
      style={{ minWidth: 0, overflow: "hidden", whiteSpace: "nowrap", ...style }}
      itemsCount={text.length}
    >
      <MiddleTextTruncationContent text={text} endCharsCount={endCharsCount} textRenderer={textRenderer} />
    </OverflowContainer>
  );
}

/** The text as far as there is room in the overflow container around it. */
export function MiddleTextTruncationContent({ text, endCharsCount = 6, textRenderer }: MiddleTextTruncationProps) {
  const { visibleCount } = OverflowContainer.useContext();
  const head = text.slice(0, Math.max(visibleCount - endCharsCount - ellipsis.length, 0));
  const tail = text.slice(Math.max(text.length - endCharsCount, 0));
  const shortText = visibleCount < text.length ? `${head}${ellipsis}${tail}` : text;
  return textRenderer?.(shortText, text) ?? shortText;
}
