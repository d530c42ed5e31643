import { QoEvent } from "#core/events/QoEvent.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { PerModelCategoryVisibility } from "#frontend/viewport/PerModelCategoryVisibility.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import type { ContentCounts } from "./ContentCounts.ts";
import { mergeVisibilities, type Visibility } from "./VisibilityStatus.ts";

/** How many elements a viewport treats unlike the rest of their category. */
interface Exceptions {
  neverDrawn: number;
  /** Without those that are never drawn. */
  alwaysDrawn: number;
}

interface ExceptionsByPlace {
  /** Exceptions of elements, keyed by their category with that of their model: "model/category". */
  readonly own: ReadonlyMap<string, Exceptions>;
  /** Parts with another category than the element that they belong to, by that of the element. */
  readonly parts: ReadonlyMap<string, Exceptions>;
}

const noExceptions: Exceptions = { neverDrawn: 0, alwaysDrawn: 0 };

/**
 * What a viewport shows of models, categories and elements. Once `prepare` has nothing to wait for, it needs no more
 * queries, however large the model is.
 */
export class ViewedContent implements Disposable {
  readonly viewport: Viewport;
  readonly counts: ContentCounts;
  /** Raised when results may have changed. */
  readonly onChanged = new QoEvent();
  private readonly removers: readonly (() => void)[];
  private exceptions: ExceptionsByPlace | undefined;
  /** The sets that the exceptions come from, with their sizes: the viewport replaces or empties them. */
  private source: readonly unknown[] = [];

  constructor(viewport: Viewport, counts: ContentCounts) {
    this.viewport = viewport;
    this.counts = counts;
    const tell = () => this.tellChange();
    this.removers = [
      viewport.onViewedModelsChanged,
      viewport.onViewedCategoriesChanged,
      viewport.onViewedCategoriesPerModelChanged,
      viewport.onAlwaysDrawnChanged,
      viewport.onNeverDrawnChanged,
      viewport.onDisplayStyleChanged,
      viewport.onChangeView,
    ].map((event) => event.addListener(tell));
  }

  [Symbol.dispose](): void {
    for (const remove of this.removers) remove();
  }

  /** Call this after changes of the viewport: it tells of them only with its next frame. */
  tellChange(): void {
    this.onChanged.raiseEvent();
  }

  /** Learns where the elements are that are always or never drawn. `undefined` when that is known. */
  prepare(): Promise<void> | undefined {
    const { alwaysDrawn, neverDrawn } = this.viewport;
    this.forgetOldExceptions();
    if (this.exceptions || (!alwaysDrawn?.size && !neverDrawn?.size)) return undefined;
    return this.counts.loadPlaces(CompactIdSet.join([alwaysDrawn ?? new Set(), neverDrawn ?? new Set()]));
  }

  getModelVisibility(model: Id64String): Visibility {
    if (!this.viewport.viewsModel(model)) return "hidden";
    const categories = this.counts.countsByCategory(model).keys();
    const merged = mergeVisibilities(categories.map((category) => this.getCategoryVisibility(model, category)));
    return merged === "empty" ? "visible" : merged;
  }

  /** Whether the elements of a category in a model are shown, with all that the topmost ones consist of. */
  getCategoryVisibility(model: Id64String, category: Id64String): Visibility {
    if (!this.viewport.viewsModel(model)) return "hidden";
    const count = this.counts.countsByCategory(model).get(category) ?? 0;
    const { own, parts } = this.getExceptions();
    const key = `${model}/${category}`;
    const { neverDrawn, alwaysDrawn } = own.get(key) ?? noExceptions;
    const ofParts = parts.get(key) ?? noExceptions;
    const display = this.getCategoryDisplay(model, category);
    if (display === "partial") return neverDrawn === count ? "hidden" : alwaysDrawn === count ? "visible" : "partial";
    const visibleCount = display === "visible" ? count - neverDrawn : alwaysDrawn;
    if (visibleCount === 0 && count > 0) return ofParts.alwaysDrawn > 0 ? "partial" : "hidden";
    return visibleCount < count || ofParts.neverDrawn > 0 ? "partial" : "visible";
  }

  /** Whether the elements of a category are shown, in whatever models they are. A drawing shows only its own. */
  getVisibilityInAllModels(category: Id64String): Visibility {
    const { view } = this.viewport;
    const models = [...this.counts.modelsWith(category)].filter((id) => view.isSpatialView() || view.viewsModel(id));
    const merged = mergeVisibilities(models.map((id) => this.getCategoryVisibility(id, category)));
    return merged === "empty" ? this.getDisplay(category, view.viewsCategory(category)) : merged;
  }

  /** Whether elements of a category are shown in a model that are neither always nor never drawn. */
  getCategoryDisplay(model: Id64String, category: Id64String): Visibility {
    const { viewport } = this;
    if (!viewport.viewsModel(model) || viewport.isAlwaysDrawnExclusive) return "hidden";
    const { Override } = PerModelCategoryVisibility;
    const override = viewport.perModelCategoryVisibility.getOverride(model, category);
    const isShown = override === Override.None ? viewport.view.viewsCategory(category) : override === Override.Show;
    return this.getDisplay(category, isShown);
  }

  private getDisplay(category: Id64String, isShown: boolean): Visibility {
    const { viewport } = this;
    if (!isShown) return "hidden";
    // Until they are loaded, nobody has hidden any.
    const subCategories = viewport.varnix.subcategories.getSubCategories(category) ?? [];
    const states = Array.from(subCategories, (id) => (viewport.isSubCategoryVisible(id) ? "visible" : "hidden"));
    const merged = mergeVisibilities(states);
    return merged === "empty" ? "visible" : merged;
  }

  /** Whether single elements are shown, without what they consist of. Their places must be known. */
  *iterateElements(elements: Iterable<Id64String>): Generator<Visibility, void, undefined> {
    const { neverDrawn, alwaysDrawn } = this.viewport;
    const displays = new Map<string, Visibility>();
    for (const id of elements) {
      const place = this.counts.getPlace(id);
      if (!place) continue;
      const key = `${place.model}/${place.category}`;
      const display = displays.get(key) ?? this.getCategoryDisplay(place.model, place.category);
      displays.set(key, display);
      if (!this.viewport.viewsModel(place.model) || neverDrawn?.has(id)) yield "hidden";
      else yield alwaysDrawn?.has(id) ? "visible" : display;
    }
  }

  private forgetOldExceptions(): void {
    const { neverDrawn, alwaysDrawn } = this.viewport;
    const source = [neverDrawn, neverDrawn?.size, alwaysDrawn, alwaysDrawn?.size];
    if (source.every((part, index) => part === this.source[index])) return;
    this.source = source;
    this.exceptions = undefined;
  }

  private getExceptions(): ExceptionsByPlace {
    this.forgetOldExceptions();
    if (this.exceptions) return this.exceptions;
    const own = new Map<string, Exceptions>();
    const parts = new Map<string, Exceptions>();
    const count = (ids: ReadonlySet<Id64String>, kind: keyof Exceptions) => {
      for (const [place, added] of this.counts.countPlaces(ids)) {
        increase(own, `${place.model}/${place.category}`, kind, added);
        const root = this.counts.getRootCategoryOf(place);
        if (root !== place.category) increase(parts, `${place.model}/${root}`, kind, added);
      }
    };
    const { neverDrawn = new Set(), alwaysDrawn = new Set() } = this.viewport;
    count(neverDrawn, "neverDrawn");
    count(CompactIdSet.subtract(alwaysDrawn, neverDrawn), "alwaysDrawn");
    this.exceptions = { own, parts };
    return this.exceptions;
  }
}

function increase(exceptions: Map<string, Exceptions>, key: string, kind: keyof Exceptions, added: number): void {
  const known = exceptions.get(key);
  if (known) known[kind] += added;
  else exceptions.set(key, { ...noExceptions, [kind]: added });
}
