import { keySeparator, type MutableGridItem } from "./GridItem.ts";

/** The items of a grid. It never changes: each change makes another model, which shares all items that stay. */
export class PropertyGridModel {
  protected items: readonly MutableGridItem[];
  private visibleItems: readonly MutableGridItem[] | undefined;

  constructor(items: readonly MutableGridItem[]) {
    this.items = items;
  }

  getItem(selectionKey: string): MutableGridItem | undefined {
    return this.findPath(selectionKey)?.at(-1);
  }

  /** The items that are shown, from top to bottom: all but those in closed ones. */
  getVisibleFlatGrid(): readonly MutableGridItem[] {
    this.visibleItems ??= addVisible(this.items, []);
    return this.visibleItems;
  }

  /** Returns a model that can be changed. This one stays as it is. */
  createWorkingCopy(): MutablePropertyGridModel {
    return new MutablePropertyGridModel(this.items);
  }

  /** Returns an item behind all that it stands in, from the top. */
  protected findPath(selectionKey: string): MutableGridItem[] | undefined {
    const path: MutableGridItem[] = [];
    for (let end = 0; end >= 0; ) {
      end = selectionKey.indexOf(keySeparator, end + 1);
      const key = end < 0 ? selectionKey : selectionKey.slice(0, end);
      const siblings = path.at(-1)?.getChildren() ?? this.items;
      const item = siblings.find((sibling) => sibling.selectionKey === key);
      if (!item) return undefined;
      path.push(item);
    }
    return path;
  }
}

/** A model while it is changed. The items that it returns are copies, which are its own. */
export class MutablePropertyGridModel extends PropertyGridModel {
  readonly changedItems = new Set<MutableGridItem>();

  override getItem(selectionKey: string): MutableGridItem | undefined {
    let parent: MutableGridItem | undefined;
    for (const item of this.findPath(selectionKey) ?? []) {
      if (this.changedItems.has(item)) {
        parent = item;
        continue;
      }
      const copy = copyItem(item);
      this.changedItems.add(copy);
      const siblings = (parent?.getChildren() ?? this.items).map((sibling) => (sibling === item ? copy : sibling));
      if (parent) parent.setChildren(siblings);
      else this.items = siblings;
      parent = copy;
    }
    return parent;
  }

  /** Returns the changed model. The items then belong to it. */
  finish(): PropertyGridModel {
    return new PropertyGridModel(this.items);
  }
}

function copyItem(item: MutableGridItem): MutableGridItem {
  return Object.assign(Object.create(Object.getPrototypeOf(item)), item);
}

function addVisible(items: readonly MutableGridItem[], visible: MutableGridItem[]): readonly MutableGridItem[] {
  for (const item of items) {
    visible.push(item);
    if (item.isExpanded) addVisible(item.getChildren(), visible);
  }
  return visible;
}
