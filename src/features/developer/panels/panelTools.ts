/*
 * Exports a list of tool types that has no entries.
 */
import type { ToolType } from "#frontend/tools/input/Tool.ts";

export const panelTools: readonly ToolType[] = [];
