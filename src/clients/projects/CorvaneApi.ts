import type { CheckpointRecord, VarnixRecord } from "#clients/models/hubRecords.ts";
import { getAcceptHeader } from "#clients/request/buildHeaders.ts";
import {
  type CorvaneErrorBody,
  CorvaneRequestError,
  extractCorvaneErrorBody,
  NoAccessTokenError,
  NotAuthorizedError,
} from "#clients/request/CorvaneRequestError.ts";
import type { Send, SendOptions, ServiceName } from "#clients/request/Send.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AccessControlClient } from "./AccessControlClient.ts";
import { type Daxel, type DaxelRecord, toDaxel } from "./DaxelRecord.ts";

/** The sub-class of projects; "" means every sub-class. */
export const DEFAULT_SEARCH_SUBCLASS = "Project";
export const DEFAULT_SEARCH_ORDER_BY = "displayName asc";
export const DEFAULT_SEARCH_PAGE_SIZE = 100;
export const RATE_LIMIT_ERROR_CODE = "ratelimitexceeded";

export interface CorvaneApiProps {
  readonly send: Send;
  getAccessToken(): Promise<string>;
  /** Gives the text of a key of the product, or the fallback. */
  translate(key: string, fallback: string): string;
  /** Asks the backend how many bytes a download has. */
  getFileSizeFromUrl(url: string): Promise<number>;
  /** Signing in is left out: that nobody is signed in is no error. */
  readonly skipsLogin?: boolean;
}

export interface CorvaneRequestOptions extends Pick<SendOptions, "method" | "accessToken" | "contentType" | "headers"> {
  /** "v1" unless given. */
  readonly acceptHeaderVersion?: "v1" | "v2";
  readonly body?: string;
  readonly signal?: AbortSignal;
}

export interface SearchDaxelsOptions {
  readonly filter?: { readonly searchText?: string; readonly subClass?: string };
  /** A property and a direction, as in "displayName desc". */
  readonly orderBy?: string;
  readonly top?: number;
  readonly skip?: number;
}

export interface BaselineVarnixProps {
  readonly baselineFileSize: number;
  readonly daxelId: string;
  readonly name: string;
  readonly description?: string;
}

/** Projects, rights and files of models: what the page asks of the cloud's public interface. */
export class CorvaneApi {
  private readonly props: CorvaneApiProps;
  private readonly accessControl: AccessControlClient;

  constructor(props: CorvaneApiProps) {
    this.props = props;
    this.accessControl = new AccessControlClient(props.send);
  }

  /** The answer of the public interface at a path, which begins with "/". */
  queryCorvaneApi<T>(endpoint: string, options?: CorvaneRequestOptions): Promise<T> {
    return this.queryCorvaneUrl<T>(endpoint, options);
  }

  /** Like `queryCorvaneApi`, with a full address, which has to be one of a known service. */
  queryCorvaneUrl<T>(url: string, options: CorvaneRequestOptions = {}, service: ServiceName = "api"): Promise<T> {
    return this.query(service, url, options, async (response) => (await response.json()) as T);
  }

  async searchDaxels(options: SearchDaxelsOptions = {}): Promise<{ readonly daxels: readonly DaxelRecord[] }> {
    const path = `/daxels${buildQueryParams(options)}`;
    Logger.logTrace(LogCategory.Frontend, `Fetching projects from ${path}`);
    const answer = await this.queryCorvaneApi<{ daxels: DaxelRecord[] }>(path);
    Logger.logTrace(LogCategory.Frontend, `Fetched ${answer.daxels.length} projects`);
    return answer;
  }

  /** `undefined` for a project that was deleted, or that the user may not see any more. */
  async fetchDaxel(daxelId: string): Promise<Daxel | undefined> {
    return this.findDaxel(`/daxels/${encodeURIComponent(daxelId)}`, "DaxelNotFound");
  }

  /** The organisation that a project belongs to, if any. */
  async fetchAccountDaxel(daxelId: string): Promise<Daxel | undefined> {
    return this.findDaxel(`/daxels/${encodeURIComponent(daxelId)}/account`, "AccountNotFound");
  }

  /** Any other failure than this one is thrown: it says nothing of the project. */
  private async findDaxel(path: string, absence: string): Promise<Daxel | undefined> {
    try {
      return toDaxel((await this.queryCorvaneApi<{ readonly daxel: DaxelRecord }>(path)).daxel);
    } catch (error) {
      if (error instanceof CorvaneRequestError && error.errorBody?.code === absence) return undefined;
      throw error;
    }
  }

  /** What the signed-in user may do in a project, by names such as "varnixs_write". */
  async fetchDaxelPermissions(daxelId: string): Promise<readonly string[]> {
    const accessToken = await this.expectAccessToken();
    const { data = [] } = await this.accessControl.permissions.getDaxelPermissionsAsync(accessToken, daxelId);
    Logger.logTrace(LogCategory.Frontend, "Project permissions", { daxelId, permissions: data });
    return data;
  }

  /** Whether the user may make projects. */
  async fetchDaxelCreationPermission(): Promise<{ readonly isAuthorized: boolean }> {
    try {
      return await this.queryCorvaneUrl("/api/v3/provisions/authorizationinformation", {}, "provisionApiUrl");
    } catch (error) {
      if (!(error instanceof NotAuthorizedError)) throw error;
      Logger.logTrace(LogCategory.Frontend, "fetchDaxelCreationPermission: 401 Unauthorized");
      return { isAuthorized: false };
    }
  }

  async createVarnixFromBaselineFile({
    baselineFileSize,
    daxelId,
    name,
    description,
  }: BaselineVarnixProps): Promise<VarnixRecord> {
    const { varnix } = await this.queryCorvaneApi<{ varnix: VarnixRecord }>("/varnixs", {
      method: "POST",
      acceptHeaderVersion: "v2",
      contentType: "application/json",
      body: JSON.stringify({
        daxelId,
        name,
        ...(description && { description }),
        creationMode: "fromBaseline",
        baselineFile: { size: baselineFileSize },
      }),
    });
    return varnix;
  }

  /** The file with which a new copy of a model begins; with its size when `fetchFileSize` is set. */
  async getBriefcaseCheckpoint(
    varnixId: string,
    { accessToken, fetchFileSize = false }: { readonly accessToken?: string; readonly fetchFileSize?: boolean } = {},
  ): Promise<CheckpointRecord & { readonly fileSize?: number }> {
    assertVarnixIdIsValid(varnixId);
    const path = `/varnixs/${varnixId}/briefcases/checkpoint`;
    const options = { acceptHeaderVersion: "v2", accessToken } as const;
    const { checkpoint } = await this.queryCorvaneApi<{ checkpoint: CheckpointRecord }>(path, options);
    const address = checkpoint._links?.download?.href;
    if (!fetchFileSize || !address) return checkpoint;
    return { ...checkpoint, fileSize: await this.props.getFileSizeFromUrl(address) };
  }

  /** Where the file with which a new copy begins is, and how large: what a model in another project can be made of. */
  async getBriefcaseCheckpointBaselineFileInfo(
    varnixId: string,
    { accessToken }: { readonly accessToken?: string } = {},
  ): Promise<{ readonly downloadUrl: string; readonly fileSize: number }> {
    const checkpoint = await this.getBriefcaseCheckpoint(varnixId, { accessToken, fetchFileSize: true });
    const { _links: links, fileSize } = checkpoint;
    const downloadUrl = links?.download?.href;
    if (!downloadUrl)
      throw new CorvaneError(
        VarnixStatus.NotFound,
        "Briefcase checkpoint does not have a downloadable baseline file. User may need varnixs_read permission.",
        { varnixId },
      );
    if (!fileSize)
      throw new CorvaneError(CorvaneStatus.ERROR, "Briefcase checkpoint file does not have a file size.", { varnixId });
    return { downloadUrl, fileSize };
  }

  /** The bytes of a picture of the model. */
  async getVarnixThumbnail({
    accessToken,
    varnixId,
    size,
    signal,
  }: {
    readonly accessToken?: string;
    readonly varnixId: string;
    /** Such as "small". */
    readonly size?: string;
    readonly signal?: AbortSignal;
  }): Promise<ArrayBuffer> {
    assertVarnixIdIsValid(varnixId);
    const path = `/varnixs/${varnixId}/thumbnail${size ? `?${new URLSearchParams({ size })}` : ""}`;
    const options = { acceptHeaderVersion: "v2", accessToken, signal } as const;
    return this.query("api", path, options, (response) => response.arrayBuffer());
  }

  private async query<T>(
    service: ServiceName,
    path: string,
    { acceptHeaderVersion = "v1", ...options }: CorvaneRequestOptions,
    read: (response: Response) => Promise<T>,
  ): Promise<T> {
    const response = await this.props.send(service, path, { ...options, accept: getAcceptHeader(acceptHeaderVersion) });
    if (response.ok) return read(response);
    if (response.status === 401) throw new NotAuthorizedError();
    let body: unknown;
    try {
      body = await response.json();
    } catch (error) {
      return this.handleApiError(error);
    }
    return this.handleApiError(undefined, response, extractCorvaneErrorBody(body));
  }

  /** Throws what went wrong, in words for people. */
  handleApiError(cause?: unknown, response?: Response, errorBody?: CorvaneErrorBody): never {
    const { translate } = this.props;
    const isRateLimit = errorBody?.code?.toLowerCase() === RATE_LIMIT_ERROR_CODE;
    const message = isRateLimit
      ? translate("corvaneApiService.rateLimitExceeded", "Rate limit exceeded.")
      : (errorBody?.message ?? translate("corvaneApiService.fetchError", "The service can't be reached."));
    throw new CorvaneRequestError({ message, response, cause, errorBody });
  }

  /** Returns whether the error only says that nobody is signed in. Then it is logged, and the caller stops quietly. */
  maybeLogAndSuppressCorvaneApiError(error: unknown, context: string): boolean {
    if (!(error instanceof NoAccessTokenError)) return false;
    if (this.props.skipsLogin) Logger.logInfo(LogCategory.Frontend, `${context}: no access token, skipping`);
    else Logger.logError(LogCategory.Frontend, `${context}: no access token`, { error: error.message });
    return true;
  }

  private async expectAccessToken(): Promise<string> {
    const accessToken = await this.props.getAccessToken();
    if (!accessToken) throw new NoAccessTokenError();
    return accessToken;
  }
}

/** The query of a search for projects. */
export function buildQueryParams({ filter, orderBy, top, skip }: SearchDaxelsOptions): string {
  const params = new URLSearchParams();
  if (filter?.searchText) params.set("$search", filter.searchText);
  params.set("subClass", filter?.subClass ?? DEFAULT_SEARCH_SUBCLASS);
  params.set("$orderby", orderBy ?? DEFAULT_SEARCH_ORDER_BY);
  params.set("$top", String(top ?? DEFAULT_SEARCH_PAGE_SIZE));
  if (skip) params.set("$skip", String(skip));
  return `?${params}`;
}

/** Ids become parts of addresses. */
export function assertVarnixIdIsValid(varnixId: string): void {
  if (!Guid.isGuid(varnixId)) throw new TypeError(`"${varnixId}" is no id of a model: a GUID is due`);
}
