import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64Arg, type Id64String, type Uint32Pair } from "#core/ids/Id64.ts";
import { Uint32Map } from "#core/ids/Uint32Map.ts";
import { Uint32Set } from "#core/ids/Uint32Set.ts";
import { BatchType } from "./BatchType.ts";
import type { Feature } from "./Feature.ts";
import { FeatureAppearance } from "./FeatureAppearance.ts";
import { type AppearanceSource, toFeatureArguments } from "./FeatureAppearanceProvider.ts";
import { PackedFeature, type PackedFeatureTable } from "./PackedFeatureTable.ts";
import type { ViewFlags } from "./ViewFlags.ts";

/** What becomes of the appearance that an element, model or sub-category has already, when it gets another. */
export type OverrideConflict =
  /** The old one goes. */
  | "replace"
  /** The old one stays, and the new one goes. */
  | "skip"
  /** The old one stays, and the new one changes only what the old one doesn't. */
  | "extend"
  /** The new one counts, and the old one changes only what the new one doesn't. The default. */
  | "subsume";

/** Whose appearance changes, and how. The first id that is given counts. */
export interface OverrideFeatureAppearanceArgs {
  readonly elementId?: Id64String;
  readonly modelId?: Id64String;
  readonly subCategoryId?: Id64String;
  readonly appearance: FeatureAppearance;
  readonly onConflict?: OverrideConflict;
}

/** An element that the appearance of its animation is asked for. */
export interface AnimatedElement {
  readonly elementId: Uint32Pair;
  readonly animationNodeId: number;
}

/**
 * How one view draws features, beyond what their geometry says: which are drawn at all, and how they look. Where several
 * appearances meet, the model's counts first, then the element's, that of its animation, and the sub-category's; each
 * changes only what those before it leave open. The default appearance is for features without one of their model or
 * element.
 */
export class FeatureOverrides implements AppearanceSource {
  private readonly _elementOverrides = new Uint32Map<FeatureAppearance>();
  private readonly _modelOverrides = new Uint32Map<FeatureAppearance>();
  private readonly _subCategoryOverrides = new Uint32Map<FeatureAppearance>();
  private _defaultOverrides: FeatureAppearance = FeatureAppearance.defaults;
  private readonly _ignoreAnimationOverrides: ((element: AnimatedElement) => boolean)[] = [];
  /** The sub-categories that are visible in a model only, or everywhere but there. */
  private readonly _modelSubCategoryOverrides = new Uint32Map<Uint32Set>();
  private readonly _visibleSubCategories = new Uint32Set();
  private readonly _subCategoryPriorities = new Uint32Map<number>();
  private readonly _neverDrawn = new Uint32Set();
  private readonly _alwaysDrawn = new Uint32Set();
  private _constructions = false;
  private _dimensions = false;
  private _patterns = false;

  /** Keyed by the node's number. 0 is for all that isn't animated. */
  readonly animationNodeOverrides = new Map<number, FeatureAppearance>();
  /** Nodes whose elements are hidden at the moment. */
  readonly neverDrawnAnimationNodes = new Set<number>();
  /** Only the elements that are always drawn are drawn. */
  isAlwaysDrawnExclusive = false;
  private _ignoreSubCategory = false;
  /** What was found for the sub-categories of one model. */
  private readonly contexts = new Uint32Map<FeatureContext>();
  private contextModelLower = 0;
  private contextModelUpper = 0;
  /** Neighbours in a table mostly share their sub-category. */
  private lastContext: FeatureContext | undefined;

  /** Whether sub-categories neither hide features nor change them. */
  get ignoreSubCategory(): boolean {
    return this._ignoreSubCategory;
  }

  set ignoreSubCategory(ignore: boolean) {
    this._ignoreSubCategory = ignore;
    this.forgetContexts();
  }

  /** Gives an element, model or sub-category an appearance. Elements that are never drawn are left out. */
  override(args: OverrideFeatureAppearanceArgs): void {
    const { elementId, modelId, subCategoryId, appearance, onConflict } = args;
    this.forgetContexts();
    if (elementId !== undefined) this.overrideElements(elementId, appearance, onConflict);
    else if (modelId !== undefined) {
      addAppearance(this._modelOverrides, ...toPair(modelId), appearance, onConflict);
    } else if (subCategoryId !== undefined) {
      addAppearance(this._subCategoryOverrides, ...toPair(subCategoryId), appearance, onConflict);
    }
  }

  /** The same as `override` for each of the elements. */
  overrideElements(elementIds: Id64Arg, appearance: FeatureAppearance, onConflict?: OverrideConflict): void {
    this.forgetContexts();
    CompactIdSet.forEachPair(Id64.iterable(elementIds), (lower, upper) => {
      if (!this.isNeverDrawn(lower, upper, 0))
        addAppearance(this._elementOverrides, lower, upper, appearance, onConflict);
    });
  }

  /** Sets the default appearance. Unless it replaces an earlier one, it changes only what that one leaves open. */
  setDefaultOverrides(appearance: FeatureAppearance, replaceExisting: boolean = true): void {
    this._defaultOverrides = replaceExisting ? appearance : appearance.extendAppearance(this._defaultOverrides);
    this.forgetContexts();
  }

  get defaultOverrides(): FeatureAppearance {
    return this._defaultOverrides;
  }

  /** Takes from the view's flags which classes of geometry are drawn. At first only `Primary` is. */
  setViewFlags(flags: Pick<ViewFlags, "constructions" | "dimensions" | "patterns">): void {
    this._constructions = flags.constructions;
    this._dimensions = flags.dimensions;
    this._patterns = flags.patterns;
  }

  setVisibleSubCategories(ids: Id64Arg): void {
    this._visibleSubCategories.addIds(Id64.iterable(ids));
    this.forgetContexts();
  }

  /** Shows sub-categories in a model where the view hides them, and hides them there where it shows them. */
  invertSubCategoriesInModel(modelId: Id64String, subCategoryIds: Id64Arg): void {
    let subCategories = this._modelSubCategoryOverrides.getById(modelId);
    if (!subCategories) {
      subCategories = new Uint32Set();
      this._modelSubCategoryOverrides.setById(modelId, subCategories);
    }
    subCategories.addIds(Id64.iterable(subCategoryIds));
    this.forgetContexts();
  }

  setNeverDrawn(elementIds: Id64Arg): void {
    this._neverDrawn.addIds(Id64.iterable(elementIds));
  }

  /** These elements are drawn whatever their sub-category and class, but not when they are also never drawn. */
  setAlwaysDrawn(elementIds: Id64Arg): void {
    this._alwaysDrawn.addIds(Id64.iterable(elementIds));
  }

  /** Elements for which `predicate` returns true look as if they weren't animated. */
  ignoreAnimationOverrides(predicate: (element: AnimatedElement) => boolean): void {
    this._ignoreAnimationOverrides.push(predicate);
  }

  setSubCategoryPriority(subCategoryId: Id64String, priority: number): void {
    this._subCategoryPriorities.setById(subCategoryId, priority);
  }

  /** Geometry of a higher priority is drawn over that of a lower one in plan views. 0 unless it was set. */
  getSubCategoryPriority(lower: number, upper: number): number {
    return this._subCategoryPriorities.get(lower, upper) ?? 0;
  }

  /** The same as `getAppearance`, with ids. */
  getFeatureAppearance(
    feature: Feature,
    modelId: Id64String,
    type: BatchType = BatchType.Primary,
    animationNodeId: number = 0,
  ): FeatureAppearance | undefined {
    const element = Id64.getUint32Pair(feature.elementId);
    const subCategory = Id64.getUint32Pair(feature.subCategoryId);
    const model = Id64.getUint32Pair(modelId);
    return this.getAppearance(
      element.lower,
      element.upper,
      subCategory.lower,
      subCategory.upper,
      feature.geometryClass,
      model.lower,
      model.upper,
      type,
      animationNodeId,
    );
  }

  /** `undefined` when the feature is not drawn. The ids are pairs of 32-bit words. */
  getAppearance(
    elementLower: number,
    elementUpper: number,
    subCategoryLower: number,
    subCategoryUpper: number,
    geometryClass: GeometryClass,
    modelLower: number,
    modelUpper: number,
    type: BatchType,
    animationNodeId: number,
  ): FeatureAppearance | undefined {
    if (type === BatchType.Primary) {
      const hasElement = Id64.isValidUint32Pair(elementLower, elementUpper);
      if (hasElement && this.isNeverDrawn(elementLower, elementUpper, animationNodeId)) return undefined;
      if (!hasElement || !this.isAlwaysDrawn(elementLower, elementUpper)) {
        if (this.isAlwaysDrawnExclusive || !this.isClassVisible(geometryClass)) return undefined;
        const context = this.getContext(subCategoryLower, subCategoryUpper, modelLower, modelUpper);
        if (!context.isVisible) return undefined;
      }
    }
    return this.getClassifierAppearance(
      elementLower,
      elementUpper,
      subCategoryLower,
      subCategoryUpper,
      modelLower,
      modelUpper,
      animationNodeId,
    );
  }

  /**
   * Returns whether all features of a table are drawn just as their geometry says. Takes far less time than to ask for each
   * appearance. May return false for such a table too, if single elements are hidden or changed anywhere.
   */
  areUnchanged(features: PackedFeatureTable): boolean {
    if (this.hasElementOverrides) return false;
    const feature = PackedFeature.create();
    const known = new Set<number>();
    let model = features.batchModelIdPair;
    for (let i = 0; i < features.numFeatures; i++) {
      if (features.getModelIdPair(i) !== model) {
        model = features.getModelIdPair(i);
        known.clear();
      }
      const classAndSubCategory = features.data[i * 3 + 2];
      if (known.has(classAndSubCategory)) continue;
      known.add(classAndSubCategory);
      const appearance = this.getAppearance(
        ...toFeatureArguments(features.getPackedFeature(i, feature), features.type),
      );
      if (!appearance || appearance.overridesSymbology) return false;
    }
    return true;
  }

  /** Whether single elements may be hidden or changed. Otherwise all of a sub-category and a model look the same. */
  get hasElementOverrides(): boolean {
    return (
      this.isAlwaysDrawnExclusive ||
      !this._elementOverrides.isEmpty ||
      !this._neverDrawn.isEmpty ||
      !this._alwaysDrawn.isEmpty ||
      this.animationNodeOverrides.size > 0 ||
      this.neverDrawnAnimationNodes.size > 0
    );
  }

  /** The appearance of a feature that classifies others. Those are never hidden. */
  getClassifierAppearance(
    elementLower: number,
    elementUpper: number,
    subCategoryLower: number,
    subCategoryUpper: number,
    modelLower: number,
    modelUpper: number,
    animationNodeId: number,
  ): FeatureAppearance {
    const context = this.getContext(subCategoryLower, subCategoryUpper, modelLower, modelUpper);
    const element = this._elementOverrides.isEmpty ? undefined : this._elementOverrides.get(elementLower, elementUpper);
    const animation = this.getElementAnimationOverrides(elementLower, elementUpper, animationNodeId);
    if (element && animation) return combine(context, animation.extendAppearance(element));
    const own = element ?? animation;
    if (!own) return context.appearance;

    // Many elements share one appearance.
    let appearance = context.appearances.get(own);
    if (!appearance) {
      appearance = combine(context, own);
      context.appearances.set(own, appearance);
    }
    return appearance;
  }

  private getContext(
    subCategoryLower: number,
    subCategoryUpper: number,
    modelLower: number,
    modelUpper: number,
  ): FeatureContext {
    if (modelLower !== this.contextModelLower || modelUpper !== this.contextModelUpper) {
      this.forgetContexts();
      this.contextModelLower = modelLower;
      this.contextModelUpper = modelUpper;
    }
    const last = this.lastContext;
    if (last && last.subCategoryLower === subCategoryLower && last.subCategoryUpper === subCategoryUpper) return last;

    let context = this.contexts.get(subCategoryLower, subCategoryUpper);
    if (!context) {
      context = this.createContext(subCategoryLower, subCategoryUpper, modelLower, modelUpper);
      this.contexts.set(subCategoryLower, subCategoryUpper, context);
    }
    this.lastContext = context;
    return context;
  }

  private createContext(
    subCategoryLower: number,
    subCategoryUpper: number,
    modelLower: number,
    modelUpper: number,
  ): FeatureContext {
    const countsSubCategory = !this.ignoreSubCategory && Id64.isValidUint32Pair(subCategoryLower, subCategoryUpper);
    const subCategory = countsSubCategory
      ? this.getSubCategoryOverrides(subCategoryLower, subCategoryUpper)
      : undefined;
    const model = this.getModelOverrides(modelLower, modelUpper);
    const appearance = extend(subCategory, model ?? FeatureAppearance.defaults);
    return {
      subCategoryLower,
      subCategoryUpper,
      isVisible: this.isSubCategoryVisibleInModel(subCategoryLower, subCategoryUpper, modelLower, modelUpper),
      subCategory,
      model,
      appearance: model ? appearance : this._defaultOverrides.extendAppearance(appearance),
      appearances: new Map(),
    };
  }

  private forgetContexts(): void {
    this.contexts.clear();
    this.lastContext = undefined;
  }

  /** The appearance of an element together with that of its animation. */
  getElementOverrides(lower: number, upper: number, animationNodeId: number): FeatureAppearance | undefined {
    const element = this._elementOverrides.isEmpty ? undefined : this._elementOverrides.get(lower, upper);
    const animation = this.getElementAnimationOverrides(lower, upper, animationNodeId);
    return element && animation ? animation.extendAppearance(element) : (element ?? animation);
  }

  getElementAnimationOverrides(lower: number, upper: number, animationNodeId: number): FeatureAppearance | undefined {
    if (this.animationNodeOverrides.size === 0) return undefined;
    const appearance = this.animationNodeOverrides.get(animationNodeId);
    if (!appearance || animationNodeId === 0 || this._ignoreAnimationOverrides.length === 0) return appearance;
    const element = { elementId: { lower, upper }, animationNodeId };
    return this._ignoreAnimationOverrides.some((predicate) => predicate(element)) ? undefined : appearance;
  }

  getModelOverrides(lower: number, upper: number): FeatureAppearance | undefined {
    return this._modelOverrides.isEmpty ? undefined : this._modelOverrides.get(lower, upper);
  }

  getSubCategoryOverrides(lower: number, upper: number): FeatureAppearance | undefined {
    return this._subCategoryOverrides.isEmpty ? undefined : this._subCategoryOverrides.get(lower, upper);
  }

  isNeverDrawn(lower: number, upper: number, animationNodeId: number): boolean {
    return (
      (!this._neverDrawn.isEmpty && this._neverDrawn.has(lower, upper)) ||
      (this.neverDrawnAnimationNodes.size > 0 && this.neverDrawnAnimationNodes.has(animationNodeId))
    );
  }

  isAlwaysDrawn(lower: number, upper: number): boolean {
    return !this._alwaysDrawn.isEmpty && this._alwaysDrawn.has(lower, upper);
  }

  /** Whether the view shows a sub-category. What has none can't be hidden by it. */
  isSubCategoryVisible(lower: number, upper: number): boolean {
    return this._visibleSubCategories.has(lower, upper) || !Id64.isValidUint32Pair(lower, upper);
  }

  isSubCategoryIdVisible(id: Id64String): boolean {
    return this.isSubCategoryVisible(Id64.getLowerUint32(id), Id64.getUpperUint32(id));
  }

  isSubCategoryVisibleInModel(
    subCategoryLower: number,
    subCategoryUpper: number,
    modelLower: number,
    modelUpper: number,
  ): boolean {
    if (this.ignoreSubCategory) return true;
    const isVisible = this.isSubCategoryVisible(subCategoryLower, subCategoryUpper);
    if (this._modelSubCategoryOverrides.isEmpty) return isVisible;
    const inverted = this._modelSubCategoryOverrides.get(modelLower, modelUpper);
    return inverted?.has(subCategoryLower, subCategoryUpper) ? !isVisible : isVisible;
  }

  isClassVisible(geometryClass: GeometryClass): boolean {
    switch (geometryClass) {
      case GeometryClass.Construction:
        return this._constructions;
      case GeometryClass.Dimension:
        return this._dimensions;
      case GeometryClass.Pattern:
        return this._patterns;
      default:
        return true;
    }
  }

  /** Whether the view shows a feature, without regard to what is special to its model. */
  isFeatureVisible(feature: Feature): boolean {
    const { lower, upper } = Id64.getUint32Pair(feature.elementId);
    const hasElement = Id64.isValidUint32Pair(lower, upper);
    if (hasElement && this.isNeverDrawn(lower, upper, 0)) return false;
    const isAlwaysDrawn = hasElement && this.isAlwaysDrawn(lower, upper);
    if (isAlwaysDrawn || this.isAlwaysDrawnExclusive) return isAlwaysDrawn;
    return this.isSubCategoryIdVisible(feature.subCategoryId) && this.isClassVisible(feature.geometryClass);
  }
}

/** What all features of a sub-category in a model have in common. */
interface FeatureContext {
  readonly subCategoryLower: number;
  readonly subCategoryUpper: number;
  readonly isVisible: boolean;
  readonly subCategory: FeatureAppearance | undefined;
  readonly model: FeatureAppearance | undefined;
  /** The appearance of elements without one of their own. */
  readonly appearance: FeatureAppearance;
  /** The appearances of the others, keyed by their own one. */
  readonly appearances: Map<FeatureAppearance, FeatureAppearance>;
}

/** The appearance of an element with one of its own. */
function combine({ model, subCategory }: FeatureContext, element: FeatureAppearance): FeatureAppearance {
  return extend(subCategory, model ? element.extendAppearance(model) : element);
}

function extend(extension: FeatureAppearance | undefined, base: FeatureAppearance): FeatureAppearance {
  return extension ? extension.extendAppearance(base) : base;
}

const toPair = (id: Id64String): [lower: number, upper: number] => [Id64.getLowerUint32(id), Id64.getUpperUint32(id)];

function addAppearance(
  appearances: Uint32Map<FeatureAppearance>,
  lower: number,
  upper: number,
  appearance: FeatureAppearance,
  onConflict: OverrideConflict = "subsume",
): void {
  const existing = onConflict === "replace" ? undefined : appearances.get(lower, upper);
  if (!existing) appearances.set(lower, upper, appearance);
  else if (onConflict === "extend") appearances.set(lower, upper, appearance.extendAppearance(existing));
  else if (onConflict !== "skip") appearances.set(lower, upper, existing.extendAppearance(appearance));
}
