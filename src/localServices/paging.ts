import type { Query } from "./createRequestListener.ts";

export interface Listing<T> {
  /** What is on the page that was asked for. */
  readonly page: readonly T[];
  /** How many there are in all. */
  readonly count: number;
  /** For the answer: leads to the next page while there is one. */
  readonly links: { readonly _links: { readonly next?: { readonly href: string } } };
}

interface Texts {
  readonly [name: string]: unknown;
}

/** How many records a page of a list has at most. */
const maxPage = 1000;

/**
 * Searches, sorts and cuts a list as the query says. `searched` names the members in which the search text may stand;
 * by these and by `sorted` people can sort. Without an order, the list stays as it is.
 */
export function listRecords<T extends object>(
  records: readonly T[],
  query: Query,
  address: URL,
  searched: readonly (keyof T & string)[],
  sorted: readonly (keyof T & string)[] = [],
): Listing<T> {
  const read = (record: T, name: string) => String((record as Texts)[name] ?? "");
  const text = query.get("$search")?.trim().toLocaleLowerCase();
  const found = text
    ? records.filter((record) => searched.some((name) => read(record, name).toLocaleLowerCase().includes(text)))
    : [...records];
  const [property, direction] = (query.get("$orderBy") ?? "").trim().split(/\s+/);
  const key = [...searched, ...sorted].find((name) => name.toLowerCase() === property.toLowerCase());
  if (key) {
    const sign = direction?.toLowerCase() === "desc" ? -1 : 1;
    const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });
    found.sort((a, b) => sign * compare(read(a, key), read(b, key)));
  }
  const top = query.getNumber("$top", 100, 1, maxPage);
  const skip = query.getNumber("$skip", 0);
  const end = skip + top;
  const links = end < found.length ? { next: { href: getNextAddress(address, top, end) } } : {};
  return { page: found.slice(skip, end), count: found.length, links: { _links: links } };
}

function getNextAddress(address: URL, top: number, skip: number): string {
  const next = new URL(address);
  next.searchParams.set("$top", String(top));
  next.searchParams.set("$skip", String(skip));
  return next.href;
}
