import { Tool, type ToolType } from "#frontend/tools/input/Tool.ts";

/** Returns the tools among what modules export. Classes that others are made from have no id. */
export function findTools(...modules: readonly object[]): ToolType[] {
  const exported = modules.flatMap((module): unknown[] => Object.values(module));
  return exported.filter((value): value is ToolType => isToolClass(value) && value.toolId !== "");
}

function isToolClass(value: unknown): value is ToolType {
  return typeof value === "function" && value.prototype instanceof Tool;
}
