import { addSvg } from "#frontend/markup/svgElements.ts";

/** In heights of the letters. */
export const lineHeight = 1.2;

/** Writes a text, whose lines stand below each other. */
export function setLines(text: SVGTextElement, value: string): void {
  text.replaceChildren();
  // An empty line needs something in it to have its height.
  for (const [index, line] of value.split("\n").entries())
    addSvg(text, "tspan", { x: 0, dy: index === 0 ? 0 : `${lineHeight}em` }).textContent = line || "\u00a0";
}

export function getLines(text: SVGTextElement): string {
  const lines = [...text.querySelectorAll("tspan")].map(({ textContent }) => textContent);
  return lines.length > 0 ? lines.map((line) => (line === "\u00a0" ? "" : line)).join("\n") : (text.textContent ?? "");
}
