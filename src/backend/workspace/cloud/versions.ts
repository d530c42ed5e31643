/** A semantic version. The identifiers after the hyphen are numbers where they look like one. */
interface Version {
  readonly numbers: readonly [major: number, minor: number, patch: number];
  readonly prerelease: readonly (number | string)[];
}

/** Which part of a version is raised. The "pre" ones begin or continue a pre-release. */
export type VersionType = "major" | "minor" | "patch" | "premajor" | "preminor" | "prepatch" | "prerelease";

interface Comparator {
  readonly operator: string;
  readonly version: Version;
}

const identifiers = String.raw`[\da-z-]+(?:\.[\da-z-]+)*`;
const versionPattern = new RegExp(
  String.raw`^[v=\s]*(\d+)\.(\d+)\.(\d+)(?:-?(${identifiers}))?(?:\+${identifiers})?$`,
  "i",
);
const part = String.raw`(?:\.(\d+|[x*]))?`;
const comparatorPattern = new RegExp(
  String.raw`^([<>]=?|=|[~^])?[v=]*(\d+|[x*])${part}${part}(?:-?(${identifiers}))?(?:\+${identifiers})?$`,
  "i",
);

/** The version in its plain form, or else the first version that stands in the text; nothing when there is no number. */
export function normalizeVersion(text: string): string | undefined {
  const version = parseVersion(text.trim());
  if (version) return formatVersion(version);
  const [, ...numbers] = /(?:^|\D)(\d{1,15})(?:\.(\d{1,15}))?(?:\.(\d{1,15}))?(?!\d)/.exec(text) ?? [];
  return numbers.length > 0 ? numbers.map((number) => Number(number ?? 0)).join(".") : undefined;
}

/**
 * The highest version within a range such as "^1.2", "1.x || >=3" or "*"; nothing when there is none. Pre-releases
 * only count when asked for, or when the range names one of the same version. Throws for a range that can't be read.
 */
export function findHighestVersion(
  versions: readonly string[],
  range: string,
  includePrerelease = false,
): string | undefined {
  const sets = range.split("||").map((text) => parseComparators(text, includePrerelease));
  let highest: { readonly version: Version; readonly text: string } | undefined;
  for (const text of versions) {
    const version = parseVersion(text);
    if (!version || !sets.some((set) => isWithin(version, set, includePrerelease))) continue;
    if (!highest || compareVersions(version, highest.version) > 0) highest = { version, text };
  }
  return highest?.text;
}

/** The next version; nothing for a text that is no version, or an identifier that no version can have. */
export function raiseVersion(text: string, type: VersionType, identifier?: string): string | undefined {
  const version = parseVersion(text);
  if (!version || (identifier !== undefined && !/^[\da-z-]+$/i.test(identifier))) return undefined;
  const { prerelease } = version;
  const [major, minor, patch] = version.numbers;
  const isPrerelease = prerelease.length > 0;
  const first = raisePrerelease([], identifier);
  const raised = (...numbers: [number, number, number]) => formatVersion({ numbers, prerelease: [] });
  const begun = (...numbers: [number, number, number]) => formatVersion({ numbers, prerelease: first });
  switch (type) {
    // The release that a pre-release led to comes next.
    case "major":
      return raised(isPrerelease && minor === 0 && patch === 0 ? major : major + 1, 0, 0);
    case "minor":
      return raised(major, isPrerelease && patch === 0 ? minor : minor + 1, 0);
    case "patch":
      return raised(major, minor, isPrerelease ? patch : patch + 1);
    case "premajor":
      return begun(major + 1, 0, 0);
    case "preminor":
      return begun(major, minor + 1, 0);
    case "prepatch":
      return begun(major, minor, patch + 1);
    case "prerelease":
      if (!isPrerelease) return begun(major, minor, patch + 1);
      return formatVersion({ ...version, prerelease: raisePrerelease(prerelease, identifier) });
    default:
      return undefined;
  }
}

function raisePrerelease(old: Version["prerelease"], identifier: string | undefined): Version["prerelease"] {
  if (identifier !== undefined && (old[0] !== identifier || typeof old[1] !== "number")) return [identifier, 0];
  const index = old.findLastIndex((entry) => typeof entry === "number");
  return index < 0 ? [...old, 0] : old.with(index, Number(old[index]) + 1);
}

function parseVersion(text: string): Version | undefined {
  const [, major, minor, patch, prerelease] = versionPattern.exec(text) ?? [];
  if (major === undefined) return undefined;
  return { numbers: [Number(major), Number(minor), Number(patch)], prerelease: parseIdentifiers(prerelease) };
}

function parseIdentifiers(text = ""): Version["prerelease"] {
  return text === "" ? [] : text.split(".").map((entry) => (/^\d+$/.test(entry) ? Number(entry) : entry));
}

function formatVersion({ numbers, prerelease }: Version): string {
  return numbers.join(".") + (prerelease.length > 0 ? `-${prerelease.join(".")}` : "");
}

function compareVersions(a: Version, b: Version): number {
  for (let i = 0; i < 3; i++) if (a.numbers[i] !== b.numbers[i]) return a.numbers[i] - b.numbers[i];
  // A release comes after its pre-releases.
  if (a.prerelease.length === 0 || b.prerelease.length === 0) return b.prerelease.length - a.prerelease.length;
  for (let i = 0; ; i++) {
    const [x, y] = [a.prerelease[i], b.prerelease[i]];
    if (x === undefined || y === undefined) return a.prerelease.length - b.prerelease.length;
    if (x === y) continue;
    // Numbers come before texts.
    if (typeof x !== typeof y) return typeof x === "number" ? -1 : 1;
    return x < y ? -1 : 1;
  }
}

function isWithin(version: Version, set: readonly Comparator[], includePrerelease: boolean): boolean {
  const isSame = ({ numbers }: Version) => numbers.join() === version.numbers.join();
  const isNamed = () => set.some((other) => other.version.prerelease.length > 0 && isSame(other.version));
  if (!set.every((comparator) => satisfies(version, comparator))) return false;
  return version.prerelease.length === 0 || includePrerelease || isNamed();
}

function satisfies(version: Version, { operator, version: limit }: Comparator): boolean {
  const order = compareVersions(version, limit);
  if (operator === "<") return order < 0;
  if (operator === ">") return order > 0;
  return operator === "<=" ? order <= 0 : operator === ">=" ? order >= 0 : order === 0;
}

/** Versions that satisfy all of these are within the range, which has no "||". */
function parseComparators(text: string, includePrerelease: boolean): Comparator[] {
  const range = text.trim();
  const [, from, to] = /^(\S+)\s+-\s+(\S+)$/.exec(range) ?? [];
  const texts = from ? [`>=${from}`, `<=${to}`] : range.replace(/([<>=~^])\s+/g, "$1").split(/\s+/);
  return texts.flatMap((comparator) => parseComparator(comparator || "*", includePrerelease));
}

function parseComparator(text: string, includePrerelease: boolean): Comparator[] {
  const match = comparatorPattern.exec(text);
  if (!match) throw new Error(`"${text}" is no range of versions`);
  const [, operator = "=", ...parts] = match;
  const given = parts.slice(0, 3).findIndex((number) => !/^\d+$/.test(number ?? "x"));
  /** How many of the three numbers are given. */
  const count = given < 0 ? 3 : given;
  const numbers = [0, 1, 2].map((index) => (index < count ? Number(parts[index]) : 0));
  const low: Version = {
    numbers: [numbers[0], numbers[1], numbers[2]],
    prerelease: count === 3 ? parseIdentifiers(parts[3]) : includePrerelease ? [0] : [],
  };
  /** Below all versions in which the number at this place, or one before it, is higher. */
  const below = (place: number): Comparator => {
    const next = numbers.map((number, index) => (index < place ? number : index === place ? number + 1 : 0));
    return { operator: "<", version: { numbers: [next[0], next[1], next[2]], prerelease: [0] } };
  };
  const from: Comparator = { operator: ">=", version: low };
  if (count === 0)
    return /^[<>]$/.test(operator) ? [{ operator: "<", version: { numbers: [0, 0, 0], prerelease: [0] } }] : [];
  if (operator === "~") return [from, below(Math.min(count - 1, 1))];
  if (operator === "^") {
    const firstUsed = numbers.findIndex((number) => number > 0);
    return [from, below(firstUsed < 0 ? count - 1 : firstUsed)];
  }
  if (count === 3) return [{ operator, version: low }];
  const upper = below(count - 1);
  if (operator === "=") return [from, upper];
  if (operator === ">") return [{ operator: ">=", version: { ...upper.version, prerelease: low.prerelease } }];
  if (operator === "<=") return [upper];
  return [operator === "<" ? { operator, version: { ...low, prerelease: [0] } } : from];
}
