/** The picture beside an instruction. */
export const ToolAssistanceImage = {
  Keyboard: 0,
  AcceptPoint: 1,
  CursorClick: 2,
  LeftClick: 3,
  RightClick: 4,
  LeftClickDrag: 5,
  RightClickDrag: 6,
  MouseWheel: 7,
  MouseWheelClickDrag: 8,
  OneTouchTap: 9,
  OneTouchDoubleTap: 10,
  OneTouchDrag: 11,
  TwoTouchTap: 12,
  TwoTouchDrag: 13,
  TwoTouchPinch: 14,
} as const;
export type ToolAssistanceImage = (typeof ToolAssistanceImage)[keyof typeof ToolAssistanceImage];

export const ToolAssistanceInputMethod = { Both: 0, Mouse: 1, Touch: 2 } as const;
export type ToolAssistanceInputMethod = (typeof ToolAssistanceInputMethod)[keyof typeof ToolAssistanceInputMethod];

export interface ToolAssistanceInstruction {
  /** A picture of the kit, or the name of an icon. */
  readonly image: ToolAssistanceImage | string;
  readonly text: string;
  /** Whether people should notice that the instruction wasn't there before. */
  readonly isNew?: boolean;
  readonly inputMethod?: ToolAssistanceInputMethod;
  /** A key that is held meanwhile. */
  readonly modifierKey?: string;
}

export interface ToolAssistanceSection {
  readonly instructions: readonly ToolAssistanceInstruction[];
  readonly label?: string;
}

/** What the active tool expects, and what else can be done in it. */
export interface ToolAssistanceInstructions {
  readonly mainInstruction: ToolAssistanceInstruction;
  readonly sections?: readonly ToolAssistanceSection[];
}

export const ToolAssistance = {
  shiftKey: "Shift",
  ctrlKey: "Ctrl",
  altKey: "Alt",

  createInstruction: (
    image: ToolAssistanceInstruction["image"],
    text: string,
    isNew?: boolean,
    inputMethod?: ToolAssistanceInputMethod,
  ): ToolAssistanceInstruction => ({ image, text, isNew, inputMethod }),

  createModifierKeyInstruction: (
    modifierKey: string,
    image: ToolAssistanceInstruction["image"],
    text: string,
    isNew?: boolean,
    inputMethod?: ToolAssistanceInputMethod,
  ): ToolAssistanceInstruction => ({ image, text, isNew, inputMethod, modifierKey }),

  createSection: (instructions: readonly ToolAssistanceInstruction[], label?: string): ToolAssistanceSection => ({
    instructions,
    label,
  }),

  createInstructions: (
    mainInstruction: ToolAssistanceInstruction,
    sections?: readonly ToolAssistanceSection[],
  ): ToolAssistanceInstructions => ({ mainInstruction, sections }),
} as const;
