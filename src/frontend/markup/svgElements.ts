import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** What people draw: shapes, texts, and groups of them. */
export type MarkupElement = SVGGraphicsElement;

/** Attributes that are `undefined` stay as they are. */
export type SvgAttributes = Readonly<Record<string, string | number | undefined>>;

/** Makes an element as the last one in `parent`. */
export function addSvg<Name extends keyof SVGElementTagNameMap>(
  parent: Element,
  name: Name,
  attributes: SvgAttributes = {},
): SVGElementTagNameMap[Name] {
  const element = document.createElementNS("http://www.w3.org/2000/svg", name);
  setAttributes(element, attributes);
  parent.append(element);
  return element;
}

export function setAttributes(element: Element, attributes: SvgAttributes): void {
  for (const [name, value] of Object.entries(attributes))
    if (value !== undefined) element.setAttribute(name, `${value}`);
}

/** Returns the transform of the element itself, without those of its parents. */
export function getTransform(element: MarkupElement): DOMMatrix {
  return DOMMatrix.fromMatrix(element.transform.baseVal.consolidate()?.matrix);
}

/** Puts a transform in place of the element's own. */
export function setTransform(element: MarkupElement, { a, b, c, d, e, f }: DOMMatrix): void {
  element.setAttribute("transform", `matrix(${[a, b, c, d, e, f].join()})`);
}

export function translateBy(element: MarkupElement, { x, y }: XAndY): void {
  setTransform(element, new DOMMatrix().translate(x, y).multiply(getTransform(element)));
}

/** Returns the matrix from the element's coordinates to those of the page. */
export function getScreenTransform(element: MarkupElement): DOMMatrix {
  return DOMMatrix.fromMatrix(element.getScreenCTM() ?? undefined);
}

/** Counts from 0, among the children of the element's parent. */
export function getPosition(element: Element): number {
  return Array.prototype.indexOf.call(element.parentElement?.children ?? [], element);
}

/** Moves the element to a position in `parent`, wherever it was before. */
export function insertAt(parent: Element, element: Element, position: number): void {
  element.remove();
  parent.insertBefore(element, parent.children[position] ?? null);
}

/** Adds a rectangle around an element, turned like the element, to `layer`. */
export function addOutline(
  layer: Element,
  element: MarkupElement,
  attributes: SvgAttributes,
  margin = 0,
): SVGRectElement {
  const { x, y, width, height } = element.getBBox();
  const size = { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin };
  const outline = addSvg(layer, "rect", { fill: "none", ...size, ...attributes });
  setTransform(outline, getTransform(element));
  return outline;
}
