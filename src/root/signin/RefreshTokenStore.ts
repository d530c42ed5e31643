import { createHash } from "node:crypto";
import { mkdirSync, watch } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import { withFileLock } from "#root/files/withFileLock.ts";

export const signInLogCategory = "desktop-auth";

/** How long one profile waits for another that renews the token. */
const patienceMs = 60_000;

/** What the next start needs. */
export interface StoredSignIn {
  readonly refreshToken: string;
  /** Tells a later sign-in from this one. Renewed tokens keep it. */
  readonly signInId?: string;
  /** For a start without the network. */
  readonly user?: SignedInUser;
}

export interface RefreshTokenStoreProps {
  /** A folder. */
  readonly path: string;
  readonly issuer: string;
  readonly clientId: string;
  readonly scopes: string;
  /** Encrypts for the current user of the machine. */
  readonly safeStorage: { encryptString(text: string): Uint8Array; decryptString(bytes: Uint8Array): string };
}

/** Keeps the refresh token of one client at one provider, encrypted, for all profiles. */
export class RefreshTokenStore {
  private readonly file: string;
  private readonly safeStorage: RefreshTokenStoreProps["safeStorage"];
  /** What couldn't be written, as on a full disk, and the token that the file has instead. */
  private unwritten: { readonly signIn: StoredSignIn; readonly inFile: string | undefined } | undefined;

  constructor({ path, issuer, clientId, scopes, safeStorage }: RefreshTokenStoreProps) {
    // A local provider has another port at each start.
    const provider = issuer.replace(/^(http:\/\/(?:127\.0\.0\.1|\[::1\])):\d+/, "$1");
    const name = createHash("sha256")
      .update(JSON.stringify([provider, clientId, scopes]))
      .digest("hex");
    this.file = join(path, name);
    this.safeStorage = safeStorage;
  }

  /** `undefined` when there is none, and for one that can't be decrypted: then people sign in again. */
  async load(): Promise<StoredSignIn | undefined> {
    const stored = await this.read();
    // Another profile may have signed in or out since.
    if (this.unwritten?.inFile !== stored?.refreshToken) this.unwritten = undefined;
    return this.unwritten?.signIn ?? stored;
  }

  private async read(): Promise<StoredSignIn | undefined> {
    try {
      return JSON.parse(this.safeStorage.decryptString(await readFile(this.file)));
    } catch (error) {
      // No more details: a syntax error would quote the token.
      if (Object(error).code !== "ENOENT")
        Logger.logWarning(signInLogCategory, "The kept sign-in can't be read", { code: Object(error).code });
      return undefined;
    }
  }

  /** One that can't be written is kept for this run: the provider may take the token before it no more. */
  async save(signIn: StoredSignIn): Promise<void> {
    try {
      const encrypted = Buffer.from(this.safeStorage.encryptString(JSON.stringify(signIn)));
      await FileHandlerIO.writeFile(this.file, encrypted, undefined, 0o600);
      this.unwritten = undefined;
    } catch (error) {
      logProblem("The sign-in can't be kept for the next start", error);
      this.unwritten = { signIn, inFile: (await this.read())?.refreshToken };
    }
  }

  async delete(): Promise<void> {
    this.unwritten = undefined;
    await rm(this.file, { force: true });
  }

  /** Reports each change, by any profile. Returns a function that ends that. */
  watch(onChange: () => void): () => void {
    // Without it, others' changes are only noticed when a token is renewed.
    const onError = (error: unknown) => logProblem("The kept sign-in can't be watched", error);
    const folder = dirname(this.file);
    try {
      mkdirSync(folder, { recursive: true });
      const watcher = watch(folder, { persistent: false }, (_, name) => {
        if (name === basename(this.file)) onChange();
      });
      watcher.on("error", onError);
      return () => watcher.close();
    } catch (error) {
      // The system may allow no more watchers.
      onError(error);
      return () => {};
    }
  }

  /** Keeps other profiles from using the same token: it may be good only once. */
  run<T>(action: () => Promise<T>): Promise<T> {
    return withFileLock(this.file, { patienceMs, onLost: logProblem }, action);
  }
}

function logProblem(message: string, error: unknown): void {
  Logger.logWarning(signInLogCategory, message, { error: CorvaneError.getErrorMessage(error) });
}
