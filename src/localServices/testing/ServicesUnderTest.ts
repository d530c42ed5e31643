/*
 * Runs the local services on a loopback port over a fresh temporary folder, so that a test can
 * send them real requests. A test begins with start(), which waits until the server listens; the
 * private constructor then reads the port and attaches the services. A second store opened on the
 * same folder lets signIn() write tokens straight into the records. Disposing ends the server and
 * deletes the folder.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { createRequestListener } from "#localServices/createRequestListener.ts";
import { createServices } from "#localServices/createServices.ts";
import { openStore } from "#localServices/openStore.ts";
import { TokenStore } from "#localServices/TokenStore.ts";
import { createTestServer } from "#testing/createTestServer.ts";

export const pageOrigin = "http://page.test";

/** The local services in the test's own process, with records of their own. */
export class ServicesUnderTest {
  readonly folder = mkdtempSync(join(tmpdir(), "services-"));
  readonly server: Server;
  readonly origin: string;
  /** The same records, as another process sees them. */
  readonly db: StateDb;

  private constructor(server: Server) {
    this.server = server;
    this.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const legalTexts = { terms: "", privacy: "", use: "", cookies: "", legal: "" };
    const title = "Sign in";
    const failed = { failedTitle: "Not signed in", failedMessage: "" };
    const signInTexts = {
      language: "en",
      title,
      message: "",
      continueAs: "{{name}}",
      note: "",
      damaged: "{{path}}",
      legalTexts,
      ...failed,
    };
    const { folder, origin } = this;
    server.on(
      "request",
      createRequestListener(
        createServices({
          folder,
          appFolders: [join(folder, "marketplace")],
          origin,
          pageOrigin,
          signInTexts,
          hostKey: "key",
        }),
      ),
    );
    this.db = openStore(folder);
  }

  static async start(): Promise<ServicesUnderTest> {
    const server = createTestServer();
    // Port 0 lets the system choose a free one. The constructor relies on the wait, as address()
    // gives null until the server listens.
    await once(server.listen(0, "127.0.0.1"), "listening");
    return new ServicesUnderTest(server);
  }

  /** Gives a user an access token, as after a sign-in. */
  async signIn(accountId = "local-user", expiresIn = 3600): Promise<string> {
    // The random part keeps two sign-ins of one account from sharing a token.
    const token = `${accountId}-${Math.random()}`;
    const Adapter = new TokenStore(this.db).adapter;
    await new Adapter("AccessToken").upsert(token, { accountId }, expiresIn);
    return `Bearer ${token}`;
  }

  [Symbol.dispose](): void {
    this.server.close();
    // close() lets requests under way finish; this cuts their connections.
    this.server.closeAllConnections();
    // The store is closed before its folder goes, since some systems refuse to delete open files.
    this.db.close();
    rmSync(this.folder, { recursive: true, force: true });
  }
}
