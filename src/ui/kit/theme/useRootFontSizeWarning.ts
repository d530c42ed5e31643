import { useEffect } from "react";

const written = { fontSize: false };

/** All sizes are in `rem`: writes one error to the console when a page makes its root font smaller than 16 pixels. */
export function useRootFontSizeWarning(): void {
  useEffect(() => {
    if (written.fontSize) return;
    written.fontSize = true;
    if (Number.parseInt(getComputedStyle(document.documentElement).fontSize, 10) >= 16) return;
    console.error(
      "Root font size must not be overridden.\nSet the font size on the body instead: https://developer.mozilla.org/docs/Web/CSS/font-size",
    );
  }, []);
}
