/*
 * Builds three expandable groups for frames, tiles and memory in one element, and keeps the last
 * two current. The frame group belongs to the two `parts`, which are only created and disposed
 * here. The timer and the choice of a memory source both lead to `update`, which counts tiles,
 * lets the chosen source fill new statistics, and passes these to the memory panel. That panel
 * matches numbers to labels by position, so the constructor and `update` must list the kinds in
 * the same order.
 */
import type { IDisposable } from "#core/disposal/dispose.ts";
import { translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { bufferTypes, consumerTypes, RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { collectStatisticsForSelectedTiles } from "./collectStatisticsForSelectedTiles.ts";
import { createComboBox, createNestedMenu } from "./controls.ts";
import { FpsTracker } from "./FpsTracker.ts";
import { GpuTraceRecorder } from "./GpuTraceRecorder.ts";
import { MemoryPanel } from "./MemoryPanel.ts";

/** In milliseconds. */
const sampleInterval = 1000;

/** What takes the memory that is listed. */
const sources = {
  selectedTiles: collectStatisticsForSelectedTiles,
  loadedTiles: (viewport: Viewport, stats: RenderMemoryStatistics) => {
    const trees = new DisclosedTileTreeSet();
    trees.disclose(viewport);
    for (const tree of trees) tree.collectStatistics(stats);
  },
  viewport: (viewport: Viewport, stats: RenderMemoryStatistics) => viewport.target.collectStatistics(stats),
} as const;
/**
 * These keys are also the values of the combo box and the ends of text keys such as
 * "panel.loadedTiles", so a new source needs a text too.
 */
type Source = keyof typeof sources;

const tileCounts = ["selected", "ready", "requested", "trees"] as const;

/** Fills an element of the page with frames, tiles and memory of a view. Looks again each second while it is seen. */
export class ViewStatistics implements IDisposable {
  private readonly viewport: Viewport;
  private readonly content: HTMLElement;
  private readonly tiles: ReadonlyMap<(typeof tileCounts)[number], HTMLElement>;
  private readonly memory: MemoryPanel;
  private readonly parts: readonly IDisposable[];
  private readonly interval: ReturnType<typeof setInterval>;
  /**
   * It must be the first key of `sources`: the combo box gets no initial value, so the browser
   * shows its first entry.
   */
  private source: Source = "selectedTiles";

  constructor(parent: HTMLElement, viewport: Viewport) {
    this.viewport = viewport;
    this.content = makeHTMLElement("div", { parent });
    const addGroup = (label: string) => createNestedMenu({ label, expand: true, parent: this.content }).body;
    const frames = addGroup(translate("panel.frames"));
    this.parts = [new FpsTracker(frames, viewport), new GpuTraceRecorder(frames)];
    const tiles = addGroup(translate("panel.tiles"));
    this.tiles = new Map(tileCounts.map((name) => [name, makeHTMLElement("div", { parent: tiles })]));
    const memory = addGroup(translate("panel.memory"));
    createComboBox({
      parent: memory,
      name: translate("panel.memoryOf"),
      id: "devtools-memory-source",
      entries: (Object.keys(sources) as Source[]).map((value) => ({ value, name: translate(`panel.${value}`) })),
      handler: ({ value }) => {
        this.source = value as Source;
        // Otherwise the new choice would show only at the next tick, up to a second later.
        this.update();
      },
    });
    const labels = [...consumerTypes, ...bufferTypes].map((type) => translate(`memory.${type}`));
    this.memory = new MemoryPanel(memory, translate("panel.total"), labels);
    this.interval = setInterval(() => this.update(), sampleInterval);
    // Comes last because it needs `tiles` and `memory`. If the parent isn't shown yet it does
    // nothing, and a later tick fills the lines.
    this.update();
  }

  dispose(): void {
    // A running timer would keep this object alive and go on calling `update`.
    clearInterval(this.interval);
    for (const part of this.parts) part.dispose();
    this.content.remove();
  }

  private update(): void {
    const { viewport, content } = this;
    // Hidden or detached content costs no counting. Only the whole content is tested, so
    // collapsing one group doesn't stop the work.
    if (viewport.isDisposed || !content.checkVisibility()) return;
    const used = AppServices.tileAdmin.getTilesForUser(viewport);
    const trees = new DisclosedTileTreeSet();
    trees.disclose(viewport);
    const counts = {
      selected: (used?.selected.size ?? 0) + (used?.external.selected ?? 0),
      ready: (used?.ready.size ?? 0) + (used?.external.ready ?? 0),
      requested: viewport.numRequestedTiles + (used?.external.requested ?? 0),
      trees: trees.size,
    };
    for (const [name, line] of this.tiles) line.textContent = `${translate(`panel.${name}`)}: ${counts[name]}`;
    // New each time, because the sources add to what is already there.
    const stats = new RenderMemoryStatistics();
    sources[this.source](viewport, stats);
    const kinds = [
      ...consumerTypes.map((type) => stats.consumers[type]),
      ...bufferTypes.map((type) => stats.buffers.byType[type]),
    ];
    this.memory.update(kinds, stats.totalBytes);
  }
}
