import {
  ToolAssistanceInputMethod,
  type ToolAssistanceInstruction,
  type ToolAssistanceSection,
} from "#frontend/services/ToolAssistance.ts";

/** Which instructions people want to see. */
export interface InstructionFilter {
  readonly showMouseInstructions: boolean;
  readonly showTouchInstructions: boolean;
  /** Whether people choose between mouse and fingers by tabs. */
  readonly showTabs: boolean;
  /** 0 for the mouse, 1 for fingers. */
  readonly selectedTab: number;
}

/** Returns the instructions of a section that people want to see. Those for mouse and fingers alike always belong to them. */
export function getDisplayableInstructions(
  { instructions }: ToolAssistanceSection,
  { showMouseInstructions, showTouchInstructions, showTabs, selectedTab }: InstructionFilter,
): readonly ToolAssistanceInstruction[] {
  const isMouseShown = showMouseInstructions && (!showTabs || selectedTab === 0);
  const isTouchShown = showTouchInstructions && (!showTabs || selectedTab === 1);
  return instructions.filter(({ inputMethod }) => {
    if (inputMethod === ToolAssistanceInputMethod.Mouse) return isMouseShown;
    return inputMethod !== ToolAssistanceInputMethod.Touch || isTouchShown;
  });
}
