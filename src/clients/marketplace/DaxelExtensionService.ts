import { CorrelationIdHttpHeader, NoAccessTokenError } from "#clients/request/CorvaneRequestError.ts";
import type { Send, SendOptions } from "#clients/request/Send.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import { createNetworkError, ExtensionServiceError, isExtensionServiceError } from "./ExtensionServiceError.ts";

/** An app in the marketplace. */
export interface Extension {
  readonly id: string;
  /** The id of the app. */
  readonly name: string;
}

export interface ExtensionVersion {
  readonly version: string;
  readonly displayVersion?: string | null;
  readonly deprecated?: boolean;
  readonly archiveFile: { readonly downloadUrl: string; readonly checksum: { readonly sha256: string } };
  readonly minLumaroVersion?: string | null;
  readonly releaseDate?: string | null;
  readonly releaseNotesUrl?: string | null;
}

export interface ExtensionVersionResponse {
  readonly version: ExtensionVersion;
}

const category = "DaxelLumaro.Marketplace";

/** A client of the marketplace, from which apps are installed. Tokens have their type in front, as in "Bearer abc". */
export class DaxelExtensionService {
  private readonly send: Send;

  constructor(send: Send) {
    this.send = send;
  }

  /** The app of a name, in whatever letter case; `undefined` when there is none. */
  async findExtension(accessToken: string, name: string): Promise<Extension | undefined> {
    const endpoint = `?search=${encodeURIComponent(name)}&isDaxelLumaroApp=true`;
    const { extensions } = await this.request(accessToken, endpoint, isExtensionsQueryResponse);
    // The search also finds names that only contain the text.
    return extensions.find((extension) => extension.name.toLowerCase() === name.toLowerCase());
  }

  async findExtensionIdByName(accessToken: string, name: string): Promise<string | undefined> {
    return (await this.findExtension(accessToken, name))?.id;
  }

  /** All versions of an app, in no order. */
  async getVersions(accessToken: string, extensionId: string): Promise<readonly ExtensionVersion[]> {
    const endpoint = `/${encodeURIComponent(extensionId)}/versions`;
    return (await this.request(accessToken, endpoint, isExtensionVersionsResponse)).versions;
  }

  /** `undefined` when there is no such version. */
  async getVersion(
    accessToken: string,
    extensionId: string,
    version: string,
  ): Promise<ExtensionVersionResponse | undefined> {
    try {
      return await this.request(accessToken, getVersionEndpoint(extensionId, version), isExtensionVersionResponse);
    } catch (error) {
      if (isExtensionServiceError(error) && error.status === 404) return undefined;
      throw error;
    }
  }

  getLatestVersion(accessToken: string, extensionId: string): Promise<ExtensionVersionResponse | undefined> {
    return this.getVersion(accessToken, extensionId, "latest");
  }

  /** Stops giving out a version. Those who have it are given another one. */
  async markAsDeprecated(accessToken: string, extensionId: string, version: string): Promise<void> {
    const endpoint = getVersionEndpoint(extensionId, version);
    if (!(await this.getVersion(accessToken, extensionId, version)))
      throw new ExtensionServiceError(
        `Version ${version} of extension ${extensionId} was not found in the Daxel Extension Marketplace`,
        { kind: "httpError", status: 404, correlationId: crypto.randomUUID(), endpoint },
      );
    const body = JSON.stringify({ deprecated: true });
    await this.request(accessToken, endpoint, isRecord, { method: "PATCH", contentType: "application/json", body });
  }

  /** Sends an archive to the address that the marketplace has given for it. */
  async uploadVersionArchive(uploadUrl: string, file: Uint8Array<ArrayBuffer>): Promise<void> {
    const correlationId = crypto.randomUUID();
    // What follows gives access: it stays out of logs and errors.
    const endpoint = uploadUrl.replace(/[?#].*$/s, "");
    const headers = {
      "x-ms-blob-type": "BlockBlob",
      "Content-Length": String(file.byteLength),
      "X-Correlation-Id": correlationId,
    };
    let response: Response;
    try {
      response = await fetch(uploadUrl, { method: "PUT", headers, body: file });
    } catch (cause) {
      throw createNetworkError(endpoint, correlationId, cause);
    }
    if (response.status !== 201)
      throw new ExtensionServiceError(
        `Failed to upload extension archive (HTTP ${response.status}, correlation id: ${correlationId})`,
        {
          kind: "httpError",
          status: response.status,
          correlationId,
          endpoint,
          responseBody: await readJson(response),
        },
      );
    Logger.logInfo(category, "Uploaded extension archive", { uploadUrl: endpoint, correlationId });
  }

  private async request<T>(
    accessToken: string,
    endpoint: string,
    isExpected: (body: unknown) => body is T,
    options?: SendOptions,
  ): Promise<T> {
    const correlationId = crypto.randomUUID();
    const headers = { [CorrelationIdHttpHeader]: correlationId };
    let response: Response;
    try {
      response = await this.send("marketplace", endpoint, { ...options, accessToken, headers });
    } catch (cause) {
      if (cause instanceof NoAccessTokenError) throw cause;
      throw createNetworkError(endpoint, correlationId, cause);
    }
    const responseBody = await readJson(response);
    if (response.ok && isExpected(responseBody)) return responseBody;
    const { status } = response;
    const reason = response.ok ? "gave an answer that makes no sense" : `answered ${status}`;
    const props = { kind: "httpError", status, correlationId, endpoint, responseBody } as const;
    throw new ExtensionServiceError(`The marketplace ${reason}`, props);
  }
}

function getVersionEndpoint(extensionId: string, version: string): string {
  return `/${encodeURIComponent(extensionId)}/versions/${encodeURIComponent(version)}`;
}

/** Returns `undefined` for anything that isn't JSON. */
async function readJson(response: Response): Promise<unknown> {
  return response.json().catch(() => undefined);
}

function isExtensionsQueryResponse(body: unknown): body is { readonly extensions: readonly Extension[] } {
  const isExtension = (value: unknown) =>
    isRecord(value) && typeof value.id === "string" && typeof value.name === "string";
  return isRecord(body) && Array.isArray(body.extensions) && body.extensions.every(isExtension);
}

function isExtensionVersion(value: unknown): value is ExtensionVersion {
  if (!isRecord(value) || typeof value.version !== "string" || !isRecord(value.archiveFile)) return false;
  const { downloadUrl, checksum } = value.archiveFile;
  return typeof downloadUrl === "string" && isRecord(checksum) && typeof checksum.sha256 === "string";
}

function isExtensionVersionResponse(body: unknown): body is ExtensionVersionResponse {
  return isRecord(body) && isExtensionVersion(body.version);
}

function isExtensionVersionsResponse(body: unknown): body is { readonly versions: readonly ExtensionVersion[] } {
  return isRecord(body) && Array.isArray(body.versions) && body.versions.every(isExtensionVersion);
}
