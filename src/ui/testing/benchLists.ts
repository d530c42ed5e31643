import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import type { Bench } from "vitest";

const height = 700;

/** A long list in the page, as benchmarks use it. */
export interface ShownList extends Disposable {
  /** The element that scrolls. */
  readonly element: HTMLElement;
  /** Makes the browser lay out the new rows. */
  readonly layOut: () => void;
  /** Scrolls by almost a page, and from the end back to the beginning. It is done once the new rows have their places. */
  readonly scroll: () => void;
}

/** Draws a list. `selector` finds its element that scrolls; the last child of that holds the rows. */
export function showList(content: ReactNode, selector: string): ShownList {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = `display: flex; flex-direction: column; height: ${height}px; width: 320px`;
  const root = createRoot(host);
  flushSync(() => root.render(content));
  const element = host.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`Nothing is drawn as ${selector}`);
  const layOut = () => void element.lastElementChild?.lastElementChild?.getBoundingClientRect();
  return {
    element,
    layOut,
    scroll: () => {
      const isAtEnd = element.scrollTop + height >= element.scrollHeight;
      element.scrollTop = isAtEnd ? 0 : element.scrollTop + height - 50;
      flushSync(() => element.dispatchEvent(new Event("scroll")));
      layOut();
    },
    [Symbol.dispose]: () => {
      root.unmount();
      host.remove();
    },
  };
}

/** Fails unless two lists draw their rows with the same elements: else one does less than the other. */
export function assertSameRows(first: ShownList, second: ShownList): void {
  const [a, b] = [first, second].map(({ element }) =>
    Array.from(element.lastElementChild?.children ?? [], ({ outerHTML }) => outerHTML.replaceAll(/_r_\w+_/g, "")),
  );
  const index = a.findIndex((row, place) => row !== b[place]);
  if (a.length !== b.length || index >= 0)
    throw new Error(`The rows differ: ${a.length} and ${b.length}, such as\n${a[index]}\n${b[index]}`);
}

/** Measures two things in turns, so that whatever else the machine does slows both of them alike. */
export async function benchInTurns(
  bench: Bench,
  ours: readonly [name: string, run: () => void],
  peer: readonly [name: string, run: () => void],
): Promise<void> {
  const peerTimes: number[] = [];
  const measure = (run: () => void) => {
    const start = performance.now();
    run();
    return performance.now() - start;
  };
  await bench(ours[0], () => {
    // Whoever comes second may have to clean up after the first.
    const isFirst = peerTimes.length % 2 === 0;
    const early = isFirst ? measure(ours[1]) : undefined;
    peerTimes.push(measure(peer[1]));
    return { overriddenDuration: early ?? measure(ours[1]) };
  }).run({ iterations: 400 });
  let turn = 0;
  await bench(peer[0], () => ({ overriddenDuration: peerTimes[turn++ % peerTimes.length] })).run({ iterations: 400 });
}
