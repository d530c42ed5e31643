import { type ReactNode, useLayoutEffect, useRef } from "react";
import { isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { splitLongWords } from "#ui/kit/foundation/splitLongWords.tsx";

/** A text, an element of the page, or what a component draws. */
export type Message = string | HTMLElement | { readonly reactNode: ReactNode };

export interface MessageRendererProps {
  readonly message: Message;
  readonly className?: string;
  /** Draws it within a line of text. */
  readonly useSpan?: boolean;
}

/** Shows a message of any kind. A text is shown as it is, whatever markup is in it. */
export function MessageRenderer({ message, className, useSpan }: MessageRendererProps) {
  const Root = useSpan ? "span" : "div";
  const holder = useRef<HTMLDivElement & HTMLSpanElement>(null);
  const element = isHtmlElement(message) ? message : undefined;
  useLayoutEffect(() => {
    if (element) holder.current?.replaceChildren(element);
  }, [element]);
  if (element) return <Root key="element" ref={holder} className={className} />;
  return (
    <Root key="text" className={className}>
      {typeof message === "string" ? splitLongWords(message) : (message as { readonly reactNode: ReactNode }).reactNode}
    </Root>
  );
}
