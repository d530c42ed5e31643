import { useLayoutEffect } from "react";

/** Changes with the tokens: `tokens.css` has a custom property of the same name. */
export const kitVersion = "1.0.0";
const marker = `--_dxu-v${kitVersion.replaceAll(".", "")}`;

/** Gives the window of a theme root the page's styles when they are missing there, as in a window that was just opened. */
export function FallbackStyles({ root }: { readonly root: HTMLElement }) {
  useLayoutEffect(() => {
    const window = root.ownerDocument.defaultView;
    if (!window || window.getComputedStyle(root).getPropertyValue(marker).trim() === "yes") return;
    // A sheet belongs to the document that made it, so each is built anew from its rules.
    const sheets = [...document.styleSheets, ...document.adoptedStyleSheets].map((source) => {
      const sheet = new window.CSSStyleSheet({ baseURL: source.href ?? document.baseURI });
      sheet.replaceSync(Array.from(source.cssRules, ({ cssText }) => cssText).join("\n"));
      return sheet;
    });
    root.ownerDocument.adoptedStyleSheets.push(...sheets);
  }, [root]);
  return null;
}
