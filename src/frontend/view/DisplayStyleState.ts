import type { ElementProps } from "#common/element/ElementProps.ts";
import { FeatureAppearance, type FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
import { MonochromeMode } from "#common/render/MonochromeMode.ts";
import { type ViewFlagProps, ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { SubCategoryAppearanceProps } from "#common/symbology/SubCategoryAppearance.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { ElementState } from "#frontend/connection/EntityState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderPlan } from "#frontend/render/RenderPlan.ts";
import type { ModelTreeView } from "#frontend/tiles/model/ModelTreeView.ts";

/** What `jsonProperties.styles` of a display style holds. */
interface StylesJson {
  viewflags?: ViewFlagProps;
  backgroundColor?: number;
  monochromeColor?: number;
  monochromeMode?: MonochromeMode;
  subCategoryOvr?: readonly (SubCategoryAppearanceProps & { readonly subCategory: Id64String })[];
  modelOvr?: readonly (FeatureAppearanceProps & { readonly modelId: Id64String })[];
  /** A compressed set, or in older styles a list. */
  excludedElements?: string | readonly Id64String[];
}

/** How a view draws what it shows. Every change goes into the style's record at once, and is drawn with the next frame. */
export abstract class DisplayStyleState extends ElementState {
  static override readonly className: string = "DisplayStyle";

  /** Raised after each change. */
  readonly onChanged = new QoEvent();
  protected readonly styles: StylesJson;
  private flags: ViewFlags;
  private readonly subCategoryOverrides = new Map<Id64String, SubCategoryOverride>();
  private readonly modelOverrides = new Map<Id64String, FeatureAppearance>();

  constructor(props: ElementProps, varnix: VarnixConnection) {
    super(props, varnix);
    const { styles } = this.jsonProperties;
    this.styles = typeof styles === "object" && styles !== null ? styles : {};
    this.jsonProperties.styles = this.styles;
    this.flags = ViewFlags.fromJSON(this.styles.viewflags);
    for (const { subCategory, ...json } of this.styles.subCategoryOvr ?? [])
      this.subCategoryOverrides.set(subCategory, SubCategoryOverride.fromJSON(json));
    for (const { modelId, ...json } of this.styles.modelOvr ?? [])
      this.modelOverrides.set(modelId, FeatureAppearance.fromJSON(json));
  }

  abstract clone(varnix?: VarnixConnection): DisplayStyleState;

  /** Loads what the style refers to. */
  async load(): Promise<void> {}

  /** Whether both draw the same way. */
  equalState(other: DisplayStyleState): boolean {
    return JSON.stringify(this.styles) === JSON.stringify(other.styles);
  }

  get viewFlags(): ViewFlags {
    return this.flags;
  }

  set viewFlags(flags: ViewFlags) {
    if (flags.equals(this.flags)) return;
    this.flags = flags;
    this.change({ viewflags: flags.toJSON() });
  }

  get backgroundColor(): ColorDef {
    return ColorDef.fromJSON(this.styles.backgroundColor);
  }

  set backgroundColor(color: ColorDef) {
    this.change({ backgroundColor: color.toJSON() });
  }

  /** The colour of all surfaces in monochrome views. */
  get monochromeColor(): ColorDef {
    return this.styles.monochromeColor === undefined ? ColorDef.white : ColorDef.fromJSON(this.styles.monochromeColor);
  }

  set monochromeColor(color: ColorDef) {
    this.change({ monochromeColor: color.toJSON() });
  }

  get monochromeMode(): MonochromeMode {
    return this.styles.monochromeMode ?? MonochromeMode.Scaled;
  }

  set monochromeMode(monochromeMode: MonochromeMode) {
    this.change({ monochromeMode });
  }

  /** Whether the earth is shown as a globe rather than as a plane. */
  get isGlobeMode3D(): boolean {
    return true;
  }

  get settings(): ModelTreeView["displayStyle"]["settings"] {
    return {};
  }

  /** What only some kinds of styles say of how a view is drawn. */
  get renderSettings(): Partial<RenderPlan> {
    return {};
  }

  // Sub-categories, models and elements

  getSubCategoryOverride(subCategoryId: Id64String): SubCategoryOverride | undefined {
    return this.subCategoryOverrides.get(subCategoryId);
  }

  /** Changes what a sub-category looks like; an override that changes nothing restores it. */
  overrideSubCategory(subCategoryId: Id64String, override: SubCategoryOverride): void {
    if (!Id64.isValid(subCategoryId)) return;
    if (override.anyOverridden) this.subCategoryOverrides.set(subCategoryId, override);
    else if (!this.subCategoryOverrides.delete(subCategoryId)) return;
    const overrides = Array.from(this.subCategoryOverrides, ([subCategory, each]) => ({
      ...each.toJSON(),
      subCategory,
    }));
    this.change({ subCategoryOvr: overrides });
  }

  dropSubCategoryOverride(subCategoryId: Id64String): void {
    this.overrideSubCategory(subCategoryId, SubCategoryOverride.defaults);
  }

  isSubCategoryVisible(subCategoryId: Id64String): boolean {
    const appearance = this.varnix.subcategories.getSubCategoryAppearance(subCategoryId);
    return appearance !== undefined && !(this.getSubCategoryOverride(subCategoryId)?.invisible ?? appearance.invisible);
  }

  /** Returns whether that changed anything. A sub-category that isn't loaded stays as it is. */
  setSubCategoryVisible(subCategoryId: Id64String, visible: boolean): boolean {
    const appearance = this.varnix.subcategories.getSubCategoryAppearance(subCategoryId);
    if (!appearance || this.isSubCategoryVisible(subCategoryId) === visible) return false;
    const json = this.getSubCategoryOverride(subCategoryId)?.toJSON();
    this.overrideSubCategory(subCategoryId, SubCategoryOverride.fromJSON({ ...json, invisible: !visible }));
    return true;
  }

  /** Shows all sub-categories of categories, as far as they are loaded. Returns whether that changed anything. */
  enableAllLoadedSubCategories(categoryIds: Id64Arg): boolean {
    let anyChanged = false;
    for (const categoryId of Id64.iterable(categoryIds))
      for (const id of this.varnix.subcategories.getSubCategories(categoryId) ?? [])
        if (this.setSubCategoryVisible(id, true)) anyChanged = true;
    return anyChanged;
  }

  get modelAppearanceOverrides(): ReadonlyMap<Id64String, FeatureAppearance> {
    return this.modelOverrides;
  }

  overrideModelAppearance(modelId: Id64String, appearance: FeatureAppearance): void {
    this.modelOverrides.set(modelId, appearance);
    this.writeModelOverrides();
  }

  dropModelAppearanceOverride(modelId: Id64String): void {
    if (this.modelOverrides.delete(modelId)) this.writeModelOverrides();
  }

  private writeModelOverrides(): void {
    const overrides = Array.from(this.modelOverrides, ([modelId, appearance]) => ({ ...appearance.toJSON(), modelId }));
    this.change({ modelOvr: overrides });
  }

  /** Elements that the style never draws. */
  get excludedElements(): ReadonlySet<Id64String> {
    const { excludedElements = [] } = this.styles;
    return new Set(
      typeof excludedElements === "string" ? CompressedId64Set.iterable(excludedElements) : excludedElements,
    );
  }

  set excludedElements(ids: ReadonlySet<Id64String>) {
    this.change({ excludedElements: ids.size > 0 ? CompressedId64Set.sortAndCompress(ids) : undefined });
  }

  protected change(styles: Partial<StylesJson>): void {
    Object.assign(this.styles, styles);
    this.onChanged.raiseEvent();
  }
}

export class DisplayStyle2dState extends DisplayStyleState {
  static override readonly className = "DisplayStyle2d";

  override clone(varnix: VarnixConnection = this.varnix): DisplayStyle2dState {
    return new DisplayStyle2dState(this.toJSON(), varnix);
  }

  override get isGlobeMode3D(): boolean {
    return false;
  }
}

export class DisplayStyle3dState extends DisplayStyleState {
  static override readonly className = "DisplayStyle3d";

  override clone(varnix: VarnixConnection = this.varnix): DisplayStyle3dState {
    return new DisplayStyle3dState(this.toJSON(), varnix);
  }
}
