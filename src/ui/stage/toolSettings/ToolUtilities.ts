import type { ReactNode } from "react";
import type { ToolType } from "#frontend/tools/input/Tool.ts";

const icons = new WeakMap<ToolType, ReactNode>();

/** Icons of tools that are elements, such as those that follow the view. */
export const ToolUtilities = {
  isWithIcon(toolClass: ToolType): boolean {
    return icons.has(toolClass);
  },

  defineIcon(toolClass: ToolType, icon: ReactNode): void {
    icons.set(toolClass, icon);
  },

  getIcon(toolClass: ToolType): ReactNode {
    return icons.get(toolClass);
  },
};
