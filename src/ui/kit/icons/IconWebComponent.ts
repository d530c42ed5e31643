import DOMPurify from "dompurify";
import { Logger } from "#core/logging/Logger.ts";
import { UiCore } from "#ui/kit/foundation/UiCore.ts";
import { UiError } from "#ui/kit/foundation/UiError.ts";

const failure = "Unable to load icon.";

/** The drawings that were asked for, by their sources. */
const drawings = new Map<string, Promise<SVGElement | undefined>>();

/**
 * The element `<svg-loader src="…">`: shows a drawing from an address or a data URI, without anything in it that runs.
 * It fires "load" once the drawing is there.
 */
export class IconWebComponent extends HTMLElement {
  /** Makes the element known to the page, or to another window of it. Later calls do nothing. */
  static register(view: Window & typeof globalThis = window): void {
    if (view.customElements.get("svg-loader")) return;
    view.customElements.define("svg-loader", view === window ? IconWebComponent : createElementClass(view));
  }

  connectedCallback(): Promise<void> {
    return showDrawing(this);
  }
}

/** Each window takes only elements of its own classes. */
function createElementClass(view: Window & typeof globalThis): CustomElementConstructor {
  return class extends view.HTMLElement {
    connectedCallback(): Promise<void> {
      return showDrawing(this);
    }
  };
}

async function showDrawing(element: HTMLElement): Promise<void> {
  const source = element.getAttribute("src");
  try {
    if (element.childNodes.length === 0 && source) {
      const drawing = await reuseOrCreatePromise(source, () => getSvg(source, element), drawings);
      if (drawing && element.childNodes.length === 0) element.append(drawing.cloneNode(true));
    }
    element.dispatchEvent(new Event("load"));
  } catch (error) {
    Logger.logError(UiCore.loggerCategory(element), error);
  }
}

/** Returns the promise under a key, and makes it when there is none. One that fails is tried again the next time. */
export function reuseOrCreatePromise<T>(
  key: string,
  factory: () => Promise<T>,
  cache: Map<string, Promise<T>>,
): Promise<T> {
  const existing = cache.get(key);
  if (existing) return existing;
  const created = factory();
  cache.set(key, created);
  created.catch(() => cache.delete(key));
  return created;
}

async function getSvg(source: string, element: HTMLElement): Promise<SVGElement | undefined> {
  return source.startsWith("data:") ? parseSvgFromDataUri(source, element) : fetchSvg(source, element);
}

export function parseSvgFromDataUri(source: string, element: HTMLElement): SVGElement | undefined {
  const [header, ...parts] = source.split(",");
  const isBase64 = header === "data:image/svg+xml;base64" && parts.length === 1;
  if (!isBase64 && header !== "data:image/svg+xml") {
    Logger.logError(UiCore.loggerCategory(element), failure);
    return undefined;
  }
  const text = isBase64 ? decodeBase64(parts[0]) : decodeURIComponent(parts.join(","));
  return sanitizeSvg(text) ?? fail(element);
}

/** Texts in drawings are UTF-8. */
function decodeBase64(text: string): string {
  return new TextDecoder().decode(Uint8Array.from(atob(text), (character) => character.charCodeAt(0)));
}

export async function fetchSvg(source: string, element: HTMLElement): Promise<SVGElement> {
  const response = await fetch(source).catch((error: unknown) => {
    Logger.logError(UiCore.loggerCategory(element), failure, { error: String(error) });
  });
  const text = response?.ok ? await response.text() : "";
  return sanitizeSvg(text) ?? fail(element);
}

function fail(element: HTMLElement): never {
  throw new UiError(UiCore.loggerCategory(element), failure);
}

/** Returns the drawing without scripts and event handlers; `undefined` when the text begins with anything else. */
export function sanitizeSvg(text: string): SVGElement | undefined {
  const body = DOMPurify.sanitize(text, { USE_PROFILES: { svg: true, svgFilters: true }, RETURN_DOM: true });
  const first = body?.children[0];
  return first instanceof SVGElement && first.tagName.toLowerCase() === "svg" ? first : undefined;
}
