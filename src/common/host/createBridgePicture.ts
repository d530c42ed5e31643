import { landscapePaths } from "./bridgePaths.ts";

/**
 * Draws a bridge over still water, as the markup of an SVG that fills its place from the bottom. It takes the colour of
 * the text around it.
 */
export function createBridgePicture(): string {
  const { hills, cables, deck, pillars } = landscapePaths;
  return `<svg viewBox="0 0 1440 360" preserveAspectRatio="xMidYMax slice" aria-hidden="true">
<defs><linearGradient id="sink" x2="0" y2="1"><stop stop-color="#fff" stop-opacity=".38"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></linearGradient><mask id="water"><rect y="268" width="1440" height="92" fill="url(#sink)"/></mask></defs>
<path d="${hills}" fill="currentcolor" opacity=".1"/>
<rect y="268" width="1440" height="92" fill="currentcolor" opacity=".13"/>
<g id="span" fill="none" stroke="currentcolor"><path d="${cables}" stroke-width=".75" opacity=".55"/><path d="${deck}" stroke-width="6" transform="translate(0 3)"/><path d="${pillars}" fill="currentcolor" stroke="none"/></g>
<g mask="url(#water)"><use href="#span" transform="matrix(1 0 0 -.42 0 381)"/></g>
<path d="M120 300h90M330 316h50M560 292h130M760 322h70M880 302h60M1090 318h120M1270 294h80M640 344h60M210 342h70M980 350h50" stroke="currentcolor" stroke-linecap="round" opacity=".35"/>
</svg>`;
}
