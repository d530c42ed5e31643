import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { DaxelError } from "#core/errors/DaxelError.ts";
import { VarnixsErrorScope } from "./AccessTokenAdapter.ts";
import type { Changeset } from "./ChangesetOperations.ts";
import { take } from "./EntityListIterator.ts";
import type { VarnixScopedOperationParams } from "./OperationsBase.ts";
import { ChangesetOrderByProperty, OrderByOperator } from "./VarnixsApiUrlFormatter.ts";
import type { VarnixsClient } from "./VarnixsClient.ts";
import { VarnixsErrorCode, VarnixsErrorImpl } from "./VarnixsError.ts";

/** What views and tools ask of the hub. */
export class FrontendVarnixsAccess {
  readonly client: VarnixsClient;

  constructor(client: VarnixsClient) {
    this.client = client;
  }

  /** The changeset that a named version marks. Of several versions of the name, the first one counts. */
  async getNamedVersionChangeset(
    params: VarnixScopedOperationParams,
    versionName: string,
  ): Promise<ChangesetIdWithIndex> {
    const versions = this.client.namedVersions.getMinimalList({ ...params, urlParams: { name: versionName } });
    const [version] = await translateErrors(take(versions, 1));
    if (version?.changesetId) return { id: version.changesetId, index: version.changesetIndex ?? undefined };
    return DaxelError.throwError({
      daxelErrorId: { scope: VarnixsErrorScope, key: VarnixsErrorCode.NamedVersionNotFound },
      message: `Named version ${versionName} not found`,
    });
  }

  /** `undefined` for a model without changesets. */
  async getLatestChangeset(params: VarnixScopedOperationParams): Promise<Changeset | undefined> {
    const order = { property: ChangesetOrderByProperty.Index, operator: OrderByOperator.Descending };
    const urlParams = { $top: 1, $orderBy: order };
    const [latest] = await translateErrors(take(this.client.changesets.getMinimalList({ ...params, urlParams }), 1));
    return latest;
  }
}

/** Gives failures of the hub the identity by which other code tells them apart. */
async function translateErrors<T>(reading: Promise<T>): Promise<T> {
  try {
    return await reading;
  } catch (error) {
    if (!(error instanceof VarnixsErrorImpl)) throw error;
    const { code: key, message, statusCode } = error;
    return DaxelError.throwError({
      daxelErrorId: { scope: VarnixsErrorScope, key },
      message,
      metadata: { statusCode },
    });
  }
}
