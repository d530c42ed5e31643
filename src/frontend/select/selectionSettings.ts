/*
 * Builds what a user interface needs to offer the selecting tool: descriptions of the button rows
 * for method and mode, and the instructions that tell people what to do next. Both rest on the
 * same two lists of names, whose positions are the numbers that the buttons carry and that the
 * instructions take back. Nothing is kept between calls, so the instructions have to be built
 * again when the mode, the method or the first point changes.
 */
import {
  type PropertyDescription,
  PropertyEditorParamTypes,
  StandardEditorNames,
  StandardTypeNames,
} from "#frontend/property/PropertyDescription.ts";
import {
  ToolAssistance,
  ToolAssistanceImage,
  ToolAssistanceInputMethod,
  type ToolAssistanceInstructions,
} from "#frontend/services/ToolAssistance.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";

/**
 * The position of a name is its value: mode 2 is Remove and method 1 is Line. Reordering these
 * lists changes what the numbers mean, and the icons and the `canRemove` entry below are matched
 * by position too.
 */
const modes = ["Replace", "Add", "Remove"] as const;
const methods = ["Pick", "Line", "Box"] as const;
const translate = (key: string) => coreToolTexts.translate(`tools.Select.${key}`);

export function describeMethods(): PropertyDescription {
  const icons = ["icon-select-single", "icon-select-line", "icon-select-box"];
  return describe("selectionMethod", "Method", methods, icons);
}

/** `canRemove` tells whether anything is selected that could be removed. */
export function describeModes(canRemove: () => boolean): PropertyDescription {
  const icons = ["icon-replace", "icon-select-plus", "icon-select-minus"];
  // The third place belongs to Remove, so that button alone gets a function to ask; Replace and
  // Add get none.
  return describe("selectionMode", "Mode", modes, icons, [undefined, undefined, canRemove]);
}

/** Describes a row of buttons, whose values count from 0. */
function describe(
  name: string,
  group: "Method" | "Mode",
  choices: readonly string[],
  icons: readonly string[],
  isEnabled: readonly ((() => boolean) | undefined)[] = [],
): PropertyDescription {
  // Icons and choices are paired by position alone, so both lists need the same length. Where
  // `isEnabled` is shorter, as for the methods, the function is undefined.
  const buttons = icons.map((iconSpec, i) => ({ iconSpec, isEnabledFunction: isEnabled[i] }));
  return {
    name,
    displayLabel: translate(`${group}.label`),
    typename: StandardTypeNames.Enum,
    editor: {
      name: StandardEditorNames.EnumButtonGroup,
      params: [{ type: PropertyEditorParamTypes.ButtonGroupData, buttons }],
    },
    enum: { choices: choices.map((choice, value) => ({ label: translate(`${group}.${choice}`), value })) },
  };
}

/**
 * Says what people can do in the selecting tool.
 * @param hasFirstPoint whether a line or a box has begun
 * @param turns whether the view can be turned
 * @param handlePrompt what people can do with the handles of what is selected, if it has any
 */
export function getSelectionAssistance(
  mode: number,
  method: number,
  hasFirstPoint: boolean,
  turns: boolean,
  iconSpec: string,
  handlePrompt?: string,
): ToolAssistanceInstructions {
  const isLine = methods[method] === "Line";
  const { createInstruction, createModifierKeyInstruction, createSection, ctrlKey, shiftKey } = ToolAssistance;
  const say = (name: string) => translate(`Prompts.${name}`);
  // The first case that fits wins: a begun line or box goes before the method, and the method
  // before the mode. With method 2 and mode 2 but no first point, the text is StartBox, not
  // Remove; `handlePrompt` is reached only for Pick with Replace.
  const getMain = () => {
    if (hasFirstPoint) return say(isLine ? "EndLine" : "OppositeCorner");
    if (methods[method] !== "Pick") return say(isLine ? "StartLine" : "StartBox");
    if (modes[mode] !== "Replace") return say(modes[mode]);
    return handlePrompt ?? say(turns ? "IdentifyElement" : "IdentifyInDrawing");
  };
  const { Mouse, Touch } = ToolAssistanceInputMethod;
  const image = ToolAssistanceImage;
  const selecting = createSection([
    createInstruction(image.LeftClickDrag, say("BoxDirections"), false, Mouse),
    createModifierKeyInstruction(shiftKey, image.LeftClickDrag, say("OtherBox"), false, Mouse),
    createInstruction(image.RightClickDrag, say("CrossingLine"), false, Mouse),
    ...(modes[mode] === "Replace"
      ? [createModifierKeyInstruction(ctrlKey, image.LeftClick, say("Toggle"), false, Mouse)]
      : []),
    createInstruction(image.RightClick, say("Menu"), false, Mouse),
    createInstruction(image.OneTouchTap, say("Tap"), false, Touch),
  ]);
  const navigating = createSection([
    ...(turns ? [createModifierKeyInstruction(shiftKey, image.MouseWheelClickDrag, say("Turn"), false, Mouse)] : []),
    createInstruction(image.MouseWheelClickDrag, say("Move"), false, Mouse),
    createInstruction(image.MouseWheel, say("Zoom"), false, Mouse),
    ...(turns && methods[method] === "Pick" ? [createInstruction(image.OneTouchDrag, say("Turn"), false, Touch)] : []),
    createInstruction(image.TwoTouchDrag, say("Move"), false, Touch),
    createInstruction(image.TwoTouchPinch, say("Zoom"), false, Touch),
  ]);
  return ToolAssistance.createInstructions(createInstruction(iconSpec, getMain()), [selecting, navigating]);
}
