import type { UserRecord } from "./hubRecords.ts";
import { OperationsBase, type VarnixScopedOperationParams } from "./OperationsBase.ts";

/** The people who work with a model, and what the signed-in one may do. */
export class UserOperations extends OperationsBase {
  async getSingle({
    varnixId,
    userId,
    ...params
  }: VarnixScopedOperationParams & { readonly userId: string }): Promise<UserRecord> {
    const url = this.options.urlFormatter.getSingleUserUrl({ varnixId, userId });
    const { user } = await this.sendGetRequest({ ...params, url });
    return user as UserRecord;
  }
}

export class UserPermissionOperations extends OperationsBase {
  /** The model's own permissions where it has any, else those of its project. */
  async get({
    varnixId,
    ...params
  }: VarnixScopedOperationParams): Promise<{ readonly permissions: readonly string[] }> {
    const url = this.options.urlFormatter.getUserPermissionsUrl({ varnixId });
    return (await this.sendGetRequest({ ...params, url })) as { readonly permissions: readonly string[] };
  }
}
