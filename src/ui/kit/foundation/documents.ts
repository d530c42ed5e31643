/** Returns the document that a node is in: the page's own for `null` and for nodes of no document. */
export function getOwnerDocument(node: Node | null | undefined): Document {
  if (isDocument(node)) return node;
  return node?.ownerDocument ?? document;
}

/** Returns the window that shows a node: the page's own when no window does. */
export function getWindow(node: Node | null | undefined): Window & typeof globalThis {
  return getOwnerDocument(node).defaultView ?? window;
}

/** Also for elements of other windows, whose classes are others. */
export function isHtmlElement(value: unknown): value is HTMLElement {
  return typeof value === "object" && value !== null && "offsetParent" in value;
}

/** Also for documents of other windows, whose classes are others. */
export function isDocument(node: Node | null | undefined): node is Document {
  return node?.nodeType === Node.DOCUMENT_NODE;
}
