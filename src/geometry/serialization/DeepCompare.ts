/** How many values of each kind were met. */
export interface TypeCounts {
  numbers: number;
  arrays: number;
  functions: number;
  objects: number;
  strings: number;
  booleans: number;
  undefined: number;
}

function createTypeCounts(): TypeCounts {
  return { numbers: 0, arrays: 0, functions: 0, objects: 0, strings: 0, booleans: 0, undefined: 0 };
}

/** Compares JSON values, such as written geometry, with a tolerance for numbers, and tells where they differ. */
export class DeepCompare {
  /** How far numbers may be apart, as a part of their size. The last one given to `compare` stays. */
  numberRelTol: number;
  /** What differs: a message, the two values, and then the names and indices that lead there, the innermost first. */
  errorTracker: (string | number)[] = [];
  typeCounts: TypeCounts = createTypeCounts();
  /** How often each name of a member was met. */
  propertyCounts: Record<string, number> = {};

  constructor(numberRelTol: number = 1.0e-12) {
    this.numberRelTol = numberRelTol;
  }

  /** Starts with empty counts. Objects must have the same members, in any order. */
  compare(a: unknown, b: unknown, tolerance?: number): boolean {
    if (tolerance !== undefined) this.numberRelTol = tolerance;
    this.errorTracker = [];
    this.typeCounts = createTypeCounts();
    this.propertyCounts = Object.create(null) as Record<string, number>;
    return this.compareInternal(a, b);
  }

  compareNumber(a: number, b: number): boolean {
    if (a === b || Math.abs(b - a) < this.numberRelTol * (1 + Math.abs(a) + Math.abs(b))) return this.announce(true);
    return this.fail(a, b, "Mismatched values");
  }

  /** Every verdict on a part passes here. */
  protected announce(isSame: boolean): boolean {
    return isSame;
  }

  private fail(a: string | number, b: string | number, problem: string): boolean {
    this.errorTracker.unshift(a, b);
    this.errorTracker.unshift(`In ${this.errorTracker.at(-1)} property: ${problem}`);
    return this.announce(false);
  }

  private compareInternal(a: unknown, b: unknown): boolean {
    const kind = kindOf(a);
    this.typeCounts[kind]++;
    if (kind !== kindOf(b)) return this.fail(describe(a), describe(b), "Mismatched types");
    if (typeof a === "number" && typeof b === "number") return this.compareNumber(a, b);
    if (Array.isArray(a) && Array.isArray(b)) {
      if (a.length !== b.length) return this.fail(a.length, b.length, "Mismatched array lengths");
      return this.announce(a.every((value, i) => this.compareMember(i, value, b[i])));
    }
    if (kind === "objects") return this.compareObjects(a as Record<string, unknown>, b as Record<string, unknown>);
    return a === b ? this.announce(true) : this.fail(describe(a), describe(b), "Mismatched values");
  }

  private compareObjects(a: Record<string, unknown>, b: Record<string, unknown>): boolean {
    const names = Object.keys(a);
    for (const name of names) this.propertyCounts[name] = (this.propertyCounts[name] ?? 0) + 1;
    const isSameSet = names.length === Object.keys(b).length && names.every((name) => Object.hasOwn(b, name));
    if (!isSameSet) return this.fail(names.join(), Object.keys(b).join(), "Mismatched members");
    return this.announce(names.every((name) => this.compareMember(name, a[name], b[name])));
  }

  private compareMember(name: string | number, a: unknown, b: unknown): boolean {
    this.errorTracker.unshift(name);
    if (!this.compareInternal(a, b)) return false;
    this.errorTracker.shift();
    return true;
  }
}

function kindOf(value: unknown): keyof TypeCounts {
  if (value === undefined || value === null) return "undefined";
  if (Array.isArray(value)) return "arrays";
  return `${typeof value as "number" | "function" | "object" | "string" | "boolean"}s`;
}

function describe(value: unknown): string | number {
  return typeof value === "number" ? value : String(value);
}
