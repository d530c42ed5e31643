/*
 * Brings the layers of a map in line with a list of providers, and lays people's choices over
 * them. Entries are matched by id and then kept, updated in place or replaced, and what results is
 * published to the store as a sorted list. Making and updating layers takes time, so that work
 * checks after waiting whether its entry still counts, and otherwise drops its result. Choices are
 * held apart from the entries and so outlive a layer that is replaced.
 */
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import {
  defaultLayerOrdering,
  type LayerProvider,
  LayerProviderType,
} from "#features/provisioning/sitemap/model/LayerProvider.ts";
import type { LayerChoice, LayerState } from "#features/provisioning/sitemap/model/LayerState.ts";
import type { MapLayer } from "#features/provisioning/sitemap/model/MapLayer.ts";
import type { KeptValues } from "#features/provisioning/sitemap/store/KeptValues.ts";
import type { SiteMapStore } from "#features/provisioning/sitemap/store/SiteMapState.ts";
import { siteMapLogCategory } from "#features/provisioning/sitemap/store/siteMapLogCategory.ts";

/** Makes the layer of a provider, with all that it shows. */
export type CreateLayer = (provider: LayerProvider, zIndex: number) => Promise<MapLayer>;

interface Entry {
  provider: LayerProvider;
  /**
   * Missing while the layer is being made, and when making it failed.
   */
  layer?: MapLayer;
  /**
   * An entry with a failure is never kept: the next call of setProviders makes it anew, even from
   * an equal provider.
   */
  failure?: string;
  isUpdating?: boolean;
}

const choicesName = "layers";

/** Keeps the layers of a map as its providers have them, and as people choose. */
export class LayerManager {
  private readonly store: SiteMapStore;
  private readonly createLayer: CreateLayer;
  private readonly kept: KeptValues;
  private readonly entries = new Map<string, Entry>();
  /** Layers of the same id have the same sources on the map: each waits until the one before it has come and gone. */
  private readonly loading = new Map<string, Promise<void>>();
  /**
   * By the id of the layer. Replaced as a whole on a change, never altered in place.
   */
  private choices: Readonly<Record<string, LayerChoice>>;

  constructor(store: SiteMapStore, kept: KeptValues, createLayer: CreateLayer) {
    this.store = store;
    this.kept = kept;
    this.createLayer = createLayer;
    this.choices = kept.read(choicesName) ?? {};
  }

  /** Removes, adds and updates layers until they are those of the providers. */
  async setProviders(providers: readonly LayerProvider[]): Promise<void> {
    // If two providers have the same id, the last one counts.
    const wanted = new Map(providers.map((provider) => [provider.id, recognizeWeather(provider)]));
    const changed: Entry[] = [];
    for (const [id, entry] of this.entries) {
      const provider = wanted.get(id);
      if (provider && JSON.stringify(provider) === JSON.stringify(entry.provider) && !entry.failure) {
        // Its functions may be others.
        entry.provider = provider;
        // What is left in this map after the loop gets a new entry, so a provider that an entry
        // has taken over must go.
        wanted.delete(id);
      } else if (provider?.type === entry.provider.type && entry.layer?.setProvider && !entry.failure) {
        entry.provider = provider;
        entry.isUpdating = true;
        wanted.delete(id);
        changed.push(entry);
      } else {
        // An entry that is still loading has no layer to dispose of. Taking it out is what tells
        // create to discard the layer when it comes.
        this.entries.delete(id);
        entry.layer?.dispose();
      }
    }
    const added = [...wanted.values()].map((provider): Entry => ({ provider }));
    for (const entry of added) this.entries.set(entry.provider.id, entry);
    // Lists new layers as not loaded yet, before the waiting starts.
    this.publish();
    // Layers that can't be made or updated have this noted in their entries instead of rejecting,
    // so the others are still waited for.
    await Promise.all([...added.map((entry) => this.load(entry)), ...changed.map((entry) => this.update(entry))]);
  }

  /** Returns what a layer was made of. */
  getProvider(id: string): LayerProvider | undefined {
    return this.entries.get(id)?.provider;
  }

  setVisible(id: string, isVisible: boolean): void {
    // Counts for a layer that is still loading, too: create applies the choice when the layer is
    // there.
    this.choose(id, { isVisible });
    this.entries.get(id)?.layer?.setVisible(isVisible);
  }

  setOpacity(id: string, opacity: number): void {
    this.choose(id, { opacity });
    this.entries.get(id)?.layer?.setOpacity?.(opacity);
  }

  /** Ends all work on layers, without touching the map: it is gone. */
  forget(): void {
    // Work under way no longer finds its entry, and publishes nothing.
    this.entries.clear();
  }

  private choose(id: string, choice: LayerChoice): void {
    // Merges by member: hiding a layer with opacity 0.5 keeps the 0.5 for when it is shown again.
    this.choices = { ...this.choices, [id]: { ...this.choices[id], ...choice } };
    this.kept.save(choicesName, this.choices);
    this.publish();
  }

  private load(entry: Entry): Promise<void> {
    const { id } = entry.provider;
    // If an id is replaced twice while its first layer loads, the second entry is skipped when its
    // turn comes and the third is made. A failure in createLayer doesn't break the chain, as
    // create catches it.
    const loading = (this.loading.get(id) ?? Promise.resolve()).then(() => this.create(entry));
    this.loading.set(id, loading);
    return loading;
  }

  /** One layer that fails leaves the others alone. */
  private async create(entry: Entry): Promise<void> {
    const { provider } = entry;
    // Compares the entry itself, since a newer one may have the same id.
    const isWanted = () => this.entries.get(provider.id) === entry;
    if (!isWanted()) return;
    try {
      const layer = await this.createLayer(provider, getZIndex(provider));
      if (!isWanted()) {
        layer.dispose();
        return;
      }
      entry.layer = layer;
      // Read only now, so that choices made during loading count.
      const { isVisible, opacity } = this.describe(entry);
      if (!isVisible) layer.setVisible(false);
      if (opacity < 1) layer.setOpacity?.(opacity);
      Logger.logInfo(siteMapLogCategory, `The layer "${provider.id}" is on the map`);
    } catch (error) {
      if (!isWanted()) return;
      this.fail(entry, error);
    }
    this.publish();
  }

  /** What the layer had stays until the new is there. */
  private async update(entry: Entry): Promise<void> {
    const { provider, layer } = entry;
    const isLatest = () => this.entries.get(provider.id) === entry && entry.provider === provider;
    try {
      await layer?.setProvider?.(provider, getZIndex(provider));
    } catch (error) {
      // The old layer stays in the entry until setProviders replaces both.
      if (isLatest()) this.fail(entry, error);
    }
    if (!isLatest()) return;
    entry.isUpdating = false;
    // The new provider may have another default, but a choice still goes before it.
    layer?.setVisible(this.describe(entry).isVisible);
    this.publish();
  }

  private fail(entry: Entry, error: unknown): void {
    entry.failure = CorvaneError.getErrorMessage(error);
    Logger.logError(siteMapLogCategory, `The layer "${entry.provider.id}" can't be shown: ${entry.failure}`);
  }

  private publish(): void {
    const layers = [...this.entries.values()].map((entry) => this.describe(entry));
    // Layers without an order index count as 0, and those with equal ones stay in the order of the
    // entries.
    this.store.setState({ layers: layers.sort((a, b) => a.index - b.index) });
  }

  /**
   * A failed layer counts as loaded, since nothing more is to come. Visibility is that of the
   * choice, then that of the provider, then true.
   */
  private describe({ provider, layer, failure, isUpdating }: Entry): LayerState {
    const { id, name, orderIndex = 0, groupName = provider.parentName } = provider;
    const choice = this.choices[id];
    return {
      id,
      name,
      type: provider.type,
      iconSrc: provider.type === "symbol" ? provider.icon : undefined,
      color: provider.type === "polygon" ? (provider.strokeColor ?? provider.fillColor) : undefined,
      index: orderIndex,
      isLoaded: (layer !== undefined && !isUpdating) || failure !== undefined,
      failure,
      isVisible: choice?.isVisible ?? provider.isVisible ?? true,
      opacity: choice?.opacity ?? 1,
      showOpacitySlider: "showOpacitySlider" in provider && provider.showOpacitySlider === true,
      groupName,
    };
  }
}

function getZIndex({ zIndex, type }: LayerProvider): number {
  // A sheet without a number gets 20 and lies above tiles with 10. A given 0 is kept.
  return zIndex ?? defaultLayerOrdering[type];
}

/** The weather consists of tiles, too: it may come from a provider of tiles. */
function recognizeWeather(provider: LayerProvider): LayerProvider {
  // The id has to be "Weather" with its capital. Providers pass through here before they are
  // compared, so old and new ones have the same form.
  const isWeather = provider.type === "tile" && provider.id === LayerProviderType.Weather;
  return isWeather ? { ...provider, type: "weather" } : provider;
}
