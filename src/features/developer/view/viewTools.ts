/*
 * Gathers tool types in one read-only list for other code.
 */
import type { ToolType } from "#frontend/tools/input/Tool.ts";
import { ToggleWiremeshTool } from "./displayStyleTools.ts";

export const viewTools: readonly ToolType[] = [ToggleWiremeshTool];
