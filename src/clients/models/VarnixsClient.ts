import { HttpClientRetryPolicy, type RetryPolicy } from "#clients/request/RetryPolicy.ts";
import type { Send } from "#clients/request/Send.ts";
import { ChangesetOperations } from "./ChangesetOperations.ts";
import { NamedVersionOperations } from "./NamedVersionOperations.ts";
import { UserOperations, UserPermissionOperations } from "./UserOperations.ts";
import { VarnixInitialization } from "./VarnixInitialization.ts";
import { VarnixOperations } from "./VarnixOperations.ts";
import { VarnixsApiUrlFormatter } from "./VarnixsApiUrlFormatter.ts";

export interface VarnixsClientOptions {
  readonly send: Send;
  readonly api: {
    /** The address of the models: that of the cloud's interface followed by "/varnixs". */
    readonly baseUrl: string;
    /** The version in the media type of the answers; "daxel-platform.v2" unless given. */
    readonly version?: string;
  };
  readonly urlFormatter?: VarnixsApiUrlFormatter;
  readonly retryPolicy?: RetryPolicy;
}

/** The model hub as a list of models with their history. Their files are the backend's. */
export class VarnixsClient {
  readonly varnixs: VarnixOperations;
  readonly changesets: ChangesetOperations;
  readonly namedVersions: NamedVersionOperations;
  readonly users: UserOperations;
  readonly userPermissions: UserPermissionOperations;
  /** How new models are being made. */
  readonly operations: VarnixInitialization;

  constructor({ send, api, urlFormatter, retryPolicy = new HttpClientRetryPolicy() }: VarnixsClientOptions) {
    const { baseUrl, version = "daxel-platform.v2" } = api;
    const options = { send, version, retryPolicy, urlFormatter: urlFormatter ?? new VarnixsApiUrlFormatter(baseUrl) };
    this.users = new UserOperations(options);
    this.userPermissions = new UserPermissionOperations(options);
    this.operations = new VarnixInitialization(options);
    this.varnixs = new VarnixOperations(options, this.users, this.operations);
    this.changesets = new ChangesetOperations(options, this.varnixs);
    this.namedVersions = new NamedVersionOperations(options, this.varnixs, this.changesets);
  }
}
