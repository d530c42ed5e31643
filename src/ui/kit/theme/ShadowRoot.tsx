import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { createPortal, flushSync } from "react-dom";

export interface ShadowRootProps {
  /** Styles that hold only inside. */
  readonly css?: string;
  /** Draws the content at once, before the browser paints. */
  readonly flush?: boolean;
  readonly children?: ReactNode;
}

/** Gives its parent element a shadow root, and draws the children there. A `<slot>` among them shows what the parent holds. */
export function ShadowRoot({ css, flush = true, children }: ShadowRootProps) {
  const template = useRef<HTMLTemplateElement>(null);
  const [root, setRoot] = useState<globalThis.ShadowRoot>();

  useLayoutEffect(() => {
    const parent = template.current?.parentElement;
    if (!parent) return;
    const attached = parent.shadowRoot ?? parent.attachShadow({ mode: "open" });
    if (flush) queueMicrotask(() => flushSync(() => setRoot(attached)));
    else setRoot(attached);
  }, [flush]);

  useLayoutEffect(() => {
    const view = root?.ownerDocument.defaultView;
    if (!root || !view || css === undefined) return;
    const sheet = new view.CSSStyleSheet();
    sheet.replaceSync(css);
    root.adoptedStyleSheets = [sheet];
  }, [root, css]);

  return root ? createPortal(children, root) : <template ref={template} />;
}
