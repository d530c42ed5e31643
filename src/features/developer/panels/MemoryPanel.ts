import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import { formatBytes } from "#ui/kit/foundation/formatBytes.ts";

export interface MemoryStatistic {
  readonly count: number;
  readonly totalBytes: number;
}

/** Lists how much memory things of several kinds take. Kinds of which there is nothing are left out. */
export class MemoryPanel {
  private readonly title: string;
  private readonly labels: readonly string[];
  private readonly header: HTMLElement;
  private readonly lines: readonly HTMLElement[];

  constructor(parent: HTMLElement, title: string, labels: readonly string[]) {
    this.title = title;
    this.labels = labels;
    const div = makeHTMLElement("div", { parent });
    this.header = makeHTMLElement("strong", { parent: div });
    this.lines = labels.map(() => makeHTMLElement("div", { parent: div }));
  }

  /** @param stats One for each label, in their order. */
  update(stats: readonly MemoryStatistic[], total: number): void {
    this.header.textContent = `${this.title}: ${formatBytes(total)}`;
    for (const [index, { count, totalBytes }] of stats.entries()) {
      const line = this.lines[index];
      line.style.display = totalBytes === 0 ? "none" : "block";
      line.textContent = `${this.labels[index]} (${count}): ${formatBytes(totalBytes)}`;
    }
  }
}
