import DOMPurify from "dompurify";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { containsLiveElements } from "./containsLiveElements.ts";

type PolicyMethod = "createHTML" | "createScript" | "createScriptURL";
type MarkupPolicy = Readonly<Record<PolicyMethod, (input: string, ...args: unknown[]) => { toString(): string }>>;

/** The browser's factory of policies. TypeScript doesn't know it yet. */
interface PolicyFactory {
  createPolicy(name: string, rules: Record<PolicyMethod, (input: string, ...args: unknown[]) => string>): MarkupPolicy;
}

/** Content types of the document parser whose documents no page shows as they are. */
const XML_PARSE_TYPES: ReadonlySet<string> = new Set([
  "text/xml",
  "application/xml",
  "application/xhtml+xml",
  "image/svg+xml",
]);

/** Older apps draw icons with this element. */
const iconElement = "svg-loader";
const purifierOptions = {
  CUSTOM_ELEMENT_HANDLING: { tagNameCheck: (tagName: string) => tagName === iconElement },
  ADD_DATA_URI_TAGS: [iconElement],
};
/** How many characters of cleaned markup are logged at most. */
const maxLoggedLength = 500;

/** Cleans all markup that any code writes into the page. Absent until `initializeTrustedTypes`. */
export let trustedTypesPolicy: MarkupPolicy | undefined;
/** While the document parser reads XML. */
let isParsingXml = false;
/** What was cleaned last. The browser asks once more when a guarded setter hands it on. */
let lastCleaned: string | undefined;

/**
 * Cleans all markup that the page's code writes from now on, that of apps too: scripts never run, and neither do
 * handlers in attributes. Scripts and workers are loaded from the host alone.
 */
export function initializeTrustedTypes(): void {
  if (trustedTypesPolicy) return;
  trustedTypesPolicy = guardMarkup(globalThis);
  // Each window that this one opens calls it first of all.
  Object.assign(globalThis, { guardMarkup });

  for (const owner of [Element.prototype, ShadowRoot.prototype]) overrideSetter(owner, "innerHTML");
  overrideSetter(Element.prototype, "outerHTML");
  overrideSetter(HTMLIFrameElement.prototype, "srcdoc");
  const { insertAdjacentHTML } = Element.prototype;
  Element.prototype.insertAdjacentHTML = function (position, markup) {
    // The position is no markup.
    overrideFunction((text: string) => insertAdjacentHTML.call(this, position, text), "insertAdjacentHTML")(markup);
  };
  const { createContextualFragment } = Range.prototype;
  Range.prototype.createContextualFragment = overrideFunction(createContextualFragment, "createContextualFragment");
  Document.prototype.write = overrideFunction(Document.prototype.write, "write");
  Document.prototype.writeln = overrideFunction(Document.prototype.writeln, "writeln");
  overrideParseFromString();
}

/** Makes the browser apply the policy to every plain text that is written as markup in a window. */
function guardMarkup(view: object): MarkupPolicy {
  const { trustedTypes } = view as { readonly trustedTypes?: PolicyFactory };
  return trustedTypes?.createPolicy("default", rules) ?? rules;
}

const rules = { createHTML, createScript: refuseScript, createScriptURL: checkScriptUrl };

function createHTML(input: string, _type?: unknown, sink?: unknown): string {
  if ((isParsingXml && sink === "DOMParser parseFromString") || input === lastCleaned) return input;
  lastCleaned = DOMPurify.sanitize(input, purifierOptions);
  return lastCleaned;
}

function refuseScript(): never {
  throw new TypeError("The page runs no code from texts");
}

function checkScriptUrl(input: string): string {
  const { origin, protocol } = new URL(input, location.href);
  if (origin === location.origin && /^(https?|blob):$/.test(protocol)) return input;
  throw new TypeError(`The page runs no code from ${origin}`);
}

/** Returns a text that is safe to write. `context` names the place in the log. */
export function sanitizeInput(input: string, context: string, policyMethod: PolicyMethod = "createHTML"): string {
  if (!trustedTypesPolicy)
    throw createLoggedError(
      "sanitizeInput called with trustedTypesPolicy as null. Trusted Types policy not initialized.",
    );
  if (typeof trustedTypesPolicy[policyMethod] !== "function")
    throw createLoggedError(
      "sanitizeInput called with an invalid policyMethod. Policy method must be createHTML, createScript or createScriptURL.",
    );
  try {
    return trustedTypesPolicy[policyMethod](input).toString();
  } catch (error) {
    logError(`Sanitization failed for ${context}`, error);
    throw new Error("Sanitization error occurred.");
  }
}

/** What a page writes is for its developers only: it stays out of the log files of all others. */
export function logSanitization(action: string, before: string, after: string, ignoreIfNoChange = true): void {
  if (ignoreIfNoChange && before === after) return;
  if (getHostBridge()._rootProcess?.initOptions.isDevModeEnabled)
    Logger.logTrace(LogCategory.Frontend, `${action}:`, () => ({
      originalValue: truncateLogEntry(before),
      sanitizedValue: truncateLogEntry(after),
    }));
  else Logger.logTrace(LogCategory.Frontend, action);
}

/** Makes a property clean what is assigned to it. This can't be undone. */
export function overrideSetter(obj: object, prop: string, policyMethod?: PolicyMethod): void {
  const descriptor = Object.getOwnPropertyDescriptor(obj, prop);
  if (!descriptor?.configurable) {
    const message = `Cannot override ${prop} on ${obj}. It is either missing or not configurable.`;
    Logger.logWarning(LogCategory.Frontend, message);
    return;
  }
  const { set: setOriginal, get, enumerable } = descriptor;
  if (!setOriginal) {
    const message = `Failed to retrieve original ${prop} setter. ${prop} sanitization may not work.`;
    Logger.logWarning(LogCategory.Frontend, message);
    return;
  }
  Object.defineProperty(obj, prop, {
    get,
    enumerable,
    configurable: false,
    set(value: unknown) {
      if (isMadeByPolicy(value)) {
        setOriginal.call(this, value);
        return;
      }
      const text = value === null ? "" : String(value);
      try {
        const clean = sanitizeInput(text, prop, policyMethod);
        logSanitization(`Sanitized ${prop}`, text, clean);
        setOriginal.call(this, clean);
      } catch (error) {
        logError(`Error sanitizing ${prop}`, error);
      }
    },
  });
}

/** Returns a function that cleans its texts and calls the given one. When that fails, nothing is called. */
export function overrideFunction<This, Args extends unknown[], Result>(
  original: (this: This, ...args: Args) => Result,
  name: string,
  policyMethod?: PolicyMethod,
): (this: This, ...args: Args) => Result {
  return function (this: This, ...args) {
    let clean: unknown[];
    try {
      clean = args.map((arg) => (typeof arg === "string" ? sanitizeInput(arg, name, policyMethod) : arg));
      logSanitization(`Sanitized ${name} arguments`, args.join(", "), clean.join(", "));
    } catch (error) {
      logError(`Error sanitizing ${name} call`, error);
      return undefined as Result;
    }
    return original.apply(this, clean as Args);
  };
}

/** XML stays as it is, unless something in it would come alive in a page. */
function overrideParseFromString(): void {
  const { parseFromString } = DOMParser.prototype;
  DOMParser.prototype.parseFromString = function (text, type) {
    if (typeof text !== "string" || !XML_PARSE_TYPES.has(type)) return parseFromString.call(this, text, type);
    isParsingXml = true;
    let parsed: Document;
    try {
      parsed = parseFromString.call(this, text, type);
    } finally {
      isParsingXml = false;
    }
    return containsLiveElements(parsed) ? parseFromString.call(this, text, type) : parsed;
  };
}

/** Such an object holds clean markup. */
function isMadeByPolicy(value: unknown): boolean {
  const { TrustedHTML } = globalThis as { readonly TrustedHTML?: new () => object };
  return TrustedHTML !== undefined && value instanceof TrustedHTML;
}

function truncateLogEntry(text: string): string {
  return text.length > maxLoggedLength ? `${text.slice(0, maxLoggedLength)}…` : text;
}

function createLoggedError(message: string): Error {
  Logger.logError(LogCategory.Frontend, message);
  return new Error(message);
}

function logError(message: string, error: unknown): void {
  Logger.logError(LogCategory.Frontend, message, { error: CorvaneError.getErrorMessage(error) });
}
