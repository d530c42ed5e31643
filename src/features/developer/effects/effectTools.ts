import type { ToolType } from "#frontend/tools/input/Tool.ts";

export const effectTools: readonly ToolType[] = [];
