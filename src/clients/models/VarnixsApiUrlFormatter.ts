/**
 * Builds the hub's addresses from one base address, and takes ids out of links that the hub sends.
 * Addresses within a model are built on that of the model, with ids percent-encoded, and lists add
 * a query string. The parsing methods do the reverse: they read the last three segments of a path
 * and decode them. Nothing is sent or changed here, so the methods can be called in any order.
 */
export const OrderByOperator = { Ascending: "asc", Descending: "desc" } as const;
export type OrderByOperator = (typeof OrderByOperator)[keyof typeof OrderByOperator];

export const ChangesetOrderByProperty = { Index: "index" } as const;

/**
 * Without an operator only the property is written, and the direction is left to the hub.
 */
export interface OrderBy {
  readonly property: string;
  readonly operator?: OrderByOperator;
}

type UrlParameter = string | number | boolean | OrderBy | readonly OrderBy[] | null | undefined;

/** The query of a list, by names such as "$top". */
export type UrlParameters = Readonly<Record<string, UrlParameter>>;

interface VarnixIdParam {
  readonly varnixId: string;
}

/** Names a changeset by its id or its index. */
export type ChangesetIdOrIndex = { readonly changesetId: string } | { readonly changesetIndex: number };

/** Writes the addresses of the model hub, and reads those that it sends. */
export class VarnixsApiUrlFormatter {
  /**
   * Must not end in a slash, because the methods add their own. It is itself the address of the
   * list and the one for creating.
   */
  private readonly baseUrl: string;

  constructor(baseUrl: string) {
    this.baseUrl = baseUrl;
  }

  getVarnixListUrl({ urlParams }: { readonly urlParams?: UrlParameters } = {}): string {
    return `${this.baseUrl}${this.formQueryString(urlParams)}`;
  }

  getCreateVarnixUrl(): string {
    return this.baseUrl;
  }

  getSingleVarnixUrl({ varnixId }: VarnixIdParam): string {
    return `${this.baseUrl}/${encodeURIComponent(varnixId)}`;
  }

  getCreateVarnixOperationDetailsUrl(arg: VarnixIdParam): string {
    return `${this.getSingleVarnixUrl(arg)}/createoperation`;
  }

  getUserPermissionsUrl(arg: VarnixIdParam): string {
    return `${this.getSingleVarnixUrl(arg)}/permissions`;
  }

  getSingleUserUrl({ userId, ...arg }: VarnixIdParam & { readonly userId: string }): string {
    return `${this.getSingleVarnixUrl(arg)}/users/${encodeURIComponent(userId)}`;
  }

  getNamedVersionListUrl({ urlParams, ...arg }: VarnixIdParam & { readonly urlParams?: UrlParameters }): string {
    return `${this.getSingleVarnixUrl(arg)}/namedversions${this.formQueryString(urlParams)}`;
  }

  getSingleNamedVersionUrl({ namedVersionId, ...arg }: VarnixIdParam & { readonly namedVersionId: string }): string {
    return `${this.getSingleVarnixUrl(arg)}/namedversions/${encodeURIComponent(namedVersionId)}`;
  }

  getChangesetListUrl({ urlParams, ...arg }: VarnixIdParam & { readonly urlParams?: UrlParameters }): string {
    return `${this.getSingleVarnixUrl(arg)}/changesets${this.formQueryString(urlParams)}`;
  }

  getSingleChangesetUrl({ varnixId, ...changeset }: VarnixIdParam & ChangesetIdOrIndex): string {
    // The presence of the key decides, not its value, so an object that names an index must not
    // carry a changesetId key at all. Index 0 is written as "0".
    const idOrIndex = "changesetId" in changeset ? changeset.changesetId : String(changeset.changesetIndex);
    return `${this.getSingleVarnixUrl({ varnixId })}/changesets/${encodeURIComponent(idOrIndex)}`;
  }

  /** The checkpoint of a named version, else of a changeset, else the one with which new copies begin. */
  getCheckpointUrl({
    namedVersionId,
    changesetId,
    changesetIndex,
    ...arg
  }: VarnixIdParam & {
    readonly namedVersionId?: string;
    readonly changesetId?: string;
    readonly changesetIndex?: number;
  }): string {
    // An empty changesetId counts as none, so the index is used: "" with index 5 gives
    // "changesets/5/checkpoint".
    const changeset = changesetId || changesetIndex;
    // A named version wins even if a changeset is given too.
    const parent = namedVersionId
      ? `namedversions/${encodeURIComponent(namedVersionId)}`
      : changeset === undefined || changeset === ""
        ? "briefcases"
        : `changesets/${encodeURIComponent(changeset)}`;
    return `${this.getSingleVarnixUrl(arg)}/${parent}/checkpoint`;
  }

  /** Begins with "?", unless there is nothing to write. */
  formQueryString(urlParams: UrlParameters = {}): string {
    // Zero, false and the empty string are written; only undefined and null are left out. For
    // example { $top: 1, $orderBy: { property: "index", operator: "desc" } } gives
    // "?$top=1&$orderBy=index%20desc". Names are written without encoding, so they must be fit for
    // a query.
    const pairs = Object.entries(urlParams)
      .filter(([, value]) => value !== undefined && value !== null)
      .map(([name, value]) => `${name}=${encodeURIComponent(this.stringify(value))}`);
    return pairs.length > 0 ? `?${pairs.join("&")}` : "";
  }

  stringify(value: UrlParameter): string {
    // Null has the type "object" too, and the "in" below would throw on it.
    if (typeof value !== "object" || value === null) return String(value);
    // A single criterion has a property and is put into an array; an array of criteria has none
    // and goes on as it is.
    return this.stringifyOrderByParameterValue("property" in value ? [value] : value);
  }

  stringifyOrderByParameterValue(criteria: readonly OrderBy[]): string {
    // Criteria keep their order, as in "index desc,name".
    return criteria.map(({ property, operator }) => (operator ? `${property} ${operator}` : property)).join(",");
  }

  /** Reads ".../varnixs/{varnixId}/users/{userId}". */
  parseUserUrl(url: string): { readonly varnixId: string; readonly userId: string } {
    // The gap skips the segment "users", which is not checked.
    const [varnixId, , userId] = readLastSegments(url);
    return { varnixId, userId };
  }

  /** Reads ".../varnixs/{varnixId}/changesets/{idOrIndex}". */
  parseChangesetUrl(url: string): VarnixIdParam & ChangesetIdOrIndex {
    const [varnixId, , idOrIndex] = readLastSegments(url);
    return { varnixId, ...this.parseChangesetIdOrIndex(idOrIndex) };
  }

  /** A short text of digits is an index, all else an id: ids have 40 characters. */
  parseChangesetIdOrIndex(text: string): ChangesetIdOrIndex {
    // "12" gives index 12, while 40 digits in a row are still an id. Text with any other
    // character, such as "1a", is an id as well.
    return /^\d{1,39}$/.test(text) ? { changesetIndex: Number.parseInt(text, 10) } : { changesetId: text };
  }
}

/**
 * Needs an absolute address, as the URL constructor throws on others. Query and fragment are
 * ignored, but a slash at the end would count as an empty last segment and shift the parts.
 */
function readLastSegments(url: string): readonly string[] {
  const { pathname } = new URL(url);
  // Splits before decoding, so that an encoded slash within an id doesn't divide it.
  return pathname.split("/").slice(-3).map(decodeURIComponent);
}
