/*
 * Keeps what a viewport draws differently from its view: element sets, category visibility per
 * model, and providers that adjust the overrides. The setters and provider changes follow one
 * path: store the new state, set a flag in the `changes` given to the constructor, then call
 * `maybeInvalidateScene`. Assigning `alwaysDrawn` or `neverDrawn` directly skips that path.
 * `computeOverrides` builds a new object on each call and keeps it in `lastOverrides`.
 */
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import type { MutableChangeFlags } from "./ChangeFlags.ts";
import { createFeatureOverrides } from "./createFeatureOverrides.ts";
import { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";
import type { Viewport } from "./Viewport.ts";

/** Changes how a viewport draws features, after its view has had its say. */
export interface FeatureOverrideProvider {
  addFeatureOverrides(overrides: FeatureOverrides, viewport: Viewport): void;
}

/** Which elements a viewport draws and how, beyond what its view says. */
export class ViewportFeatures {
  /**
   * Field initializers run before the constructor body, so this callback must not be called until
   * `changes` and `viewport` are assigned.
   */
  readonly perModelCategoryVisibility = new PerModelCategoryVisibility(() => {
    this.changes.setViewedCategoriesPerModel();
    this.viewport.maybeInvalidateScene();
  });
  /** `undefined` when never set. */
  alwaysDrawn: Set<Id64String> | undefined;
  neverDrawn: Set<Id64String> | undefined;
  isAlwaysDrawnExclusive = false;
  /** As the last frame had them. */
  lastOverrides: FeatureOverrides | undefined;
  private readonly providers: FeatureOverrideProvider[] = [];
  private readonly viewport: Viewport;
  private readonly changes: MutableChangeFlags;

  constructor(viewport: Viewport, changes: MutableChangeFlags) {
    this.viewport = viewport;
    this.changes = changes;
  }

  /**
   * Replaces the former set and doesn't compare: passing equal ids again still sets the flag.
   */
  setAlwaysDrawn(ids: ReadonlySet<Id64String>, exclusive: boolean): void {
    this.alwaysDrawn = CompactIdSet.copy(ids);
    this.isAlwaysDrawnExclusive = exclusive;
    this.changes.setAlwaysDrawn();
    this.viewport.maybeInvalidateScene();
  }

  clearAlwaysDrawn(): void {
    // Exclusiveness counts even with no ids: size 0 and `true` still resets, while size 0 and
    // `false` sets no flag.
    if (this.alwaysDrawn?.size || this.isAlwaysDrawnExclusive) this.setAlwaysDrawn(new Set(), false);
  }

  setNeverDrawn(ids: ReadonlySet<Id64String>): void {
    this.neverDrawn = CompactIdSet.copy(ids);
    this.changes.setNeverDrawn();
    this.viewport.maybeInvalidateScene();
  }

  clearNeverDrawn(): void {
    if (this.neverDrawn?.size) this.setNeverDrawn(new Set());
  }

  /** Adds a provider, once. Returns whether it was new. */
  addProvider(provider: FeatureOverrideProvider): boolean {
    if (this.providers.includes(provider)) return false;
    this.providers.push(provider);
    this.onProviderChanged();
    return true;
  }

  dropProvider(provider: FeatureOverrideProvider): boolean {
    const index = this.providers.indexOf(provider);
    if (index < 0) return false;
    this.providers.splice(index, 1);
    this.onProviderChanged();
    return true;
  }

  findProvider(predicate: (provider: FeatureOverrideProvider) => boolean): FeatureOverrideProvider | undefined {
    return this.providers.find(predicate);
  }

  /**
   * Must also be called when a provider already in the list starts to give other overrides, since
   * nothing here watches for that.
   */
  onProviderChanged(): void {
    this.changes.setFeatureOverrideProvider();
    this.viewport.maybeInvalidateScene();
  }

  /** Works out which features the viewport draws now, and how. */
  computeOverrides(): FeatureOverrides {
    const overrides = createFeatureOverrides(this.viewport);
    // Providers share one object in the order they were added, so a later one sees what earlier
    // ones did.
    for (const provider of this.providers)
      drawPart(provider, () => provider.addFeatureOverrides(overrides, this.viewport));
    this.lastOverrides = overrides;
    return overrides;
  }
}
