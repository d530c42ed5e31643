/** Remembers how far an element and all that is in it are scrolled, and puts that back when it is disposed. */
export class ScrollPositionMaintainer {
  private readonly positions = new Map<Element, number>();

  constructor(element: Element) {
    ScrollPositionMaintainer.saveScrollPositions([element], this.positions);
  }

  dispose(): void {
    ScrollPositionMaintainer.restoreScrollPositions(this.positions);
  }

  static saveScrollPositions(elements: Iterable<Element>, storage: Map<Element, number>): void {
    for (const element of elements) {
      if (element.scrollTop !== 0) storage.set(element, element.scrollTop);
      ScrollPositionMaintainer.saveScrollPositions(element.children, storage);
    }
  }

  static restoreScrollPositions(storage: ReadonlyMap<Element, number>): void {
    for (const [element, scrollTop] of storage) element.scrollTop = scrollTop;
  }
}
