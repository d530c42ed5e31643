import { compareNumbers } from "#core/collections/compare.ts";
import { lowerBoundOfEquivalent, ReadonlySortedArray, SortedArray } from "#core/collections/SortedArray.ts";
import type { TileUser } from "./TileUser.ts";

const compareUsers = (lhs: TileUser, rhs: TileUser): number => lhs.tileUserId - rhs.tileUserId;

/** Orders sets by size, then by the ids of their users. */
function compareUserSets(lhs: ReadonlyTileUserSet, rhs: ReadonlyTileUserSet): number {
  let order = lhs.length - rhs.length;
  for (let i = 0; order === 0 && i < lhs.length; i++) {
    order = (lhs.get(i)?.tileUserId ?? 0) - (rhs.get(i)?.tileUserId ?? 0);
  }
  return order;
}

/** The ids of tile users, in ascending order. */
export class TileUserIdSet extends SortedArray<number> {
  constructor(id?: number) {
    super(compareNumbers);
    if (id !== undefined) this.insert(id);
  }

  equals(other: TileUserIdSet): boolean {
    return this.length === other.length && this._array.every((id, index) => id === other.get(index));
  }

  add(id: number): void {
    this.insert(id);
  }

  drop(id: number): void {
    this.remove(id);
  }

  copyFrom(source: TileUserIdSet): void {
    this.clear();
    this._array.push(...source);
  }

  clone(): TileUserIdSet {
    const copy = new TileUserIdSet();
    copy.copyFrom(this);
    return copy;
  }
}

/** Tile users, in the order of their ids. */
export class ReadonlyTileUserSet extends ReadonlySortedArray<TileUser> {
  protected constructor(user?: TileUser) {
    super(compareUsers);
    if (user) this._insert(user);
  }
}

/** Tile users that may change. */
export class TileUserSet extends ReadonlyTileUserSet {
  constructor(user?: TileUser) {
    super(user);
  }

  insert(user: TileUser): void {
    this._insert(user);
  }

  remove(user: TileUser): void {
    this._remove(user);
  }

  clear(): void {
    this._clear();
  }

  copyFrom(source: ReadonlyTileUserSet): void {
    this.clear();
    this._array.push(...source);
  }

  clone(): TileUserSet {
    const copy = new TileUserSet();
    copy.copyFrom(this);
    return copy;
  }
}

/** One set for each combination of users that occurs, so that thousands of requests share a few sets. */
export class TileUserSetSet extends ReadonlySortedArray<TileUserSet> {
  private readonly scratch = new TileUserSet();

  constructor() {
    super(compareUserSets);
  }

  /** Returns the set of this one user. */
  getForUser(user: TileUser): ReadonlyTileUserSet {
    for (const set of this._array) if (set.length === 1 && set.get(0) === user) return set;
    return this.add(new TileUserSet(user));
  }

  /** Returns the set of `users` together with `user`. */
  getTileUserSet(user: TileUser, users?: ReadonlyTileUserSet): ReadonlyTileUserSet {
    if (!users || users.isEmpty) return this.getForUser(user);
    this.scratch.copyFrom(users);
    this.scratch.insert(user);
    const set = this.findEqual(this.scratch) ?? this.add(this.scratch.clone());
    this.scratch.clear();
    return set;
  }

  /** Empties all sets, so that whatever holds one has no users any more, and forgets them. */
  clearAll(): void {
    for (const set of this._array) set.clear();
    this._clear();
  }

  /** Forgets all sets, and leaves them as they are. */
  clear(): void {
    this._clear();
  }

  /** Removes the user from all sets. */
  forgetUser(user: TileUser): void {
    const sets = this._extractArray();
    for (const set of sets) {
      set.remove(user);
      // Two sets may have become equal: the first is found from now on, the other stays with those who hold it.
      if (!set.isEmpty && !this.contains(set)) this.add(set);
    }
  }

  private add(set: TileUserSet): TileUserSet {
    const { index } = lowerBoundOfEquivalent(this._array, (other) => compareUserSets(set, other));
    this._array.splice(index, 0, set);
    return set;
  }
}

/** The sets of users that tile requests have. */
export class UniqueTileUserSets {
  /** The set without users. */
  static readonly emptySet: ReadonlyTileUserSet = new TileUserSet();
  private readonly sets = new TileUserSetSet();

  /** Returns the set of `users` together with `user`. */
  getTileUserSet(user: TileUser, users?: ReadonlyTileUserSet): ReadonlyTileUserSet {
    return this.sets.getTileUserSet(user, users);
  }

  /** Empties all sets and forgets them. */
  clearAll(): void {
    this.sets.clearAll();
  }

  /** Forgets all sets, and leaves them as they are. */
  clear(): void {
    this.sets.clear();
  }

  /** Removes the user from all sets. */
  remove(user: TileUser): void {
    this.sets.forgetUser(user);
  }
}
