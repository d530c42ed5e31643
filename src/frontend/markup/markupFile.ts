import DOMPurify from "dompurify";
import { collectFonts } from "./collectFonts.ts";
import type { MarkupData } from "./Markup.ts";
import { type MarkupElement, setAttributes } from "./svgElements.ts";

/** All that a drawing is made of. Nothing of it runs, or loads anything. */
const tags = [
  ...["svg", "g", "line", "rect", "circle", "ellipse", "text", "tspan", "image"],
  // Only other programs draw these.
  ...["path", "polyline", "polygon"],
];
const looks = [
  "fill fill-opacity stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin stroke-dasharray opacity",
  "font-family font-size font-weight font-style text-anchor fill-rule display",
].flatMap((names) => names.split(" "));
const attributes = [
  ..."class viewbox transform x y dx dy x1 y1 x2 y2 width height cx cy r rx ry d points href xlink:href style".split(
    " ",
  ),
  ...looks,
];
const xlink = "http://www.w3.org/1999/xlink";
const picturePattern = /^data:image\/(?:png|jpeg|webp);base64,/;

export interface LoadedDrawing {
  readonly elements: readonly MarkupElement[];
  /** The view box and the picture below the drawing, where the file has them. */
  readonly rect?: MarkupData["rect"];
  readonly image?: string;
}

/** Reads an SVG file. What doesn't belong in a drawing is left out. Throws when there is no SVG in the text. */
export function loadDrawing(text: string): LoadedDrawing {
  const body = DOMPurify.sanitize(text, { ALLOWED_TAGS: tags, ALLOWED_ATTR: attributes, RETURN_DOM: true });
  const svg = body?.querySelector("svg");
  if (!svg) throw new Error("The file has no drawing in it");
  const pictures = [...svg.querySelectorAll("image")];
  const image = pictures
    .map((picture) => picture.getAttribute("href") ?? picture.getAttribute("xlink:href") ?? "")
    .find((href) => picturePattern.test(href));
  for (const picture of pictures) picture.remove();
  for (const element of svg.querySelectorAll<SVGElement>("*")) {
    // Other programs write colours and widths as styles.
    for (const name of looks) {
      const value = element.style.getPropertyValue(name);
      if (value !== "") element.setAttribute(name, value);
    }
    element.removeAttribute("style");
    for (const { name, value } of [...element.attributes]) if (/url\(/i.test(value)) element.removeAttribute(name);
  }
  const [, , width, height] = (svg.getAttribute("viewBox") ?? "").split(/[\s,]+/).map(Number);
  const rect = width > 0 && height > 0 ? { width, height } : undefined;
  // A file of this app has the drawing in a layer. Other programs add to it beside that, or move the layer as a whole.
  const elements = [...svg.children]
    .flatMap((child) => (child.matches("g.markup-drawing:not([transform])") ? [...child.children] : child))
    .filter((child) => child.localName !== "tspan");
  return { elements: elements.map((element) => document.importNode(element, true) as MarkupElement), rect, image };
}

/**
 * Returns an SVG file with the drawing, the picture below it and the fonts of its texts: it looks the same everywhere.
 * `readMarkupFile` opens it again.
 */
export async function createMarkupFile({ svg = "", image, rect }: MarkupData): Promise<string> {
  const file = new DOMParser().parseFromString(svg, "image/svg+xml");
  const root = file.documentElement;
  const add = (name: string): Element => {
    const element = file.createElementNS("http://www.w3.org/2000/svg", name);
    root.prepend(element);
    return element;
  };
  if (image !== undefined) {
    const picture = add("image");
    setAttributes(picture, { ...rect });
    // The older name of the attribute: Inkscape shows no picture by the newer one.
    picture.setAttributeNS(xlink, "xlink:href", image);
  }
  const fonts = await collectFonts([...root.querySelectorAll("text")]);
  if (fonts !== "") add("style").textContent = fonts;
  return new XMLSerializer().serializeToString(file);
}

/** Returns what `MarkupApp.start` goes on with. Throws for a file without a drawing or a size. */
export function readMarkupFile(text: string): MarkupData {
  const { rect, image } = loadDrawing(text);
  if (!rect) throw new Error("The drawing has no view box, which says how large it is");
  return { rect, image, svg: text };
}
