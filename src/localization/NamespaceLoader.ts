import type { BackendModule, ReadCallback, ResourceKey, Services } from "i18next";

/** Reads the texts of one namespace in one language. */
export type ReadNamespace = (language: string, namespace: string) => Promise<ResourceKey>;

export interface NamespaceLoaderOptions {
  /** Where the files are, with {{lng}} for the language and {{ns}} for the namespace. */
  loadPath?: string;
  /** Whether files may come from another host than the page. */
  crossDomain?: boolean;
  /** Sent with every request. */
  headers?: Record<string, string>;
}

/** Fetches files of texts from the web. A request that fails is tried again; a file that isn't there is not. */
export class NamespaceLoader implements BackendModule<NamespaceLoaderOptions> {
  static readonly type = "backend";
  static readonly callbackApi = true;
  readonly type = NamespaceLoader.type;
  private options: NamespaceLoaderOptions = {};

  init(_services: Services, options: NamespaceLoaderOptions = {}): void {
    this.options = options;
  }

  async read(language: string, namespace: string, callback: ReadCallback): Promise<void> {
    const { loadPath = "", crossDomain = true, headers } = this.options;
    const url = loadPath.replaceAll("{{lng}}", language).replaceAll("{{ns}}", namespace);
    let texts: unknown;
    try {
      const response = await fetch(url, { mode: crossDomain ? "cors" : "same-origin", headers });
      if (!response.ok) {
        callback(`${url} answered ${response.status}`, response.status >= 500);
        return;
      }
      texts = await response.json();
    } catch (error) {
      callback(error instanceof Error ? error : String(error), true);
      return;
    }
    if (isNamespace(texts)) callback(null, texts);
    else callback(`${url} holds no texts`, false);
  }
}

function isNamespace(value: unknown): value is ResourceKey {
  return typeof value === "object" && value !== null;
}

/** A loader that reads texts by a function of the process: from its disk, or by asking another process. */
export function createNamespaceLoader(readNamespace: ReadNamespace): BackendModule {
  return {
    type: "backend",
    callbackApi: true,
    init() {},
    read(language, namespace, callback) {
      readNamespace(language, namespace).then(
        (texts) => callback(null, texts),
        (error: unknown) => callback(error instanceof Error ? error : String(error), false),
      );
    },
  };
}
