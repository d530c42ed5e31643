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

/** Where a line may end: after a space, and after Chinese and Japanese characters. */
const lineEnds = /(?<=[\s\u3000-\u9fff\uff00-\uffef])/u;

/** Breaks lines that are longer than `width`, in the units of the text. Writes into it to measure them. */
export function wrapLines(text: SVGTextElement, value: string, width: number): string {
  const isTooLong = (line: string) => {
    setLines(text, line);
    return text.getComputedTextLength() > width;
  };
  const wrap = (line: string) => {
    const lines = [""];
    for (const word of line.split(lineEnds)) {
      const last = lines[lines.length - 1];
      if (last !== "" && isTooLong(last + word.trimEnd())) lines.push(word);
      else lines[lines.length - 1] = last + word;
    }
    return lines.map((part) => part.trimEnd()).join("\n");
  };
  return value
    .split("\n")
    .map((line) => (isTooLong(line) ? wrap(line) : line))
    .join("\n");
}
