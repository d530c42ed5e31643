import type { ElementLoadProps, ElementProps } from "#common/element/ElementProps.ts";
import { aliasesOf } from "./elementNames.ts";
import { InstanceCache } from "./InstanceCache.ts";

interface CachedElement {
  readonly props: Readonly<ElementProps>;
  readonly hasGeometry: boolean;
}

/** The elements read last, by whatever names them. */
export class ElementLRUCache {
  private readonly elements: InstanceCache<CachedElement>;

  /** @param limit how many elements are kept in memory */
  constructor(limit = 2000) {
    this.elements = new InstanceCache(limit);
  }

  /** `undefined` when the element was read with more or less than is wanted now. */
  get(loadProps: ElementLoadProps): Readonly<ElementProps> | undefined {
    const id = this.idOf(loadProps);
    const element = id === undefined ? undefined : this.elements.get(id);
    return element && element.hasGeometry === (loadProps.wantGeometry === true) ? element.props : undefined;
  }

  set({ wantGeometry }: ElementLoadProps, props: Readonly<ElementProps>): void {
    if (props.id !== undefined)
      this.elements.set(props.id, { props, hasGeometry: wantGeometry === true }, aliasesOf(props));
  }

  /** Forgets each element that has one of the names. */
  delete(loadProps: ElementLoadProps): void {
    if (loadProps.id !== undefined) this.elements.delete(loadProps.id);
    for (const alias of aliasesOf(loadProps)) {
      const id = this.elements.idOf(alias);
      if (id !== undefined) this.elements.delete(id);
    }
  }

  clear(): void {
    this.elements.clear();
  }

  private idOf(loadProps: ElementLoadProps): string | undefined {
    return loadProps.id ?? this.elements.idOf(aliasesOf(loadProps)[0] ?? "");
  }
}
