import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { fetchHttpClient, type HttpClient } from "./HttpClient.ts";

/** Names a setting: a global one, or one of a project or of a model in it. */
export interface ProductSettingParams {
  /** "Global/Setting", or the type of the project's or model's setting. */
  readonly type: string;
  /** Up to 256 letters, digits, underscores and dashes. */
  readonly namespace: string;
  readonly daxelId?: string;
  /** Needs `daxelId`. */
  readonly varnixId?: string;
}

export interface ProductSettingsClientOptions {
  readonly baseUrl: string;
  getAccessToken(): Promise<string | undefined>;
  readonly httpClient?: HttpClient;
}

const correlationHeader = "X-Correlation-ID";

/** Reads and writes settings that the product settings service keeps. Nothing here throws: failures are logged. */
export class ProductSettingsClient {
  private readonly options: ProductSettingsClientOptions;

  constructor(options: ProductSettingsClientOptions) {
    this.options = options;
  }

  /** The setting's content; `undefined` when there is none or it can't be had. */
  async getSetting(params: ProductSettingParams): Promise<unknown> {
    return (await this.request("GET", params))?.properties;
  }

  /** Returns whether the service has taken the new content. */
  async saveSetting(params: ProductSettingParams, properties: object): Promise<boolean> {
    return (await this.request("PUT", params, JSON.stringify({ properties }))) !== undefined;
  }

  /** Returns whether the service has deleted the setting. */
  async deleteSetting(params: ProductSettingParams): Promise<boolean> {
    return (await this.request("DELETE", params)) !== undefined;
  }

  /** Nothing on a failure; an answer without content has no `properties`. */
  private async request(
    method: string,
    params: ProductSettingParams,
    body?: string,
  ): Promise<{ properties?: unknown } | undefined> {
    const url = this.getUrl(params);
    const accessToken = url && (await this.getToken());
    if (!url || !accessToken) return undefined;
    try {
      const { httpClient = fetchHttpClient } = this.options;
      const response = await httpClient.request(url, {
        method,
        accessToken,
        contentType: "application/json",
        body,
        retryContextName: "ProductSettingsClient",
      });
      const message = `HTTP ${method} ${url} returned ${response.status}`;
      const correlation = { [correlationHeader]: response.headers.get(correlationHeader) };
      const text = await response.text();
      const content = parseJson(text);
      if (!response.ok) {
        logError(`${message}. Getting API error details from http body.`, {
          cause: content ?? "Empty http body.",
          url,
          code: response.statusText,
          ...correlation,
        });
        return undefined;
      }
      Logger.logTrace(LogCategory.Common, message, { url, statusText: response.statusText, ...correlation });
      if (text && content === undefined) {
        // The text itself may hold secrets.
        const cause = `No JSON in ${text.length} characters`;
        logError("Error while serializing response body.", { cause, url, code: response.statusText, ...correlation });
        return undefined;
      }
      return typeof content === "object" && content !== null ? content : {};
    } catch (error) {
      logError("Error while calling fetch", { cause: CorvaneError.getErrorMessage(error) });
      return undefined;
    }
  }

  private getUrl({ type, namespace, daxelId, varnixId }: ProductSettingParams): string | undefined {
    const baseUrl = this.options.baseUrl.trim().replace(/\/+$/, "");
    if (!baseUrl) return refuse("Base url is not defined.");
    if (varnixId && !daxelId) return refuse("Parameter varnixId must have a correspondent daxelId.");
    if (!/^[a-zA-Z0-9_-]+$/.test(namespace)) {
      const allowed = "Only letters [a-zA-Z], digits (0-9), underscores and dashes are allowed.";
      return refuse(`Namespace ${namespace} includes invalid characters. ${allowed}`);
    }
    if (namespace.length > 256) return refuse("Namespace has invalid length. Maximum length is 256 chars");

    const setting = `${type}/${namespace}/${namespace}`;
    if (type === "Global/Setting" || !daxelId) return `${baseUrl}/${setting}`;
    const project = `${baseUrl}/Context/${encodeURIComponent(daxelId)}`;
    return varnixId ? `${project}/varnix/${encodeURIComponent(varnixId)}/${setting}` : `${project}/${setting}`;
  }

  private async getToken(): Promise<string | undefined> {
    try {
      const token = await this.options.getAccessToken();
      if (!token?.trim()) throw new Error("Access token is empty.");
      return /^bearer /i.test(token) ? token : `Bearer ${token}`;
    } catch (error) {
      logError("Error while getting access token", { cause: error instanceof Error ? error.message : String(error) });
      return undefined;
    }
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function refuse(message: string): undefined {
  logError(message);
}

function logError(message: string, details?: object): void {
  Logger.logError(LogCategory.Common, message, details);
}
