/*
 * Lists, reads, creates and updates the named versions of one model. The list yields the hub's
 * records as they are, while the other calls add getCreator and getChangeset to the record in the
 * answer. These two follow the record's links only when called, through the model operations and
 * the changeset operations, and reuse the authorization and headers of the call that gave the
 * version.
 */
import type { Changeset, ChangesetOperations } from "./ChangesetOperations.ts";
import { type EntityListIterator, EntityListIteratorImpl } from "./EntityListIterator.ts";
import type { NamedVersionRecord, UserRecord } from "./hubRecords.ts";
import {
  type AuthorizationParam,
  type OperationOptions,
  OperationsBase,
  PreferReturn,
  type VarnixScopedOperationParams,
} from "./OperationsBase.ts";
import type { VarnixOperations } from "./VarnixOperations.ts";
import type { UrlParameters } from "./VarnixsApiUrlFormatter.ts";

export interface NamedVersion extends NamedVersionRecord {
  getCreator(): Promise<UserRecord | undefined>;
  /** The last one that is in the version. */
  getChangeset(): Promise<Changeset | undefined>;
}

type VersionParams = VarnixScopedOperationParams & { readonly namedVersionId: string };

/** The states of a model that people have given names. */
export class NamedVersionOperations extends OperationsBase {
  private readonly varnixs: VarnixOperations;
  private readonly changesets: ChangesetOperations;

  constructor(options: OperationOptions, varnixs: VarnixOperations, changesets: ChangesetOperations) {
    super(options);
    this.varnixs = varnixs;
    this.changesets = changesets;
  }

  getMinimalList({
    varnixId,
    urlParams,
    ...params
  }: VarnixScopedOperationParams & { readonly urlParams?: UrlParameters }): EntityListIterator<NamedVersionRecord> {
    return new EntityListIteratorImpl(() =>
      this.getEntityCollectionPage({
        ...params,
        url: this.options.urlFormatter.getNamedVersionListUrl({ varnixId, urlParams }),
        preferReturn: PreferReturn.Minimal,
        // The records stay without getCreator and getChangeset; whoever needs these reads the
        // version with getSingle.
        entityCollectionAccessor: ({ namedVersions }) => namedVersions as readonly NamedVersionRecord[],
      }),
    );
  }

  async getSingle({ varnixId, namedVersionId, ...params }: VersionParams): Promise<NamedVersion> {
    const url = this.options.urlFormatter.getSingleNamedVersionUrl({ varnixId, namedVersionId });
    return this.withCallbacks(await this.sendGetRequest({ ...params, url }), params);
  }

  async create({
    varnixId,
    namedVersionProperties: { name, description, changesetId },
    ...params
  }: VarnixScopedOperationParams & {
    readonly namedVersionProperties: {
      readonly name: string;
      readonly description?: string;
      readonly changesetId?: string;
    };
  }): Promise<NamedVersion> {
    const url = this.options.urlFormatter.getNamedVersionListUrl({ varnixId });
    // Naming the fields keeps others of a larger object out of the request. JSON.stringify drops
    // those that are undefined, so with only a name given the body holds only the name.
    const body = { name, description, changesetId };
    return this.withCallbacks(await this.sendPostRequest({ ...params, url, body }), params);
  }

  async update({
    varnixId,
    namedVersionId,
    namedVersionProperties: { name, description, state },
    ...params
  }: VersionParams & {
    readonly namedVersionProperties: Partial<Pick<NamedVersionRecord, "name" | "description" | "state">>;
  }): Promise<NamedVersion> {
    const url = this.options.urlFormatter.getSingleNamedVersionUrl({ varnixId, namedVersionId });
    // A field that is not given is left out of the PATCH body, whereas an empty description is
    // sent as an empty string.
    const body = { name, description, state };
    return this.withCallbacks(await this.sendPatchRequest({ ...params, url, body }), params);
  }

  private withCallbacks(body: Readonly<Record<string, unknown>>, params: AuthorizationParam): NamedVersion {
    const namedVersion = body.namedVersion as NamedVersionRecord;
    // Without _links both are undefined, and both methods then resolve to undefined without a
    // request.
    const { creator, changeset } = namedVersion._links ?? {};
    return {
      ...namedVersion,
      getCreator: () => this.varnixs.getCreator({ ...params, creatorLink: creator }),
      // The link alone says which changeset to read: a path ending in "/varnixs/m1/changesets/12"
      // leads to index 12 of model m1. Because the function is async, an address that can't be
      // parsed rejects the promise instead of throwing at the caller.
      getChangeset: async () =>
        changeset
          ? this.changesets.getSingle({ ...params, ...this.options.urlFormatter.parseChangesetUrl(changeset.href) })
          : undefined,
    };
  }
}
