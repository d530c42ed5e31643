import { type ComponentPropsWithRef, createContext, useContext, useInsertionEffect, useMemo, useState } from "react";
import { QoEvent } from "#core/events/QoEvent.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { usePortals } from "./PortalContext.ts";

export interface StyleSource {
  readonly css: string;
  /** Names the styles: a root takes them once. */
  readonly key: string;
}

export interface RootContextValue {
  /** The versions of the packages whose components are drawn below, by package name. */
  readonly versions: Map<string, string>;
  /** What takes the styles. `null` until the root is in the document. */
  readonly rootNode: Document | ShadowRoot | null;
  readonly loadStyles: typeof loadStyles;
  /** Holds what opens above the page. */
  readonly portalProvider: HTMLElement | null;
}

export const RootContext = createContext<RootContextValue | undefined>(undefined);

export interface RootProps extends ComponentPropsWithRef<"div"> {
  readonly colorScheme?: "light" | "dark";
  /** The document or shadow root of the element when absent. */
  readonly rootNode?: Document | ShadowRoot;
}

/** The root of packages of components that bring their own styles. A theme root can be drawn as one. */
export function Root({ colorScheme, rootNode, ref, className, style, ...attributes }: RootProps) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const [versions] = useState(() => new Map<string, string>());
  const portals = usePortals();
  const ownNode = element?.getRootNode();
  const node = rootNode ?? (isStyleRoot(ownNode) ? ownNode : null);
  const context = useMemo(
    () => ({ versions, rootNode: node, loadStyles, portalProvider: portals }),
    [versions, node, portals],
  );
  return (
    <RootContext value={context}>
      <div
        {...attributes}
        ref={useRefs<HTMLDivElement>(setElement, ref)}
        className={joinClasses("✨Root", className)}
        style={{ colorScheme, ...style }}
      />
    </RootContext>
  );
}

/** Also for those of other windows, whose classes are others. */
function isStyleRoot(node: Node | undefined): node is Document | ShadowRoot {
  return node !== undefined && "adoptedStyleSheets" in node;
}

const loaded = new WeakMap<Document | ShadowRoot, Map<string, { readonly sheet: CSSStyleSheet; users: number }>>();

/** Raised when packages of components have put styles into a document, or taken them away. */
export const onStylesLoaded = new QoEvent();

/** Puts styles into a document or shadow root, as long as somebody uses them. */
export function loadStyles(
  rootNode: Document | ShadowRoot,
  { css, key }: StyleSource,
): { readonly cleanup: () => void } {
  const sheets = loaded.get(rootNode) ?? new Map();
  loaded.set(rootNode, sheets);
  let entry = sheets.get(key);
  if (!entry) {
    entry = { sheet: new (getWindow(rootNode).CSSStyleSheet)(), users: 0 };
    entry.sheet.replaceSync(css);
    sheets.set(key, entry);
    rootNode.adoptedStyleSheets.push(entry.sheet);
    onStylesLoaded.raiseEvent();
  }
  const used = entry;
  used.users++;
  let isUsing = true;
  const cleanup = () => {
    if (!isUsing) return;
    isUsing = false;
    if (--used.users > 0) return;
    sheets.delete(key);
    rootNode.adoptedStyleSheets = rootNode.adoptedStyleSheets.filter((sheet) => sheet !== used.sheet);
    onStylesLoaded.raiseEvent();
  };
  return { cleanup };
}

export interface PackageIdentity {
  readonly name: string;
  readonly version: string;
  readonly styles: StyleSource;
}

/** Tells the root of a component's package, and has its styles loaded. Each component of a package calls it. */
export function useInit({ name, version, styles }: PackageIdentity): void {
  const root = useContext(RootContext);
  if (root && !root.versions.has(name)) root.versions.set(name, version);
  const rootNode = root?.rootNode;
  const load = root?.loadStyles;
  const { css, key } = styles;
  useInsertionEffect(
    () => (rootNode && load ? load(rootNode, { css, key }).cleanup : undefined),
    [rootNode, load, css, key],
  );
}
