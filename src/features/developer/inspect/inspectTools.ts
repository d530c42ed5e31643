import type { ToolType } from "#frontend/tools/input/Tool.ts";

export const inspectTools: readonly ToolType[] = [];
