import { addSvg } from "#frontend/markup/svgElements.ts";

/** In heights of the letters. */
export const lineHeight = 1.2;

/** The class of a line that goes on with the one above, which was too long. Files keep it. */
const continuedClass = "markup-continued";
/** The same where a space has gone at the end of the line above. */
const spacedClass = "markup-continued-after-space";

/** Where a line may end: after a space, and after Chinese and Japanese characters. */
const lineEnds = /(?<=[\s\u3000-\u9fff\uff00-\uffef])/u;

/**
 * Writes a text, whose lines stand below each other. Lines longer than `width`, in the units of the text, are broken.
 * `getLines` returns them whole.
 */
export function setLines(text: SVGTextElement, value: string, width = Number.POSITIVE_INFINITY): void {
  const lines = value.split("\n").map((line) => breakLine(text, line, width));
  text.replaceChildren();
  for (const parts of lines)
    for (const [index, part] of parts.entries()) {
      const line = addLine(text, part.trimEnd());
      if (index > 0) line.setAttribute("class", /\s$/.test(parts[index - 1]) ? spacedClass : continuedClass);
    }
}

function addLine(text: SVGTextElement, value: string): SVGTSpanElement {
  const line = addSvg(text, "tspan", { x: 0, dy: text.firstChild ? `${lineHeight}em` : 0 });
  // An empty line needs something in it to have its height.
  line.textContent = value || "\u00a0";
  return line;
}

/** Writes into the text to measure it. */
function breakLine(text: SVGTextElement, line: string, width: number): string[] {
  const isTooLong = (part: string) => {
    text.replaceChildren();
    addLine(text, part.trimEnd());
    return text.getComputedTextLength() > width;
  };
  if (width === Number.POSITIVE_INFINITY || !isTooLong(line)) return [line];
  const parts = [""];
  for (const word of line.split(lineEnds)) {
    const last = parts[parts.length - 1];
    if (last !== "" && isTooLong(last + word)) parts.push(word);
    else parts[parts.length - 1] = last + word;
  }
  return parts;
}

/** Returns the text as people have typed it. */
export function getLines(text: SVGTextElement): string {
  const lines = [...text.querySelectorAll("tspan")];
  if (lines.length === 0) return text.textContent ?? "";
  const typed = lines.map((line) => {
    const value = line.textContent === "\u00a0" ? "" : line.textContent;
    if (line.matches(`.${spacedClass}`)) return ` ${value}`;
    return line.matches(`.${continuedClass}`) ? value : `\n${value}`;
  });
  return typed.join("").slice(1);
}
