import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { FeatureOverrideType } from "#common/render/FeatureOverrideType.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64Arg, type Id64Set, type Id64String } from "#core/ids/Id64.ts";
import type { Viewport } from "./Viewport.ts";
import type { FeatureOverrideProvider } from "./ViewportFeatures.ts";

/**
 * One number for a colour and what it changes. From 0 on it is the colour's, where the highest transparency means "colour
 * only"; below 0 it is the transparency alone, from 0 to 1.
 */
export type OverrideKey = number;

/** Minus zero would read back as black. */
const opaqueOnlyKey: OverrideKey = -2;
const invisible = 255;

/**
 * Makes elements stand out in one viewport: shows only them, fades the others, hides some, or recolours groups.
 * `getOrCreate` gives the one of a viewport.
 */
export class EmphasizeElements implements FeatureOverrideProvider {
  private _defaultAppearance: FeatureAppearance | undefined;
  private _wantEmphasis = false;
  /** What is emphasized among the elements that alone are shown. */
  private emphasizedIsolated: Id64Set | undefined;
  private overridden: Map<OverrideKey, Id64Set> | undefined;

  static get(viewport: Viewport): EmphasizeElements | undefined {
    return viewport.findFeatureOverrideProviderOfType(EmphasizeElements);
  }

  static getOrCreate(viewport: Viewport): EmphasizeElements {
    const existing = EmphasizeElements.get(viewport);
    if (existing) return existing;
    const provider = new EmphasizeElements();
    viewport.addFeatureOverrideProvider(provider);
    return provider;
  }

  /** Ends all that was hidden, isolated, emphasized or recoloured in a viewport. */
  static clear(viewport: Viewport): void {
    const provider = EmphasizeElements.get(viewport);
    if (!provider) return;
    viewport.clearNeverDrawn();
    viewport.clearAlwaysDrawn();
    viewport.dropFeatureOverrideProvider(provider);
  }

  /** How elements fade while others are emphasized: to a transparent grey that can't be picked. */
  static createDefaultAppearance(): FeatureAppearance {
    return FeatureAppearance.fromJSON({ rgb: { r: 200, g: 200, b: 200 }, transparency: 0.8, nonLocatable: true });
  }

  addFeatureOverrides(overrides: FeatureOverrides, viewport: Viewport): void {
    const emphasized = this.getEmphasizedElements(viewport);
    if (this._defaultAppearance && emphasized) {
      overrides.setDefaultOverrides(this._defaultAppearance);
      const appearance = FeatureAppearance.fromJSON({ emphasized: this._wantEmphasis ? true : undefined });
      overrides.overrideElements(emphasized, appearance);
    }
    for (const [key, ids] of this.overridden ?? []) {
      overrides.overrideElements(ids, this.createAppearanceFromKey(key), "extend");
    }
  }

  /** Whether emphasized elements get an outline. */
  get wantEmphasis(): boolean {
    return this._wantEmphasis;
  }

  set wantEmphasis(want: boolean) {
    this._wantEmphasis = want;
  }

  /** What the elements look like that are not emphasized. */
  get defaultAppearance(): FeatureAppearance | undefined {
    return this._defaultAppearance;
  }

  isActive(viewport: Viewport): boolean {
    const hasElements = Boolean(viewport.neverDrawn?.size || viewport.alwaysDrawn?.size || this.overridden?.size);
    return hasElements || this._defaultAppearance !== undefined;
  }

  // Hiding

  getNeverDrawnElements(viewport: Viewport): ReadonlySet<Id64String> | undefined {
    return viewport.neverDrawn?.size ? viewport.neverDrawn : undefined;
  }

  /** Hides elements, in addition to those that are hidden unless `replace` is set. Returns whether that changed anything. */
  hideElements(ids: Id64Arg, viewport: Viewport, replace = false): boolean {
    const hidden = updateIdSet(ids, replace, viewport.neverDrawn);
    if (!hidden) return false;
    viewport.setNeverDrawn(hidden);
    return true;
  }

  hideSelectedElements(viewport: Viewport, replace = false, clearSelection = true): boolean {
    return this.withSelection(viewport, clearSelection, (ids) => this.hideElements(ids, viewport, replace));
  }

  clearHiddenElements(viewport: Viewport): boolean {
    if (!viewport.neverDrawn?.size) return false;
    viewport.clearNeverDrawn();
    return true;
  }

  // Isolating

  /** The elements that alone are shown; `undefined` when all are. */
  getIsolatedElements(viewport: Viewport): ReadonlySet<Id64String> | undefined {
    return viewport.isAlwaysDrawnExclusive ? viewport.alwaysDrawn : undefined;
  }

  /** Shows only these elements. Returns whether that changed anything. */
  isolateElements(ids: Id64Arg, viewport: Viewport, replace = true): boolean {
    if (!this.setAlwaysDrawnElements(ids, viewport, true, replace)) return false;
    this.emphasizedIsolated = undefined;
    this._defaultAppearance = undefined;
    return true;
  }

  isolateSelectedElements(viewport: Viewport, replace = true, clearSelection = true): boolean {
    return this.withSelection(viewport, clearSelection, (ids) => this.isolateElements(ids, viewport, replace));
  }

  clearIsolatedElements(viewport: Viewport): boolean {
    if (!this.getIsolatedElements(viewport)) return false;
    this.emphasizedIsolated = undefined;
    this._defaultAppearance = undefined;
    viewport.clearAlwaysDrawn();
    return true;
  }

  /** Draws elements whatever their category; with `exclusive`, only them. Returns whether that changed anything. */
  setAlwaysDrawnElements(ids: Id64Arg, viewport: Viewport, exclusive = true, replace = true): boolean {
    const existing = viewport.isAlwaysDrawnExclusive === exclusive ? viewport.alwaysDrawn : undefined;
    const elements = updateIdSet(ids, replace, existing);
    if (!elements) return false;
    viewport.setAlwaysDrawn(elements, exclusive);
    return true;
  }

  // Emphasizing

  /** The elements that are drawn as always, while the others fade; `undefined` when none are emphasized. */
  getEmphasizedElements(viewport: Viewport): ReadonlySet<Id64String> | undefined {
    if (viewport.isAlwaysDrawnExclusive) return this.emphasizedIsolated;
    return this._defaultAppearance ? viewport.alwaysDrawn : undefined;
  }

  getEmphasizedIsolatedElements(): ReadonlySet<Id64String> | undefined {
    return this.emphasizedIsolated;
  }

  /** Fades all other elements. While some elements alone are shown, only among them. Returns whether anything changed. */
  emphasizeElements(
    ids: Id64Arg,
    viewport: Viewport,
    defaultAppearance: FeatureAppearance = EmphasizeElements.createDefaultAppearance(),
    replace = true,
  ): boolean {
    if (Id64.sizeOf(ids) === 0) return false;
    let hasChanged = !this._defaultAppearance?.equals(defaultAppearance);
    if (viewport.isAlwaysDrawnExclusive) {
      const emphasized = updateIdSet(ids, replace, this.emphasizedIsolated);
      this.emphasizedIsolated = emphasized ?? this.emphasizedIsolated;
      hasChanged ||= emphasized !== undefined;
    } else {
      this.emphasizedIsolated = undefined;
      if (this.setAlwaysDrawnElements(ids, viewport, false, replace)) hasChanged = true;
    }
    if (!hasChanged) return false;
    this._defaultAppearance = defaultAppearance;
    viewport.setFeatureOverrideProviderChanged();
    return true;
  }

  emphasizeSelectedElements(
    viewport: Viewport,
    defaultAppearance?: FeatureAppearance,
    replace = true,
    clearSelection = true,
  ): boolean {
    const emphasize = (ids: Id64Arg) => this.emphasizeElements(ids, viewport, defaultAppearance, replace);
    return this.withSelection(viewport, clearSelection, emphasize);
  }

  clearEmphasizedElements(viewport: Viewport): boolean {
    if (!this._defaultAppearance || viewport.isAlwaysDrawnExclusive) return false;
    this._defaultAppearance = undefined;
    viewport.clearAlwaysDrawn();
    viewport.setFeatureOverrideProviderChanged();
    return true;
  }

  /** Ends the emphasis among isolated elements. With `setToAlwaysDrawn`, all elements are shown, and it holds there. */
  clearEmphasizedIsolatedElements(viewport: Viewport, setToAlwaysDrawn: boolean): boolean {
    const emphasized = this.emphasizedIsolated;
    if (!emphasized) return false;
    this.emphasizedIsolated = undefined;
    if (setToAlwaysDrawn && this.setAlwaysDrawnElements(emphasized, viewport, false)) return true;
    this._defaultAppearance = undefined;
    viewport.setFeatureOverrideProviderChanged();
    return true;
  }

  // Recolouring

  getOverriddenElements(): ReadonlyMap<OverrideKey, ReadonlySet<Id64String>> | undefined {
    return this.overridden;
  }

  getOverriddenElementsByKey(key: OverrideKey): ReadonlySet<Id64String> | undefined {
    return this.overridden?.get(key);
  }

  /** Gives elements a colour, a transparency, or both. Returns whether that changed anything. */
  overrideElements(
    ids: Id64Arg,
    viewport: Viewport,
    color: ColorDef,
    override: FeatureOverrideType = FeatureOverrideType.ColorOnly,
    replace = false,
  ): boolean {
    const key = this.createOverrideKey(color, override);
    if (key === undefined) return false;
    const elements = updateIdSet(ids, replace, this.overridden?.get(key));
    if (!elements) return false;
    const overridden = this.overridden ?? new Map<OverrideKey, Id64Set>();
    // The newest colour of an element counts.
    for (const [otherKey, others] of overridden) {
      if (otherKey === key) continue;
      const kept = CompactIdSet.subtract(others, elements);
      if (kept.size > 0) overridden.set(otherKey, kept);
      else overridden.delete(otherKey);
    }
    overridden.set(key, elements);
    this.overridden = overridden;
    viewport.setFeatureOverrideProviderChanged();
    return true;
  }

  overrideSelectedElements(
    viewport: Viewport,
    color: ColorDef,
    override: FeatureOverrideType = FeatureOverrideType.ColorOnly,
    replace = false,
    clearSelection = true,
  ): boolean {
    const recolor = (ids: Id64Arg) => this.overrideElements(ids, viewport, color, override, replace);
    return this.withSelection(viewport, clearSelection, recolor);
  }

  /** Ends the overrides of a key or of elements; all without an argument. Returns whether that changed anything. */
  clearOverriddenElements(viewport: Viewport, keyOrIds?: OverrideKey | Id64Arg): boolean {
    const { overridden } = this;
    if (!overridden) return false;
    let hasChanged = keyOrIds === undefined;
    if (typeof keyOrIds === "number") hasChanged = overridden.delete(keyOrIds);
    else if (keyOrIds !== undefined)
      for (const [key, ids] of overridden) {
        const kept = CompactIdSet.subtract(ids, Id64.toIdSet(keyOrIds));
        if (kept.size < ids.size) hasChanged = true;
        if (kept.size > 0) overridden.set(key, kept);
        else overridden.delete(key);
      }
    if (!hasChanged) return false;
    if (keyOrIds === undefined || overridden.size === 0) this.overridden = undefined;
    viewport.setFeatureOverrideProviderChanged();
    return true;
  }

  /** `undefined` for what can't be seen: elements are hidden in another way. */
  createOverrideKey(color: ColorDef, override: FeatureOverrideType): OverrideKey | undefined {
    const { r, g, b, t } = color.colors;
    switch (override) {
      case FeatureOverrideType.ColorAndAlpha:
        return t === invisible ? undefined : color.tbgr;
      case FeatureOverrideType.ColorOnly:
        return ColorDef.from(r, g, b, invisible).tbgr;
      default:
        return t === 0 ? opaqueOnlyKey : -t / 255;
    }
  }

  getOverrideFromKey(key: OverrideKey): { readonly overrideType: FeatureOverrideType; readonly color: ColorDef } {
    if (key < 0) {
      const transparency = key === opaqueOnlyKey ? 0 : Math.round(-255 * key);
      return { overrideType: FeatureOverrideType.AlphaOnly, color: ColorDef.from(0, 0, 0, transparency) };
    }
    const { r, g, b, t } = ColorDef.fromTbgr(key).colors;
    return t === invisible
      ? { overrideType: FeatureOverrideType.ColorOnly, color: ColorDef.from(r, g, b) }
      : { overrideType: FeatureOverrideType.ColorAndAlpha, color: ColorDef.fromTbgr(key) };
  }

  createAppearanceFromKey(key: OverrideKey): FeatureAppearance {
    const { overrideType, color } = this.getOverrideFromKey(key);
    const { r, g, b, t } = color.colors;
    return FeatureAppearance.fromJSON({
      rgb: overrideType === FeatureOverrideType.AlphaOnly ? undefined : { r, g, b },
      transparency: overrideType === FeatureOverrideType.ColorOnly ? undefined : t / 255,
      emphasized: this._wantEmphasis ? true : undefined,
    });
  }

  private withSelection(viewport: Viewport, clearSelection: boolean, change: (ids: Id64Arg) => boolean): boolean {
    const { selectionSet } = viewport.varnix;
    if (!selectionSet.isActive || !change(selectionSet.elements)) return false;
    if (clearSelection) selectionSet.emptyAll();
    return true;
  }
}

/** Returns the ids, with the existing ones unless they are replaced. `undefined` when there is nothing new in that. */
export function updateIdSet(
  ids: Id64Arg,
  replace: boolean,
  existingIds: ReadonlySet<Id64String> | undefined,
): Id64Set | undefined {
  if (Id64.sizeOf(ids) === 0) return undefined;
  const existing = existingIds ?? new Set();
  const updated = CompactIdSet.join(replace ? [Id64.toIdSet(ids)] : [Id64.toIdSet(ids), existing]);
  const isSame = updated.size === existing.size && CompactIdSet.subtract(updated, existing).size === 0;
  return isSame ? undefined : updated;
}
