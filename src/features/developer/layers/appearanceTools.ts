/*
 * Changes how the models and reality models of the selected view look, through tools made from a
 * shared set of change records. A record pairs a parser for the typed value with a function that
 * turns the value into appearance properties. Two factories wrap such records into tool classes:
 * `parseAndRun` reads the value and the target, then `run` merges the properties into the
 * overrides already there and reports the result. Models are chosen by name and reality models by
 * their place in the list. The two clearing tools take the overrides away again.
 */
import { FeatureAppearance, type FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
import { linePixelsByCode } from "#common/symbology/LinePixels.ts";
import type { RgbColorProps } from "#common/symbology/RgbColor.ts";
import { parseBoolean, parseInteger, parseNumber } from "#features/developer/keyin/arguments.ts";
import { tell, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { GeometricModel3dState } from "#frontend/connection/ModelState.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Something that a key-in changes of how models look. Its value is read from the first arguments. */
interface AppearanceChange<Value> {
  /**
   * Also the key below "appearance." of the text that `report` shows, so a new name needs a text
   * there.
   */
  readonly name: "transparency" | "lineWeight" | "lineCode" | "locate" | "emphasized" | "ignoresMaterials" | "color";
  /**
   * How many arguments the value takes. The optional target comes right after them: at place 1 for
   * a transparency, at place 3 for a color.
   */
  readonly numArgs: number;
  /** `undefined` for what makes no sense. */
  parse(...args: string[]): Value | undefined;
  /** What is `undefined` in the result is as in the model again. Returns `undefined` for a value that there isn't. */
  toProps(value: Value): FeatureAppearanceProps | undefined;
}

/**
 * Codes 0 to 7, the same range that `parseLineCode` lets through.
 */
const lineCodes = linePixelsByCode.slice(0, 8);

const transparency = change("transparency", parseNumber, (value) => ({ transparency: value }));
const lineWeight = change("lineWeight", parseNumber, (weight) => ({ weight }));
/**
 * `run` can also be called with a number that was never parsed, so the code is checked again: 8
 * has no entry and gives `undefined`, which makes `run` return false.
 */
const lineCode = change("lineCode", parseLineCode, (code) =>
  code in lineCodes ? { linePixels: lineCodes[code] } : undefined,
);
/**
 * Works the other way round: "off" sets `nonLocatable`, and "on" removes that override.
 */
const locate = change("locate", parseBoolean, (isOn) => ({ nonLocatable: isOn ? undefined : true }));
/**
 * "off" gives `undefined` instead of false, so the override is dropped and the model's own state
 * counts again.
 */
const emphasized = change("emphasized", parseBoolean, (isOn) => ({ emphasized: isOn || undefined }));
const ignoresMaterials = change("ignoresMaterials", parseBoolean, (isOn) => ({ ignoresMaterial: isOn || undefined }));
const color = change("color", parseColor, (rgb) => ({ rgb }), 3);

/**
 * Infers `Value` from the parser and `toProps` together, so a record whose two halves disagree
 * doesn't compile.
 */
function change<Value>(
  name: AppearanceChange<Value>["name"],
  parse: AppearanceChange<Value>["parse"],
  toProps: AppearanceChange<Value>["toProps"],
  numArgs = 1,
): AppearanceChange<Value> {
  return { name, numArgs, parse, toProps };
}

function parseLineCode(text: string): number | undefined {
  // `Number` alone would read an empty text as 0; the pattern wants exactly one digit, so "", "8"
  // and "07" are refused.
  return /^[0-7]$/.test(text) ? Number(text) : undefined;
}

function parseColor(...args: string[]): RgbColorProps | undefined {
  // All three parts are needed, so "255 0" gives no color. A fourth argument, the target, is
  // dropped here.
  const [r, g, b] = args.map(parseNumber);
  return r === undefined || g === undefined || b === undefined ? undefined : { r, g, b };
}

function overrideAppearance(before: FeatureAppearance | undefined, change: FeatureAppearanceProps): FeatureAppearance {
  // The later spread wins even where its value is `undefined`. With `{ transparency: 0.5,
  // emphasized: true }` before and `{ emphasized: undefined }` as the change, the transparency
  // stays and the emphasis goes.
  return FeatureAppearance.fromJSON({ ...before?.toJSON(), ...change });
}

function report<Value>({ name }: AppearanceChange<Value>, target: string, value: Value): void {
  // A color `{ r: 255, g: 0, b: 0 }` is shown as "255, 0, 0". The fallback is there because
  // `typeof null` is "object" too.
  const shown = typeof value === "object" ? Object.values(value ?? {}).join(", ") : value;
  tell(translate(`appearance.${name}`, { target, value: shown }));
}

// Models

/** Calls `visit` for the models of a spatial view that have the name, for all without one. Returns whether there are any. */
function visitModels(
  viewport: Viewport | undefined,
  name: string | undefined,
  visit: (model: GeometricModel3dState, viewport: Viewport) => void,
): boolean {
  let isFound = false;
  if (viewport?.view.isSpatialView())
    viewport.view.forEachModel((model) => {
      // The search goes on after a match, so models that share a name are all visited.
      if (name !== undefined && model.name !== name) return;
      isFound = true;
      visit(model as GeometricModel3dState, viewport);
    });
  return isFound;
}

/** Changes how the models of a spatial view look that have the name, all without one. Returns whether there are any. */
export function changeModelAppearanceOverrides(
  viewport: Viewport | undefined,
  overrides: FeatureAppearanceProps,
  name?: string,
): boolean {
  return visitModels(viewport, name, ({ id }, { displayStyle }) => {
    // The present override is read first and merged, so that setting a color keeps a transparency
    // set earlier.
    const before = displayStyle.settings.getModelAppearanceOverride(id);
    displayStyle.overrideModelAppearance(id, overrideAppearance(before, overrides));
  });
}

/**
 * The id and the argument counts are static, so each tool needs a class of its own. In here
 * `change` is the record and hides the function of that name.
 */
function defineModelTool<Value>(id: string, change: AppearanceChange<Value>) {
  return class extends Tool {
    static override readonly toolId = id;
    static override readonly minArgs = change.numArgs;
    static override readonly maxArgs = change.numArgs + 1;

    /** Resolves to whether there is such a model. */
    override async run(value: Value, name?: string): Promise<boolean> {
      const overrides = change.toProps(value);
      // The condition itself makes the change. Without a view, a fitting model or a valid value,
      // the tool returns false and reports nothing.
      if (!overrides || !changeModelAppearanceOverrides(AppServices.viewManager.selectedView, overrides, name))
        return false;
      const target = name === undefined ? translate("targets.allModels") : translate("targets.model", { name });
      report(change, target, value);
      return true;
    }

    override async parseAndRun(...args: string[]): Promise<boolean> {
      const value = change.parse(...args);
      // Compared with `undefined` because 0 and false are proper values. From "0.5 Roof" the value
      // is 0.5 and the name "Roof".
      return value !== undefined && this.run(value, args[change.numArgs]);
    }
  };
}

export const SetModelTransparencyTool = defineModelTool("SetModelTransparencyTool", transparency);
export const SetModelLineWeightTool = defineModelTool("SetModelLineWeightTool", lineWeight);
export const SetModelLineCodeTool = defineModelTool("SetModelLineCodeTool", lineCode);
export const SetModelLocateTool = defineModelTool("SetModelLocateTool", locate);
export const SetModelEmphasizedTool = defineModelTool("SetModelEmphasizedTool", emphasized);
export const SetModelIgnoresMaterialsTool = defineModelTool("SetModelIgnoresMaterialsTool", ignoresMaterials);
export const SetModelColorTool = defineModelTool("SetModelColorTool", color);

export class ClearModelAppearanceOverrides extends Tool {
  static override readonly toolId = "ClearModelAppearanceOverrides";
  static override readonly maxArgs = 1;

  override async run(name?: string): Promise<boolean> {
    // Without a name this clears every model of a spatial view. The result of the visit is
    // ignored, so a name that fits nothing still counts as done.
    visitModels(AppServices.viewManager.selectedView, name, ({ id }, viewport) =>
      viewport.dropModelAppearanceOverride(id),
    );
    return true;
  }
}

// Reality models

/** Changes how the reality model at an index looks; a negative one means all. Returns whether there are any. */
export function changeRealityModelAppearanceOverrides(
  viewport: Viewport,
  overrides: FeatureAppearanceProps,
  index: number,
): boolean {
  const { models } = viewport.displayStyle.settings.contextRealityModels;
  // With three models, index 1 changes the second, -1 changes all, and 3 leaves the list empty, so
  // the result is false.
  const changed = index < 0 ? models : models.filter((_, place) => place === index);
  for (const model of changed) model.appearanceOverrides = overrideAppearance(model.appearanceOverrides, overrides);
  return changed.length > 0;
}

function defineRealityModelTool<Value>(id: string, change: AppearanceChange<Value>) {
  return class extends Tool {
    static override readonly toolId = id;
    static override readonly minArgs = change.numArgs;
    static override readonly maxArgs = change.numArgs + 1;

    override async run(value: Value, index = -1): Promise<boolean> {
      const { selectedView } = AppServices.viewManager;
      const overrides = change.toProps(value);
      if (!selectedView || !overrides) return false;
      // Unlike in the model tools, an index without a model still returns true, only without a
      // message; false means no selected view or no valid value.
      if (!changeRealityModelAppearanceOverrides(selectedView, overrides, index)) return true;
      const target = translate(index < 0 ? "targets.allRealityModels" : "targets.realityModel", { index });
      report(change, target, value);
      return true;
    }

    override async parseAndRun(...args: string[]): Promise<boolean> {
      const value = change.parse(...args);
      // A missing index means all. One that begins with no number gives `undefined` and stops the
      // tool, so a typing error such as "x" doesn't change all of them.
      const index = parseInteger(args[change.numArgs] ?? "-1");
      return value !== undefined && index !== undefined && this.run(value, index);
    }
  };
}

export const SetRealityModelTransparencyTool = defineRealityModelTool("SetRealityModelTransparencyTool", transparency);
export const SetRealityModelLocateTool = defineRealityModelTool("SetRealityModelLocateTool", locate);
export const SetRealityModelEmphasizedTool = defineRealityModelTool("SetRealityModelEmphasizedTool", emphasized);
export const SetRealityModelColorTool = defineRealityModelTool("SetRealityModelColorTool", color);

export class ClearRealityModelAppearanceOverrides extends Tool {
  static override readonly toolId = "ClearRealityModelAppearanceOverrides";
  static override readonly maxArgs = 1;

  override async run(index = -1): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    const { models } = selectedView.displayStyle.settings.contextRealityModels;
    const cleared = index < 0 ? models : models.filter((_, place) => place === index);
    for (const model of cleared) model.appearanceOverrides = undefined;
    // Clearing all succeeds even when there are no reality models, but a single index must exist.
    return index < 0 || cleared.length > 0;
  }

  override async parseAndRun(argument = "-1"): Promise<boolean> {
    const index = parseInteger(argument);
    return index !== undefined && this.run(index);
  }
}
