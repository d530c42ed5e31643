import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { normalizeHostname } from "#frontend/services/normalizeHostname.ts";
import { request } from "#frontend/services/request.ts";
import type { ExtensionHost } from "./ExtensionHost.ts";

/** The `package.json` of an extension. */
export interface ExtensionManifest {
  readonly name: string;
  readonly displayName?: string;
  readonly version: string;
  readonly description?: string;
  /** The extension's script. */
  readonly main: string;
}

/** What an extension begins with. */
export type ExtensionMain = (host: ExtensionHost) => unknown;

/** Knows where an extension comes from. */
export interface ExtensionProvider {
  /** The server that the code comes from; absent for what belongs to the page. */
  readonly hostname?: string;
  getManifest(): Promise<ExtensionManifest>;
  /** Runs the extension, and returns what its main function does. */
  execute(host: ExtensionHost): Promise<unknown>;
}

export interface LocalExtensionProviderProps {
  readonly manifestPromise: Promise<ExtensionManifest>;
  readonly main: ExtensionMain;
}

/** An extension that is a part of the page. */
export class LocalExtensionProvider implements ExtensionProvider {
  private readonly props: LocalExtensionProviderProps;

  constructor(props: LocalExtensionProviderProps) {
    this.props = props;
  }

  getManifest(): Promise<ExtensionManifest> {
    return this.props.manifestPromise;
  }

  async execute(host: ExtensionHost): Promise<unknown> {
    return this.props.main(host);
  }
}

export interface RemoteExtensionProviderProps {
  /** The address of its script, a module whose default export is the main function. */
  readonly jsUrl: string;
  readonly manifestUrl: string;
}

/** An extension on a web server. It runs only through an `ExtensionAdmin` that allows the server. */
export class RemoteExtensionProvider implements ExtensionProvider {
  readonly hostname: string;
  private readonly props: RemoteExtensionProviderProps;

  constructor(props: RemoteExtensionProviderProps) {
    this.props = props;
    this.hostname = normalizeHostname(props.jsUrl);
  }

  async getManifest(): Promise<ExtensionManifest> {
    return (await request(this.props.manifestUrl, "json")) as ExtensionManifest;
  }

  async execute(host: ExtensionHost): Promise<unknown> {
    const module = (await import(/* @vite-ignore */ this.props.jsUrl)) as { readonly default?: ExtensionMain };
    if (typeof module.default !== "function") throw new Error(`${this.props.jsUrl} has no main function to run`);
    return module.default(host);
  }
}

/** Runs extensions: those of the page, and those of servers that somebody has allowed. */
export class ExtensionAdmin {
  private readonly providers = new Map<string, ExtensionProvider>();
  private readonly allowedHosts = new Set<string>();
  private readonly getHost: () => ExtensionHost;

  constructor(getHost: () => ExtensionHost) {
    this.getHost = getHost;
  }

  /** Allows code from a server, which may then do all that the page can. */
  registerHost(hostUrl: string): void {
    this.allowedHosts.add(normalizeHostname(hostUrl));
  }

  /** Makes an extension known by the name in its manifest. Throws for code of a server that isn't allowed. */
  async addExtension(provider: ExtensionProvider): Promise<ExtensionManifest> {
    this.checkHost(provider);
    const manifest = await provider.getManifest();
    this.providers.set(manifest.name, provider);
    return manifest;
  }

  /** Runs an extension, and returns what its main function does. */
  async activateExtension(name: string): Promise<unknown> {
    const provider = this.providers.get(name);
    if (!provider) throw new VarnixError(VarnixStatus.NotFound, `There is no extension "${name}"`);
    this.checkHost(provider);
    return provider.execute(this.getHost());
  }

  private checkHost({ hostname }: ExtensionProvider): void {
    if (hostname === undefined || this.allowedHosts.has(hostname)) return;
    throw new VarnixError(VarnixStatus.BadRequest, `Extensions from ${hostname} are not allowed`);
  }
}
