/*
 * Reads the changesets of one model, as a list or singly, and gives each record a getCreator
 * method. Addresses come from the shared formatter and requests go through the base class. A list
 * sends nothing until someone iterates over it, and then one request for each page. The creator is
 * looked up only when getCreator is called, by way of the model operations, with the authorization
 * and headers of the call that gave the changeset.
 */
import { type EntityListIterator, EntityListIteratorImpl } from "./EntityListIterator.ts";
import type { ChangesetRecord, UserRecord } from "./hubRecords.ts";
import {
  type AuthorizationParam,
  type OperationOptions,
  OperationsBase,
  PreferReturn,
  type VarnixScopedOperationParams,
} from "./OperationsBase.ts";
import type { VarnixOperations } from "./VarnixOperations.ts";
import type { ChangesetIdOrIndex, UrlParameters } from "./VarnixsApiUrlFormatter.ts";

export interface Changeset extends ChangesetRecord {
  getCreator(): Promise<UserRecord | undefined>;
}

/** The history of a model. */
export class ChangesetOperations extends OperationsBase {
  private readonly varnixs: VarnixOperations;

  constructor(options: OperationOptions, varnixs: VarnixOperations) {
    super(options);
    this.varnixs = varnixs;
  }

  getMinimalList({
    varnixId,
    urlParams,
    ...params
  }: VarnixScopedOperationParams & { readonly urlParams?: UrlParameters }): EntityListIterator<Changeset> {
    return new EntityListIteratorImpl(() =>
      this.getEntityCollectionPage({
        ...params,
        url: this.options.urlFormatter.getChangesetListUrl({ varnixId, urlParams }),
        preferReturn: PreferReturn.Minimal,
        entityCollectionAccessor: ({ changesets }) =>
          (changesets as readonly ChangesetRecord[]).map((changeset) => this.withCreator(changeset, params)),
      }),
    );
  }

  async getSingle(params: VarnixScopedOperationParams & ChangesetIdOrIndex): Promise<Changeset> {
    // Only these two are kept for getCreator; the model and the changeset are already in the
    // address.
    const { authorization, headers } = params;
    const url = this.options.urlFormatter.getSingleChangesetUrl(params);
    const { changeset } = await this.sendGetRequest({ authorization, headers, url });
    return this.withCreator(changeset as ChangesetRecord, { authorization, headers });
  }

  private withCreator(changeset: ChangesetRecord, params: AuthorizationParam): Changeset {
    // A record without links leaves this undefined, and getCreator then resolves to undefined
    // without a request.
    const creatorLink = changeset._links?.creator;
    return { ...changeset, getCreator: () => this.varnixs.getCreator({ ...params, creatorLink }) };
  }
}
