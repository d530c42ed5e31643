import type { ReactNode } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getWindow } from "#ui/kit/foundation/documents.ts";
import { Point } from "#ui/kit/foundation/Rectangle.ts";
import type { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import { autoFlip, getPopupRect, type PopupSize } from "./popupPlaces.ts";

interface Place {
  readonly x: number;
  readonly y: number;
}

export interface CursorPopupOptions {
  /** Shown above the content. */
  readonly title?: string;
  readonly shadow?: boolean;
  /** Called before `onClose` when the popup is closed with what people have entered. */
  readonly onApply?: () => void;
  readonly onClose?: () => void;
}

export interface CursorPopupInfo {
  readonly id: string;
  readonly content: ReactNode;
  /** Pixels between the pointer and the popup. */
  readonly offset: Point;
  /** The side that was asked for. */
  readonly relativePosition: RelativePosition;
  /** The side where there is room. */
  readonly renderRelativePosition: RelativePosition;
  /** On the same side, popups with higher priorities are nearer to the pointer. */
  readonly priority: number;
  readonly options?: CursorPopupOptions;
  /** The document of the window that shows it; the main one unless given. */
  readonly targetDocument?: Document;
  readonly popupSize?: PopupSize;
  /** There while the popup fades out. */
  readonly cancelFadeOut?: () => void;
}

/** In milliseconds. */
export const fadeOutTime = 500;

const category = getLoggerCategory("CursorPopupManager");
let popups: readonly CursorPopupInfo[] = [];
let pointer: Place = { x: 0, y: 0 };

/** The small boxes that follow the pointer. `CursorPopupRenderer` draws them. */
export const CursorPopupManager = {
  /** Raised when popups have come, gone, changed or moved. */
  onCursorPopupsChangedEvent: new QoUiEvent(),

  /** In the order in which they were opened. Each change makes another list. */
  get popups(): readonly CursorPopupInfo[] {
    return popups;
  },

  /** Where the pointer was last, in its window. */
  get pointer(): Place {
    return pointer;
  },

  /** Opens a popup beside the pointer. One that is open is changed, and stays if it was fading out. */
  open(
    id: string,
    content: ReactNode,
    pt: Place,
    offset: Place,
    relativePosition: RelativePosition,
    priority = 0,
    options?: CursorPopupOptions,
    targetDocument?: Document,
  ): void {
    const before = find(id);
    before?.cancelFadeOut?.();
    const popup = {
      id,
      content,
      offset: Point.create(offset),
      relativePosition,
      renderRelativePosition: relativePosition,
      priority,
      options,
      targetDocument,
      popupSize: before?.popupSize,
    };
    popups = before ? popups.map((other) => (other === before ? popup : other)) : [...popups, popup];
    CursorPopupManager.updatePosition(pt, targetDocument);
  },

  /** Changes an open popup, and moves all of them. */
  update(
    id: string,
    content: ReactNode,
    pt: Place,
    offset: Place,
    relativePosition: RelativePosition,
    priority = 0,
    targetDocument?: Document,
  ): void {
    if (find(id)) change(id, { content, offset: Point.create(offset), relativePosition, priority, targetDocument });
    else Logger.logError(category, `update: Could not find popup with id of '${id}'`);
    CursorPopupManager.updatePosition(pt, targetDocument);
  },

  /** Closes a popup, with `fadeOut` after a while. `apply` takes what people have entered in it. */
  close(id: string, apply: boolean, fadeOut = false): void {
    const popup = find(id);
    if (!popup) {
      Logger.logError(category, `close: Could not find popup with id of '${id}'`);
      return;
    }
    if (apply) popup.options?.onApply?.();
    popup.options?.onClose?.();
    if (!fadeOut) removePopup(id);
    if (!fadeOut || popup.cancelFadeOut) return;
    const timer = setTimeout(() => removePopup(id), fadeOutTime);
    change(id, { cancelFadeOut: () => clearTimeout(timer) });
    CursorPopupManager.onCursorPopupsChangedEvent.emit();
  },

  /** Moves the popups along with the pointer, each to a side where there is room. */
  updatePosition(pt: Place, targetDocument?: Document): void {
    pointer = pt;
    popups = popups.map((popup) => {
      // One that fades out stays in its window.
      if (popup.cancelFadeOut && popup.targetDocument !== targetDocument) return popup;
      return { ...popup, targetDocument, renderRelativePosition: findSide(popup, targetDocument) };
    });
    CursorPopupManager.onCursorPopupsChangedEvent.emit();
  },

  /** Called by the renderer once it has drawn a popup. */
  setPopupSize(id: string, popupSize: PopupSize): void {
    change(id, { popupSize });
    CursorPopupManager.updatePosition(pointer, find(id)?.targetDocument);
  },

  /** Closes all at once, without a word to their owners. */
  clearPopups(): void {
    for (const { cancelFadeOut } of popups) cancelFadeOut?.();
    popups = [];
    CursorPopupManager.onCursorPopupsChangedEvent.emit();
  },
};

function find(id: string): CursorPopupInfo | undefined {
  return popups.find((popup) => popup.id === id);
}

function change(id: string, properties: Partial<CursorPopupInfo>): void {
  popups = popups.map((popup) => (popup.id === id ? { ...popup, ...properties } : popup));
}

function removePopup(id: string): void {
  find(id)?.cancelFadeOut?.();
  popups = popups.filter((popup) => popup.id !== id);
  CursorPopupManager.onCursorPopupsChangedEvent.emit();
}

/** Returns the side that was asked for, or another one if the popup would leave the window there. */
function findSide(
  { offset, relativePosition, popupSize }: CursorPopupInfo,
  targetDocument: Document | undefined,
): RelativePosition {
  if (!popupSize) return relativePosition;
  const { innerWidth, innerHeight } = getWindow(targetDocument);
  let side = relativePosition;
  // Once for each axis.
  for (let step = 0; step < 2; step++)
    side = autoFlip(side, getPopupRect(pointer, offset, popupSize, side), innerWidth, innerHeight).outPos;
  return side;
}
