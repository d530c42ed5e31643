import type { Property } from "./Property.ts";

/** Properties by their names in upper case: no two names of a class differ in case alone. */
export type PropertyMap = Map<string, Property>;

/** Up to here a name is found faster by going through the list. */
const longestScan = 32;

/**
 * The properties that one class defines, in their order, found by name in any case.
 * Most classes of a schema are never looked into, so names are mapped on first use.
 */
export class OwnProperties {
  private readonly _list: Property[] = [];
  private _byName?: PropertyMap;

  get list(): readonly Property[] {
    return this._list;
  }

  get byName(): PropertyMap {
    this._byName ??= new Map(this._list.map((property) => [property.name.toUpperCase(), property]));
    return this._byName;
  }

  has(name: string): boolean {
    return this._list.length > longestScan ? this.byName.has(name.toUpperCase()) : this.indexOf(name) >= 0;
  }

  /** Appends a property whose name is known to be free. */
  add(property: Property): void {
    this._list.push(property);
    this._byName?.set(property.name.toUpperCase(), property);
  }

  /** Puts a property in place of the one that has its name, if there is one. */
  replace(property: Property): boolean {
    const index = this.indexOf(property.name);
    if (index < 0) return false;
    this._list[index] = property;
    this._byName?.set(property.name.toUpperCase(), property);
    return true;
  }

  private indexOf(name: string): number {
    const last = name.length - 1;
    const lastLetter = name.charCodeAt(last) | 0x20;
    for (let i = 0; i < this._list.length; i++) {
      const other = this._list[i].name;
      // Most names differ in length or in the last letter, which costs far less to see than names in upper case.
      if (other.length !== name.length || (other.charCodeAt(last) | 0x20) !== lastLetter) continue;
      if (other === name || other.toUpperCase() === name.toUpperCase()) return i;
    }
    return -1;
  }
}
