import { staysInside } from "./tabStops.ts";

/** What lies above what; `tokens.css` has the same numbers. */
export const layers = {
  "view-overlay": 1000,
  "view-content-dialog": 2000,
  "content-card-popup": 3000,
  "toolbar-panels": 9000,
  "tool-settings-popup": 10_000,
  "status-overflow-popup": 11_000,
  "status-popup": 12_000,
  "modal-frontstage": 14_000,
  dialog: 15_000,
  "dialog-popup": 16_000,
  "status-message": 17_000,
  tooltip: 18_000,
  "context-menu-z": 19_000,
  "cursor-overlay": 21_000,
  backstage: 25_000,
  "keyin-palette-overlay": 26_000,
} as const;
export type Layer = keyof typeof layers;

/** Something that lies above the page until it is closed. */
export interface Overlay {
  readonly element: HTMLElement;
  readonly zIndex: number;
  /** Whether what lies below rests meanwhile: it gets neither keys nor presses. */
  readonly isModal?: boolean;
  /** Called with keys that no control has handled. Returns `true` when the key goes no further. */
  readonly onKeyDown?: (event: KeyboardEvent) => boolean;
  /** Called with presses outside of the element and of all that lies above it. */
  readonly onPressOutside?: (event: PointerEvent) => void;
}

/** Returns the z-index of the topmost box or dialog that is open; 0 without one. Menus and what is above them don't count. */
export function getTopZIndex(ownerDocument: Document): number {
  const open = stacks.get(ownerDocument)?.overlays ?? [];
  return open.findLast(({ zIndex }) => zIndex < layers["status-message"])?.zIndex ?? 0;
}

interface Stack {
  /** The topmost last. */
  readonly overlays: Overlay[];
  readonly stopListening: () => void;
}
const stacks = new WeakMap<Document, Stack>();

const closingPresses = new WeakSet<Event>();

/** Whether a press was made to close an overlay. Where a press changes what people have done, it should do no more then. */
export const isClosingPress = (event: Event): boolean => closingPresses.has(event);

export const noteClosingPress = (event: Event): void => void closingPresses.add(event);

/** Opens an overlay above those of its layer and below. Returns what closes it. */
export function openOverlay(overlay: Overlay): () => void {
  const { ownerDocument } = overlay.element;
  const stack = stacks.get(ownerDocument) ?? listen(ownerDocument);
  const { overlays, stopListening } = stack;
  const above = overlays.findIndex(({ zIndex }) => zIndex > overlay.zIndex);
  overlays.splice(above < 0 ? overlays.length : above, 0, overlay);
  return () => {
    const index = overlays.indexOf(overlay);
    if (index < 0) return;
    overlays.splice(index, 1);
    if (overlays.length > 0) return;
    stopListening();
    stacks.delete(ownerDocument);
  };
}

function listen(ownerDocument: Document): Stack {
  const overlays: Overlay[] = [];
  const onKeyDown = (event: KeyboardEvent): void => {
    if (event.defaultPrevented || event.isComposing) return;
    for (const overlay of overlays.toReversed()) {
      if (event.key === "Tab" && staysInside(overlay.element, event.shiftKey)) return;
      const isHeard = overlay.onKeyDown?.(event) ?? false;
      if (isHeard) event.stopPropagation();
      // The browser would ask the next one to close, too.
      if ((isHeard || overlay.isModal) && event.key === "Escape") event.preventDefault();
      if (isHeard || overlay.isModal) return;
    }
  };
  const onPointerDown = (event: PointerEvent): void => {
    const target = event.target as Node;
    for (const overlay of overlays.toReversed()) {
      if (overlay.element.contains(target)) return;
      overlay.onPressOutside?.(event);
      if (overlay.isModal) return;
    }
  };
  // On the root element, the controls have had the key, and the document's own shortcuts have not.
  const root = ownerDocument.documentElement;
  root.addEventListener("keydown", onKeyDown);
  root.addEventListener("pointerdown", onPointerDown, true);
  const stopListening = () => {
    root.removeEventListener("keydown", onKeyDown);
    root.removeEventListener("pointerdown", onPointerDown, true);
  };
  const stack = { overlays, stopListening };
  stacks.set(ownerDocument, stack);
  return stack;
}
