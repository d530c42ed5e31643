import { useLayoutEffect } from "react";
import { onStylesLoaded } from "./Root.tsx";

/** Changes with the tokens: `tokens.css` has a custom property of the same name. */
const kitVersion = "1.0.0";
const marker = `--_dxu-v${kitVersion.replaceAll(".", "")}`;

/**
 * Gives the window of a theme root the page's styles when they are missing there, as in a window that was just opened. Those
 * that the page loads later follow.
 */
export function FallbackStyles({ root }: { readonly root: HTMLElement }) {
  useLayoutEffect(() => {
    const view = root.ownerDocument.defaultView;
    if (!view || view.getComputedStyle(root).getPropertyValue(marker).trim() === "yes") return;
    const copies = new Map<CSSStyleSheet, CSSStyleSheet>();
    const update = () => copyStyles(view, copies);
    update();
    const observer = new MutationObserver(update);
    observer.observe(document.head, { childList: true, subtree: true, characterData: true });
    // A linked sheet is there once it is loaded, which doesn't bubble.
    document.head.addEventListener("load", update, true);
    const stopListening = onStylesLoaded.addListener(update);
    return () => {
      observer.disconnect();
      document.head.removeEventListener("load", update, true);
      stopListening();
    };
  }, [root]);
  return null;
}

/** A sheet belongs to the document that made it, so each is built again from its rules. */
function copyStyles(view: Window & typeof globalThis, copies: Map<CSSStyleSheet, CSSStyleSheet>): void {
  const sources = [...document.styleSheets, ...document.adoptedStyleSheets];
  const known = new Set(copies.values());
  for (const source of copies.keys()) if (!sources.includes(source)) copies.delete(source);
  for (const source of sources) {
    if (copies.has(source)) continue;
    const sheet = new view.CSSStyleSheet({ baseURL: source.href ?? document.baseURI });
    sheet.replaceSync(Array.from(source.cssRules, ({ cssText }) => cssText).join("\n"));
    copies.set(source, sheet);
  }
  const { adoptedStyleSheets } = view.document;
  const own = adoptedStyleSheets.filter((sheet) => !known.has(sheet));
  view.document.adoptedStyleSheets = [...sources.flatMap((source) => copies.get(source) ?? []), ...own];
}
