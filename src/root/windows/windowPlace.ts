import { join } from "node:path";
import { LogCategory } from "#common/host/LogCategory.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { JSONFileHandler } from "#root/files/JSONFileHandler.ts";
import { knownPaths } from "#root/files/knownPaths.ts";
import type { Bounds, ShellWindow } from "#shell/ShellWindow.ts";

/** Where a profile's window was when it was closed. */
export interface WindowPlace {
  /** The bounds of the window when it isn't maximized. */
  readonly bounds?: Bounds;
  readonly isMaximized: boolean;
}

/** Smaller ones are of no use, in pixels. */
const minSize = 300;
/** About what the desktop adds to the height of a window, in pixels. */
const titleBarHeight = 40;

/** `undefined` for a window that was never closed. */
export async function readWindowPlace(profileName: string): Promise<WindowPlace | undefined> {
  try {
    const place = await getFile(profileName).read();
    if (!isRecord(place)) return undefined;
    return { bounds: isBounds(place.bounds) ? place.bounds : undefined, isMaximized: place.isMaximized === true };
  } catch {
    return undefined;
  }
}

/** Never fails: a window that can't be remembered has to close all the same. */
export async function saveWindowPlace(profileName: string, window: ShellWindow): Promise<void> {
  try {
    const state = await window.getState();
    const isMaximized = state === "maximized" || state === "fullscreen";
    const bounds = state === "normal" ? await window.getBounds() : (await readWindowPlace(profileName))?.bounds;
    await getFile(profileName).write({ bounds, isMaximized });
  } catch (error) {
    Logger.logWarning(LogCategory.Root, "The place of the window can't be kept", { error: String(error) });
  }
}

/** Maximizes a new window that would reach over the edge of a small screen. */
export async function fitScreen(window: ShellWindow): Promise<void> {
  const [, , width, height] = await getScreen(window);
  const bounds = await window.getBounds();
  if (bounds.width > width || bounds.height + titleBarHeight > height) await window.setState("maximized");
}

/** Brings a window back that would open off screen, as after its monitor was unplugged. */
export async function keepOnScreen(window: ShellWindow): Promise<void> {
  const [left, top, width, height] = await getScreen(window);
  const bounds = await window.getBounds();
  const isSeen =
    bounds.left < left + width - minSize / 3 &&
    bounds.left + bounds.width > left + minSize / 3 &&
    bounds.top < top + height - minSize / 3 &&
    bounds.top >= top - minSize / 3;
  if (!isSeen) await window.setBounds({ left, top });
}

/** The part of the monitor that windows may cover: left, top, width and height. */
async function getScreen(window: ShellWindow): Promise<number[]> {
  const screen = await window.evaluate("[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]");
  return screen as number[];
}

function getFile(profileName: string): JSONFileHandler {
  return new JSONFileHandler(join(knownPaths.lumaroProfilesDir, profileName, "window.json"));
}

function isBounds(value: unknown): value is Bounds {
  if (!isRecord(value)) return false;
  const { left, top, width, height } = value;
  return [left, top, width, height].every(Number.isFinite) && Number(width) >= minSize && Number(height) >= minSize;
}
